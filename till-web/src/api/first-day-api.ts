import { tillRequests } from './request.ts';

const { get, post } = tillRequests({ sessionAware: true, announcing: false });

/** The checklist of a shop's first day. */
export const firstDayApi = {
  get: <Checklist>() => get<Checklist>('/api/first-day'),
  setNoPrinter: <Checklist>(noPrinter: boolean) =>
    post<Checklist>('/api/first-day/no-printer', { noPrinter }),
};
