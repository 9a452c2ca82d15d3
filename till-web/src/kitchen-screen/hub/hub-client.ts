/*
 * Turns what a screen wants into requests on one HubConnection and gives their answers the types
 * of ScreenAnswers. Requests of a paired screen go through `hub.request`, which picks the
 * credential and throws refusals as KdsApiError. Pairing and moving use `send` without a bearer,
 * since they are what yields a key, and both ask `hello` first because the hub's id enters the
 * exchange. Their result is stored nowhere here: the caller has to hand it back through
 * `options.screen` before requests can be sealed.
 */
import type { ScreenAnswers } from '@kavru/till-server/till-api';
import { type ConnectionOptions, HubConnection } from './hub-connection.ts';
import { errorOf, hubUnauthenticated, KdsApiError } from './hub-error.ts';
import { get, type HubRequest, post } from './hub-request.ts';
import { type MoveTicket, moveExchange, type Paired, pairingExchange } from './key-exchanges.ts';

export type KitchenCard = ScreenAnswers['card']['card'];
export type Me = ScreenAnswers['me'];
export type Guard = NonNullable<KitchenCard['guard']>;

export interface KdsClientOptions extends ConnectionOptions {
  /** Told with every answer to `me`. A shop with the usual languages names none. */
  onLanguages?(languages: readonly string[] | undefined, defaultLanguage: string | undefined): void;
}

export interface FeedQuery {
  since?: number | null | undefined;
  epoch?: string | null | undefined;
  /** Whether a cook can see the page now. */
  visible: boolean;
}

export type KdsApiClient = ReturnType<typeof createKdsApiClient>;

/** The only road from a kitchen screen, ready board or customer's tablet to its till. */
export function createKdsApiClient(options: KdsClientOptions = {}) {
  const hub = new HubConnection(options);
  // The cast is a promise to the compiler: the shape of the body is not tested at run time.
  const ask = <Name extends keyof ScreenAnswers>(request: HubRequest) =>
    hub.request(request) as Promise<ScreenAnswers[Name]>;
  // Both parts are encoded so that neither can add a path segment: a station "a/b" is sent as
  // "a%2Fb".
  const onCard = (action: string) => (orderId: string, station: string, guard: Guard) =>
    ask<'card'>(
      post(`cards/${encodeURIComponent(orderId)}/${encodeURIComponent(station)}/${action}`, { guard }),
    );

  return {
    hello: () => hub.hello(),
    pair: (code: string) => pair(hub, code),
    /** `destination` is this page's own host and port. Null when the screen has to pair again. */
    redeemMove: (ticket: MoveTicket, destination: string) => move(hub, ticket, destination).catch(() => null),
    // `onLanguages` runs before the caller gets the answer, so new languages are in place when it
    // is used.
    async me() {
      const me = await ask<'me'>(get('me'));
      options.onLanguages?.(me.languages, me.defaultLanguage);
      return me;
    },
    unpair: () => hub.request(post('unpair')) as Promise<{ ok: true }>,
    // Number turns false into 0, so a hidden page is sent as `visible=0`.
    feed: ({ since, epoch, visible }: FeedQuery) =>
      ask<'feed'>(get(`feed${queryOf({ since, epoch, visible: Number(visible) })}`)),
    seen: (ticketIds: readonly string[]) => ask<'seen'>(post('seen', { ticketIds })),
    ack: (ticketId: string) => ask<'card'>(post(`tickets/${encodeURIComponent(ticketId)}/ack`)),
    ready: onCard('ready'),
    recall: onCard('recall'),
    board: () => ask<'board'>(get('ready')),
    customer: (rev: number | null) => ask<'customer'>(get(`customer${queryOf({ rev })}`)),
    customerImage: (productId: string) =>
      ask<'customerImage'>(get(`customer/images/${encodeURIComponent(productId)}`)),
    /** Since the hub last gave an answer that only it can give. */
    silentForMs: () => hub.silentForMs(),
    // The pairing stays: the next sealed request just shakes hands again.
    forgetSession: () => hub.session.forget(),
  };
}

async function pair(
  connection: HubConnection,
  code: string,
): Promise<Paired & { verifyNumber: number; brand?: string }> {
  const { hub, brand } = await connection.hello();
  // Status 0 keeps this from counting as an unpaired screen.
  if (!hub) throw new KdsApiError(0, 'hub_outdated');
  const exchange = await pairingExchange(code, hub);
  const answer = await connection.send(post('pair2', exchange.body));
  // `send` returns refusals as ordinary answers, so the status has to be tested before the body is
  // opened.
  if (answer.status !== 200) throw errorOf(answer);
  const paired = exchange.open(answer.body);
  if (!paired) throw hubUnauthenticated();
  return { ...paired, ...(brand !== undefined && { brand }) };
}

async function move(
  connection: HubConnection,
  ticket: MoveTicket,
  destination: string,
): Promise<(Paired & { brand?: string }) | null> {
  const { hub, brand } = await connection.hello();
  if (!hub) return null;
  const exchange = moveExchange(ticket, hub, destination);
  const answer = await connection.send(post('move', exchange.body));
  // A refusal gives null here, while a failed request throws and becomes null in `redeemMove`.
  const moved = answer.status === 200 ? exchange.open(answer.body) : null;
  return moved && { ...moved, ...(brand !== undefined && { brand }) };
}

/**
 * Leaves out null and undefined but keeps 0: `{ since: 0, epoch: null, visible: 1 }` gives
 * `?since=0&visible=1`.
 */
function queryOf(fields: Record<string, string | number | null | undefined>): string {
  const given = Object.entries(fields).flatMap(([name, value]) =>
    value === null || value === undefined ? [] : [[name, String(value)]],
  );
  return given.length > 0 ? `?${new URLSearchParams(given)}` : '';
}
