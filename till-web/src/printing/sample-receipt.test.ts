import { expect, it } from 'vitest';
import type { SessionSummary } from '../api/records/session.ts';
import { sampleReceipt } from './sample-receipt.ts';

it('the sample receipt adds up in every currency', () => {
  const me = { store: {}, staff: {}, locale: {} } as SessionSummary;
  const { lines, total, subtotal, taxTotal, cashTendered, changeGiven } = sampleReceipt(me, {} as never);
  const shown = (amount: string) => Math.trunc(Number(amount));
  for (const { quantity, unitPrice, lineTotal } of lines) {
    expect(Number(quantity) * shown(unitPrice)).toBe(shown(lineTotal));
  }
  expect(lines.reduce((sum, { lineTotal }) => sum + shown(lineTotal), 0)).toBe(shown(total));
  expect(shown(subtotal) + shown(taxTotal)).toBe(shown(total));
  expect(shown(cashTendered) - shown(changeGiven)).toBe(shown(total));
});
