import { Fixed } from '@kavru/decimal/fixed';
import { storedAmount } from '@kavru/domain/money';
import type { TenderMethod } from '@kavru/domain/payment-methods';
import type { Sale, SaleTender } from '../sales/sale-types.ts';

export interface DocumentPayment {
  method: TenderMethod;
  amount: string;
  /** Only for what has a paper or a number of its own: a cheque, a bank transfer, mobile money. */
  reference?: string | null;
  bank?: string;
  dueDate?: string;
}

/** How the goods of some sales were paid: without change and tips, and whatever was refunded later. */
export function paymentsOf(sales: readonly Sale[], scale: number): DocumentPayment[] {
  const zero = Fixed.zero(scale);
  const sums = { cash: zero, external_terminal: zero, credit: zero };
  const others: DocumentPayment[] = [];
  for (const { tenders, changeGiven, tip } of sales) {
    for (const tender of tenders) {
      const { method } = tender;
      const amount = storedAmount(tender.amount, scale);
      if (method === 'cash' || method === 'external_terminal' || method === 'credit') {
        sums[method] = sums[method].add(amount);
      } else others.push(singlePayment(tender, amount.toString()));
    }
    sums.cash = sums.cash.sub(storedAmount(changeGiven, scale));
    if (tip) {
      const method = tip.method === 'cash' ? 'cash' : 'external_terminal';
      sums[method] = sums[method].sub(storedAmount(tip.amount, scale));
    }
  }
  const summed = (['cash', 'external_terminal', 'credit'] as const)
    .filter((method) => sums[method].cmp(zero) > 0)
    .map((method) => ({ method, amount: sums[method].toString() }));
  return [...summed, ...others];
}

function singlePayment({ method, reference, bank, dueDate }: SaleTender, amount: string): DocumentPayment {
  if (method === 'loyalty') return { method, amount };
  return { method, amount, reference: reference ?? null, ...(bank && { bank }), ...(dueDate && { dueDate }) };
}
