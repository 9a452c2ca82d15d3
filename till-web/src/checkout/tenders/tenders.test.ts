import { expect, it } from 'vitest';
import { EMPTY_CHEQUE_ENTRY, NO_DETAILS, requestTender, type TenderDetails } from './tenders.ts';

it.each<[Parameters<typeof requestTender>[0], Partial<TenderDetails>, object]>([
  ['cash', { reference: 'x' }, {}],
  ['loyalty', { reference: 'x' }, {}],
  ['credit', { reference: 'x' }, { reference: null }],
  ['external_terminal', { reference: '  ' }, { reference: null }],
  ['bank_transfer', { reference: ' V-1 ' }, { reference: 'V-1' }],
  ['cheque', { cheque: { ...EMPTY_CHEQUE_ENTRY, reference: ' 77 ', bank: '  ' } }, { reference: '77' }],
  [
    'cheque',
    { cheque: { reference: '77', bank: ' BMCI ', dueDate: '2026-04-01' } },
    { reference: '77', bank: 'BMCI', dueDate: '2026-04-01' },
  ],
  [
    'mobile_money',
    { mobileMoney: { provider: 'wave', reference: ' TX  12 ' } },
    { provider: 'wave', reference: 'TX 12' },
  ],
])('notes of a payment by %s what finds it again', (method, details, fields) => {
  const tender = requestTender(method, '10.00', { ...NO_DETAILS, ...details });
  expect(tender).toStrictEqual({ method, amount: '10.00', ...fields });
});
