import type { DailyReport } from '../api/records/reports.ts';
import { fromMinorUnits, toMinorUnits } from '../format/money.ts';

/** The day's sales less its refunds, with two decimals in every currency. */
export function netOf({ total, refundTotal }: Pick<DailyReport, 'total' | 'refundTotal'>): string {
  return fromMinorUnits(toMinorUnits(total) - toMinorUnits(refundTotal));
}

/** The cash that paid for goods. A tip was handed over with it, even one that was given back later. */
export function cashOfSales(
  report: Pick<DailyReport, 'cashTendered' | 'changeGiven'> & { tips?: { cashTaken: string } },
): string {
  const { cashTendered, changeGiven, tips } = report;
  return fromMinorUnits(
    toMinorUnits(cashTendered) - toMinorUnits(changeGiven) - toMinorUnits(tips?.cashTaken ?? '0'),
  );
}
