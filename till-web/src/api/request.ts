import { membersOf } from '@kavru/domain/json-values';
import { announce } from '../base/window-events.ts';
import type { Answer, Fields, Query, RepeatableRoute, Route } from './routes.ts';
import { timeLimitOf } from './time-limits.ts';

/**
 * Says "expired" when the server no longer knows the session; the application then shows the sign-in screen. Says
 * "outdated" when the drawer was opened or closed without this window having heard of it.
 */
export const sessionEvents = new EventTarget();

const DRAWER_REFUSALS: ReadonlySet<unknown> = new Set(['no_open_shift', 'shift_already_open']);

/** The one failure of every request, so that callers can tell it from a mistake of the page itself. */
export class ApiError extends Error {
  /** The HTTP status; 0 when no answer arrived. */
  readonly status: number;
  readonly code: string;
  /** The whole answer with its extra fields; absent when no answer arrived. */
  readonly data: Readonly<Record<string, unknown>> | undefined;

  constructor(status: number, code: string, message: string, data?: Readonly<Record<string, unknown>>) {
    super(message);
    this.status = status;
    this.code = code;
    this.data = data;
  }
}

/** Whether the answer says that nothing was done. A till that failed, or a session that ended, says nothing. */
export function isRefusal(error: unknown): boolean {
  return error instanceof ApiError && error.status >= 400 && error.status < 500 && error.status !== 401;
}

/** The till had done an earlier attempt with the same request id, and has done nothing now. */
export class RecordedEarlier extends Error {
  /** What it answered then, when nobody heard it. */
  readonly answer: unknown;
  /** Whether the earlier attempt said the same as this one. */
  readonly isSameContent: boolean;

  constructor(answer: unknown, isSameContent: boolean) {
    super('recorded earlier');
    this.answer = answer;
    this.isSameContent = isSameContent;
  }
}

export interface RequestSwitches {
  /** Whether an expired session ends the signed-in state of the whole application. */
  sessionAware: boolean;
  /** Whether other screens are told that data changed. */
  announcing: boolean;
}

interface RequestOptions<R extends Route> {
  /** For a call that stores nothing another screen shows. */
  silent?: boolean;
  /** For the rare route that reads a query beside its body. */
  query?: Query<R>;
  /** What the till books once, however often it is sent. `ui/sending/repeatable-request.ts` keeps the id. */
  requestId?: R extends RepeatableRoute ? string | undefined : never;
  /** For the last word of a window that is closing. Browsers allow it only with a small body. */
  keepalive?: boolean;
}

/** The compiler lets a surplus field pass when it comes in a variable or a spread. Here it does not. */
type Only<Given, Known> = Given & {
  [Name in Exclude<keyof Given, Known extends unknown ? keyof Known : never>]: never;
};

/** The fields may be left out where none is required. */
type CallArguments<R extends Route, Given> =
  Record<never, never> extends Fields<R>
    ? [fields?: Only<Given, Fields<R>>, options?: RequestOptions<R>]
    : [fields: Only<Given, Fields<R>>, options?: RequestOptions<R>];

/** Asks a route. The fields that its path names go there; the others are the query of a GET, or else the body. */
export type Call = <R extends Route, Given extends Fields<R>>(
  route: R,
  ...rest: CallArguments<R, Given>
) => Promise<Answer<R>>;

/** The way of one area to the engine. */
export function tillRequests({ sessionAware, announcing }: RequestSwitches): Call {
  async function ask(route: Route, fields: object = {}, options: RequestOptions<Route> = {}) {
    const { method, path, others } = filledIn(route, fields);
    if (method === 'GET') {
      const { answer } = await tillRequest(method, path + queryString(others), { sessionAware });
      return answer;
    }
    const { silent, query = {}, ...sending } = options;
    const request = { ...sending, sessionAware, body: others };
    const { answer, recordedEarlier } = await tillRequest(method, path + queryString(query), request);
    if (announcing && !silent) announce('kavru:changed');
    if (recordedEarlier) throw new RecordedEarlier(answer, recordedEarlier === 'same');
    return answer;
  }
  // The one place where an answer is taken to be what the server's table says.
  return ask as Call;
}

/** The core way, behind `tillApi`. */
export const call = tillRequests({ sessionAware: true, announcing: true });

/** The address of what the browser fetches by itself: a download, a picture. */
export function addressOf<R extends Extract<Route, `GET ${string}`>, Given extends Fields<R>>(
  route: R,
  fields: Only<Given, Fields<R>>,
): string {
  const { path, others } = filledIn(route, fields);
  return path + queryString(others);
}

function filledIn(route: Route, fields: object): { method: string; path: string; others: object } {
  const [method, pattern] = route.split(' ') as [string, string];
  const others = new Map(Object.entries(fields));
  const path = pattern.replace(/:(\w+)/g, (_, name: string) => {
    const value = others.get(name);
    others.delete(name);
    return encodeURIComponent(value);
  });
  return { method, path, others: Object.fromEntries(others) };
}

interface Sending {
  body?: object;
  requestId?: string | undefined;
  keepalive?: boolean;
}

/** One request, never repeated: the caller keeps the id that makes a retry safe. */
async function tillRequest(
  method: string,
  path: string,
  { sessionAware, ...sending }: Sending & Pick<RequestSwitches, 'sessionAware'>,
): Promise<{ answer: unknown; recordedEarlier: string | null }> {
  const { response, text } = await send(method, path, sending);
  const answer = readJson(text);
  if (response.ok) return { answer, recordedEarlier: response.headers.get('x-recorded-earlier') };

  const data = membersOf(answer);
  if (sessionAware && response.status === 401 && data.error === 'session_invalid') {
    sessionEvents.dispatchEvent(new Event('expired'));
  }
  if (DRAWER_REFUSALS.has(data.error)) sessionEvents.dispatchEvent(new Event('outdated'));
  throw new ApiError(
    response.status,
    typeof data.error === 'string' ? data.error : 'internal',
    typeof data.message === 'string' ? data.message : response.statusText,
    data,
  );
}

/** An answer that breaks off half-way, or does not come in time, is none: nobody knows from it what the engine did. */
async function send(
  method: string,
  path: string,
  { body, requestId, keepalive = false }: Sending,
): Promise<{ response: Response; text: string }> {
  try {
    const response = await fetch(path, {
      method,
      credentials: 'same-origin',
      keepalive,
      signal: AbortSignal.timeout(timeLimitOf(path)),
      ...(body && {
        headers: { 'content-type': 'application/json', ...(requestId && { 'x-request-id': requestId }) },
        body: JSON.stringify(body),
      }),
    });
    return { response, text: await response.text() };
  } catch {
    throw new ApiError(0, 'server_unreachable', 'till server unreachable');
  }
}

function readJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return {};
  }
}

/** "?a=1&b=2" of the entries that have a value; the empty text when none has. */
export function queryString(record: object): string {
  const entries = Object.entries(record).flatMap(([key, value]) =>
    value === undefined ? [] : [`${key}=${encodeURIComponent(String(value))}`],
  );
  return entries.length === 0 ? '' : `?${entries.join('&')}`;
}
