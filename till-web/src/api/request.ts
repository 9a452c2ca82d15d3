import { membersOf } from '@kavru/domain/json-values';
import { announce } from '../shell/window-events.ts';
import type { Answer, Fields, Query, Route } from './routes.ts';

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
    if (method === 'GET') return tillRequest(method, path + queryString(others), sessionAware);
    const address = path + queryString(options.query ?? {});
    const answer = await tillRequest(method, address, sessionAware, others, options.keepalive);
    if (announcing && !options.silent) announce('kavru:changed');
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

/** One request, never repeated and without a time limit of its own: the caller keeps the id that makes a retry safe. */
async function tillRequest(
  method: string,
  path: string,
  sessionAware: boolean,
  body?: object,
  keepalive?: boolean,
): Promise<unknown> {
  const { response, text } = await send(method, path, body, keepalive);
  const answer = readJson(text);
  if (response.ok) return answer;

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

/** An answer that breaks off half-way is no answer: nobody can know from it what the engine did. */
async function send(
  method: string,
  path: string,
  body?: object,
  keepalive = false,
): Promise<{ response: Response; text: string }> {
  try {
    const response = await fetch(path, {
      method,
      credentials: 'same-origin',
      keepalive,
      ...(body && { headers: { 'content-type': 'application/json' }, body: JSON.stringify(body) }),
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
