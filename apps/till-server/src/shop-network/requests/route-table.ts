import type { ScreenKind } from '@kavru/checkout-engine/kitchen/routing/screen-shape';

interface RouteRules {
  /** Which paired devices may call it. Without them it takes no credential: its body carries the proof. */
  kinds?: readonly ScreenKind[];
  /** Not reachable but inside a sealed request. */
  sealedOnly?: true;
  tlsOnly?: true;
  /** A kitchen page that was loaded from another address may call it. */
  cors?: true;
}

const KITCHEN = ['kitchen'] as const;
const KITCHEN_OR_BOARD = ['kitchen', 'ready_display'] as const;
const TABLETS = [...KITCHEN_OR_BOARD, 'customer_display'] as const;

/** All that the shop network can ask of the till. */
const KDS_API_ROUTES = [
  ['hello', 'GET /kds/api/hello', { cors: true }],
  ['pair', 'POST /kds/api/pair', {}],
  ['pair2', 'POST /kds/api/pair2', {}],
  ['hs', 'POST /kds/api/hs', { cors: true }],
  ['sealed', 'POST /kds/api/s', { cors: true }],
  ['upgrade', 'POST /kds/api/upgrade', { kinds: KITCHEN_OR_BOARD }],
  ['move', 'POST /kds/api/move', {}],
  ['moveTicket', 'POST /kds/api/move-ticket', { kinds: TABLETS, sealedOnly: true }],
  ['tillPair', 'POST /kds/api/till/pair', { tlsOnly: true }],
  ['tillSecure', 'POST /kds/api/till/secure', { kinds: ['till'], tlsOnly: true }],
  ['me', 'GET /kds/api/me', { kinds: TABLETS }],
  ['unpair', 'POST /kds/api/unpair', { kinds: [...TABLETS, 'till'] }],
  ['feed', 'GET /kds/api/feed', { kinds: KITCHEN }],
  ['seen', 'POST /kds/api/seen', { kinds: KITCHEN }],
  ['ack', 'POST /kds/api/tickets/:ticketId/ack', { kinds: KITCHEN }],
  ['ready', 'POST /kds/api/cards/:orderId/:station/ready', { kinds: KITCHEN }],
  ['recall', 'POST /kds/api/cards/:orderId/:station/recall', { kinds: KITCHEN }],
  ['board', 'GET /kds/api/ready', { kinds: KITCHEN_OR_BOARD }],
  ['tillSync', 'POST /kds/api/till/sync', { kinds: ['till'] }],
  ['customer', 'GET /kds/api/customer', { kinds: ['customer_display'], sealedOnly: true }],
  [
    'customerImage',
    'GET /kds/api/customer/images/:productId',
    { kinds: ['customer_display'], sealedOnly: true },
  ],
] as const satisfies readonly (readonly [string, string, RouteRules])[];

export type RouteName = (typeof KDS_API_ROUTES)[number][0];

export interface MatchedRoute extends RouteRules {
  name: RouteName;
  /** What stood for the `:names` of its path, still percent-encoded. */
  params: string[];
  query: URLSearchParams;
}

const PATTERNS = KDS_API_ROUTES.map(([name, key, rules]) => ({
  name,
  rules,
  pattern: new RegExp(`^${key.replace(/:\w+/g, '([^/]+)')}$`),
}));

export function pathOf(target: string): string {
  return target.split('?', 1)[0]!;
}

/** `target` is the path with its query. */
export function matchRoute(method: string, target: string): MatchedRoute | null {
  const path = pathOf(target);
  for (const { name, rules, pattern } of PATTERNS) {
    const params = pattern.exec(`${method} ${path}`)?.slice(1);
    if (params) return { name, ...rules, params, query: new URLSearchParams(target.slice(path.length)) };
  }
  return null;
}
