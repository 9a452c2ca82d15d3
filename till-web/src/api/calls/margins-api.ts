/*
 * Fetches the margin reports as data and builds the addresses of their CSV or spreadsheet files.
 * The dates of a period are passed on as they are, empty ones included.
 */
import type { Period } from '../periods.ts';
import { addressOf, call } from '../request.ts';

export const marginReportsApi = {
  margin: ({ from, to }: Period) => call('GET /api/margin-reports/margin', { from, to }),
  inventory: (deadDays: number) => call('GET /api/margin-reports/inventory', { deadDays }),
  customers: ({ from, to }: Period, inactiveDays: number) =>
    call('GET /api/margin-reports/customers', { from, to, inactiveDays }),
  discounts: ({ from, to }: Period) => call('GET /api/margin-reports/discounts', { from, to }),
  history: ({ from, to }: Period) => call('GET /api/margin-reports/history', { from, to }),
};

export interface MarginFileOptions extends Period {
  deadDays?: number;
  inactiveDays?: number;
}

/**
 * `file` comes without its ending: 'margin' becomes 'margin.csv'. The delimiter follows the spread
 * options, so they cannot replace it, and `format` is left out unless given.
 */
export function marginCsvUrl(file: string, options: MarginFileOptions, format?: 'xlsx'): string {
  return addressOf('GET /api/margin-reports/csv/:file', {
    file: `${file}.csv`,
    ...options,
    delimiter: 'semicolon',
    ...(format && { format }),
  });
}
