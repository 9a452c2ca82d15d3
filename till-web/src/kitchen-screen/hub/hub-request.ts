import { jsonOrNull } from '@kavru/domain/json-values';
import { errorOf, type HubAnswer, KdsApiError } from './hub-error.ts';

const KDS_REQUEST_TIMEOUT_MS = 8000;

export interface HubRequest {
  method: 'GET' | 'POST';
  /** With its query. */
  path: string;
  body?: object;
}

export const get = (route: string): HubRequest => ({ method: 'GET', path: `/kds/api/${route}` });
export const post = (route: string, body: object = {}): HubRequest => ({
  method: 'POST',
  path: `/kds/api/${route}`,
  body,
});

/** One request in the clear, to whoever served the page. It fails only when no whole answer comes. */
export type Send = (request: HubRequest, bearer?: string) => Promise<HubAnswer>;

export interface SendOptions {
  fetch?: typeof fetch;
  timeoutMs?: number;
}

export function plainRequests(options: SendOptions): Send {
  return async ({ method, path, body }, bearer) => {
    const stop = new AbortController();
    // It runs until the body is read: an answer that stalls half-way would hold up the screen's one poll.
    const timer = setTimeout(() => stop.abort(), options.timeoutMs ?? KDS_REQUEST_TIMEOUT_MS);
    try {
      const response = await (options.fetch ?? fetch)(path, {
        method,
        headers: {
          accept: 'application/json',
          ...(body && { 'content-type': 'application/json' }),
          ...(bearer && { authorization: `Bearer ${bearer}` }),
        },
        ...(body && { body: JSON.stringify(body) }),
        credentials: 'omit',
        cache: 'no-store',
        signal: stop.signal,
      });
      const retryAfterS = positiveSeconds(Number(response.headers.get('retry-after')));
      return { status: response.status, body: jsonOrNull(await response.text()), retryAfterS };
    } catch {
      throw new KdsApiError(0, stop.signal.aborted ? 'timeout' : 'network');
    } finally {
      clearTimeout(timer);
    }
  };
}

export function positiveSeconds(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : null;
}

/** The body of a success; a refusal is thrown. */
export function accepted(answer: HubAnswer): unknown {
  if (answer.status >= 200 && answer.status < 300) return answer.body;
  throw errorOf(answer);
}
