import { ACCOUNT_BALANCES } from './account-balances.ts';
import { CUSTOMER_BALANCES } from './customer-balances.ts';
import type { KeptTotals } from './kept-totals.ts';
import { LAST_SALE_DATES } from './last-sale-dates.ts';
import { LOT_TOTALS } from './lot-totals.ts';
import { OUTBOX_OUTCOMES } from './outbox-outcomes.ts';
import { SOLD_BY_DAY } from './sold-by-day.ts';
import { SUPPLIER_TOTALS } from './supplier-totals.ts';

export const ALL_KEPT_TOTALS: readonly KeptTotals[] = [
  LOT_TOTALS,
  CUSTOMER_BALANCES,
  SOLD_BY_DAY,
  // These follow the days, and so come after them.
  LAST_SALE_DATES,
  ACCOUNT_BALANCES,
  ...SUPPLIER_TOTALS,
  OUTBOX_OUTCOMES,
];
