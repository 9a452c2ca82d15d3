import { tillRequests } from '../request.ts';

/** A screen says every half minute that it is busy: that is no news for the others. */
const call = tillRequests({ sessionAware: false, announcing: false });

/** The menu that the owner manages on the web. */
export const cloudMenuApi = {
  view: () => call('GET /api/cafe/cloud-menu'),
  busy: (clientId: string, busy: boolean) => call('POST /api/cafe/cloud-menu/busy', { clientId, busy }),
};
