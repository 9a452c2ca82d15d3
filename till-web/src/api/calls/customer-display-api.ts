import type { DisplayContext, DisplayState } from '../records/customer-display.ts';
import { tillRequests } from '../request.ts';

const call = tillRequests({ sessionAware: true, announcing: false });

/** The customer display on tablets: what they show, and their pairing. */
export const customerDisplayApi = {
  enabled: () => call('GET /api/customer-display'),
  publish: (state: DisplayState, context: DisplayContext, keepalive = false) =>
    call('POST /api/customer-display/state', { state, context }, { keepalive }),
  lan: () => call('GET /api/customer-display/lan'),
  setLan: (enabled: boolean) => call('POST /api/customer-display/lan', { enabled }),
  issueCode: (label: string) => call('POST /api/customer-display/pairing-codes', { label }),
  cancelCode: () => call('DELETE /api/customer-display/pairing-codes/live'),
  confirm: (screenId: string) => call('POST /api/customer-display/screens/:screenId/confirm', { screenId }),
  refuse: (screenId: string) => call('POST /api/customer-display/screens/:screenId/refuse', { screenId }),
  revoke: (screenId: string) => call('POST /api/customer-display/screens/:screenId/revoke', { screenId }),
};
