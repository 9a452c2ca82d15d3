import type { JsonRecord } from '@kavru/domain/json-values';
import { type Fields, type Read, readFields, type SentFields } from './declared-fields.ts';
import type { JsonResponse, RawResponse } from './raw-response.ts';
import type { Access, Method, RouteContext, Till } from './route-context.ts';

/**
 * A route module gives the table of what one area offers to the screens. A handler gets its fields read, calls one
 * engine method and returns the result; the gate has checked session and permission before, and answers every refusal:
 *
 * ```ts
 * export const customerRoutes = ({ engine, config }: Till) => [
 *   route('GET /api/customers', 'auth', () => engine.listCustomers(config.tenantId)),
 *
 *   route(
 *     'POST /api/customers/:customerId/group',
 *     'manager',
 *     { body: { groupId: textOrNull } },
 *     ({ actor, params, body }) => engine.setCustomerGroup({ ...actor, ...params, ...body }),
 *   ),
 * ];
 * ```
 *
 * A returned value is sent as JSON, nothing as `{ ok: true }`, and a `RawResponse` as it is. The first route that fits
 * a request answers it, so `/fields` comes before `/:batchId`.
 *
 * A module is never annotated with this type: the browser needs the exact one that the compiler infers.
 */
export type RouteModule = (till: Till) => readonly Route[];

export type RouteKey = `${Method} /api/${string}`;

export interface Route<Key extends RouteKey = RouteKey, Shape = unknown> {
  key: Key;
  access: Access;
  answer(request: RouteContext<string, 'public'>, sent: SentRequest): unknown;
  /** Never there: it only carries the types of request and answer to the browser. */
  shape?: Shape;
}

/** What the caller sent beside the path, not yet read. The body of a GET is empty. */
export interface SentRequest {
  query: JsonRecord;
  body: JsonRecord;
}

/** What a route takes, in the order in which it is looked at. The first refusal ends the request. */
interface Takes<Context, Query, Body> {
  /** A refusal that comes before that of any field, such as a pack that is switched off. */
  first?(request: Context): void;
  query?: Query;
  body?: Body;
}

/** A route as its caller sees it. */
interface RouteShape<Query, Body, Result> {
  query: SentFields<Query>;
  body: SentFields<Body>;
  answer: AnswerTo<Awaited<Result>>;
}

/** The answer of a route whose address is given to a link or a picture. */
export type FileAnswer = 'file';

type AnswerTo<Result> =
  Result extends JsonResponse<infer Value>
    ? Value
    : Result extends RawResponse
      ? FileAnswer
      : Result extends NonNullable<unknown>
        ? Result
        : { ok: true };

type NoFields = Record<never, never>;

/** Key and access alone decide it: a handler or check that takes any request must not widen them. */
type Promised<Key extends string, Kind extends Access> = RouteContext<NoInfer<Key>, NoInfer<Kind>>;

export function route<Key extends RouteKey, Kind extends Access, Result>(
  key: Key,
  access: Kind,
  handler: (request: Promised<Key, Kind>) => Result,
): Route<Key, RouteShape<NoFields, NoFields, Result>>;
export function route<
  Key extends RouteKey,
  Kind extends Access,
  Result,
  Query extends Fields = NoFields,
  Body extends Fields = NoFields,
>(
  key: Key,
  access: Kind,
  takes: Takes<Promised<Key, Kind>, Query, Body>,
  handler: (request: Promised<Key, Kind> & { query: Read<Query>; body: Read<Body> }) => Result,
): Route<Key, RouteShape<Query, Body, Result>>;
export function route(
  key: RouteKey,
  access: Access,
  ...rest: [Handler] | [Takes<never, Fields, Fields>, Handler]
): Route {
  const [{ first, query = {}, body = {} }, handler] = rest.length === 1 ? [NOTHING, ...rest] : rest;
  return {
    key,
    access,
    // The gate gives each handler what its kind of access and its path promise.
    answer(request, sent) {
      first?.(request as never);
      const fields = { query: readFields(query, sent.query), body: readFields(body, sent.body) };
      return handler({ ...request, ...fields } as never);
    },
  };
}

const NOTHING: Takes<never, Fields, Fields> = {};

type Handler = (request: never) => unknown;

/** The routes of some modules by method and path, each with its `query`, `body` and `answer`. */
export type ApiOf<Module extends RouteModule> = {
  [Entry in ReturnType<Module>[number] as Entry['key']]: NonNullable<Entry['shape']>;
};
