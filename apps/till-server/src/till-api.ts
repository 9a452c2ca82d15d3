import type { ApiOf } from './http/route.ts';
import type { ROUTE_MODULES } from './route-modules.ts';

// All that the browser imports of the server, and only as types.

/** Every route under its method and path, such as "POST /api/shift/open", with its `query`, `body` and `answer`. */
export type TillApi = ApiOf<(typeof ROUTE_MODULES)[number]>;

export type { RepeatableRoute } from './http/repeatable-requests.ts';
export type { FileAnswer } from './http/route.ts';
export type { ScreenAnswers } from './shop-network/requests/screen-requests.ts';
