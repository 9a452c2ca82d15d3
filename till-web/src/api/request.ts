import { announce } from '../shell/window-events.ts';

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

type Method = 'GET' | 'POST' | 'PUT' | 'DELETE';

export interface RequestSwitches {
  /** Whether an expired session ends the signed-in state of the whole application. */
  sessionAware: boolean;
  /** Whether other screens are told that data changed. */
  announcing: boolean;
}

export interface RequestOptions {
  /** For a call that stores nothing another screen shows. */
  silent?: boolean;
}

export interface TillRequests {
  get<Answer>(path: string): Promise<Answer>;
  post<Answer>(path: string, body?: object, options?: RequestOptions): Promise<Answer>;
  put<Answer>(path: string, body?: object, options?: RequestOptions): Promise<Answer>;
  remove<Answer>(path: string, body?: object, options?: RequestOptions): Promise<Answer>;
}

/** The way of one area to the engine. */
export function tillRequests({ sessionAware, announcing }: RequestSwitches): TillRequests {
  async function change<Answer>(
    method: Method,
    path: string,
    body: object,
    silent: boolean,
  ): Promise<Answer> {
    const answer = await tillRequest(method, path, sessionAware, body);
    if (announcing && !silent) announce('kavru:changed');
    return answer as Answer;
  }
  return {
    get: async <Answer>(path: string) => (await tillRequest('GET', path, sessionAware)) as Answer,
    post: (path, body = {}, { silent = false } = {}) => change('POST', path, body, silent),
    put: (path, body = {}, { silent = false } = {}) => change('PUT', path, body, silent),
    remove: (path, body = {}, { silent = false } = {}) => change('DELETE', path, body, silent),
  };
}

/** The core pair, behind `tillApi`. */
export const { get: apiGet, post: apiPost } = tillRequests({ sessionAware: true, announcing: true });

/** One request, never repeated and without a time limit of its own: the caller keeps the id that makes a retry safe. */
async function tillRequest(
  method: Method,
  path: string,
  sessionAware: boolean,
  body?: object,
): Promise<unknown> {
  const { response, text } = await send(method, path, body);
  const answer = readJson(text);
  if (response.ok) return answer;

  const data = isRecord(answer) ? answer : {};
  if (sessionAware && response.status === 401 && data.error === 'session_invalid') {
    sessionEvents.dispatchEvent(new Event('expired'));
  }
  if (sessionAware && DRAWER_REFUSALS.has(data.error)) sessionEvents.dispatchEvent(new Event('outdated'));
  throw new ApiError(
    response.status,
    typeof data.error === 'string' ? data.error : 'internal',
    typeof data.message === 'string' ? data.message : response.statusText,
    data,
  );
}

/** An answer that breaks off half-way is no answer: nobody can know from it what the engine did. */
async function send(
  method: Method,
  path: string,
  body?: object,
): Promise<{ response: Response; text: string }> {
  try {
    const response = await fetch(path, {
      method,
      credentials: 'same-origin',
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

function isRecord(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** "?a=1&b=2" of the entries that have a value; the empty text when none has. */
export function queryString(
  record: Readonly<Record<string, string | number | boolean | null | undefined>>,
): string {
  const entries = Object.entries(record).flatMap(([key, value]) =>
    value === undefined ? [] : [`${key}=${encodeURIComponent(String(value))}`],
  );
  return entries.length === 0 ? '' : `?${entries.join('&')}`;
}
