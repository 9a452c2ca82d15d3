import { expect, it } from 'vitest';
import type { Sale, SaleTender } from '../sales/sale-types.ts';
import { paymentsOf } from './payment-summary.ts';

const sale = (tenders: Partial<SaleTender>[], more: Partial<Sale> = {}) =>
  ({ changeGiven: '0.00', tip: null, ...more, tenders }) as Sale;
const tip = (method: string, amount: string) => ({ tip: { method, amount } as Sale['tip'] });

it('sums cash, card and credit without change and tips, and names every paper after them', () => {
  const cheque = { method: 'cheque', reference: '4471', bank: 'BMCE', dueDate: '2026-03-01' } as const;
  const sales = [
    sale([{ method: 'cash', amount: '100' }], { changeGiven: '30.00', ...tip('cash', '5.00') }),
    sale([{ ...cheque, amount: '40' }]),
    sale([{ method: 'external_terminal', amount: '22' }], tip('card', '2.00')),
    sale([
      { method: 'loyalty', amount: '3', reference: null, points: 30 },
      { method: 'mobile_money', amount: '8' },
      { method: 'credit', amount: '9.5' },
    ]),
    sale([{ method: 'cash', amount: '10' }], { changeGiven: '10.00' }),
  ];
  expect(paymentsOf(sales, 2)).toEqual([
    { method: 'cash', amount: '65.00' },
    { method: 'external_terminal', amount: '20.00' },
    { method: 'credit', amount: '9.50' },
    { ...cheque, amount: '40.00' },
    { method: 'loyalty', amount: '3.00' },
    { method: 'mobile_money', amount: '8.00', reference: null },
  ]);
});
