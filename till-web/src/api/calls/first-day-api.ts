import { tillRequests } from '../request.ts';

const call = tillRequests({ sessionAware: true, announcing: false });

/** The checklist of a shop's first day. */
export const firstDayApi = {
  get: () => call('GET /api/first-day'),
  setNoPrinter: (noPrinter: boolean) => call('POST /api/first-day/no-printer', { noPrinter }),
};
