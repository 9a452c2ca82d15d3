import type { Fixed } from '@kavru/decimal/fixed';
import { localWeekdayHourIn } from '@kavru/domain/time/local-time';
import { MINUTE_MS } from '@kavru/domain/time/spans';
import { NO_MONEY } from './figures.ts';
import type { SaleRow } from './report-day.ts';

export interface HourRow {
  hour: number;
  saleCount: number;
  salesTotal: string;
}

export interface Heatmap {
  /** How many days of the period fall on each weekday, Monday first. */
  weekdayDays: number[];
  /** Monday is weekday 1. */
  cells: ({ weekday: number } & HourRow)[];
}

const WEEKDAYS = 7;
const HOURS = 24;

const hoursOfDay = () => Array.from({ length: HOURS }, () => ({ count: 0, total: NO_MONEY }));

/** When the shop sells. A sale after midnight belongs to the weekday of its business date. */
export class BusyHours {
  private readonly timeZone: string;
  private readonly allDays = hoursOfDay();
  private readonly weekdays = Array.from({ length: WEEKDAYS }, () => ({ days: 0, hours: hoursOfDay() }));

  constructor(timeZone: string) {
    this.timeZone = timeZone;
  }

  addDay(weekday: number): void {
    this.weekdays[weekday - 1]!.days += 1;
  }

  addSale(weekday: number, { postedAt, offsetMinutes }: SaleRow, total: Fixed): void {
    const instant = Date.parse(postedAt);
    const hour =
      offsetMinutes === null
        ? localWeekdayHourIn(this.timeZone, instant).hour
        : new Date(instant + offsetMinutes * MINUTE_MS).getUTCHours();
    for (const cell of [this.allDays[hour]!, this.weekdays[weekday - 1]!.hours[hour]!]) {
      cell.count += 1;
      cell.total = cell.total.add(total);
    }
  }

  figures(): { hours: HourRow[]; heatmap: Heatmap } {
    return {
      hours: rowsOf(this.allDays),
      heatmap: {
        weekdayDays: this.weekdays.map(({ days }) => days),
        cells: this.weekdays.flatMap(({ hours }, index) =>
          rowsOf(hours).map((row) => ({ weekday: index + 1, ...row })),
        ),
      },
    };
  }
}

function rowsOf(hours: ReturnType<typeof hoursOfDay>): HourRow[] {
  return hours.map(({ count, total }, hour) => ({ hour, saleCount: count, salesTotal: total.toString() }));
}
