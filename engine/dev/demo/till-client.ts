import type { TillApi } from '@kavru/till-server/till-api';

type Route = keyof TillApi;

type ParameterOf<Path> = Path extends `${string}:${infer Name}/${infer Rest}`
  ? Name | ParameterOf<Rest>
  : Path extends `${string}:${infer Name}`
    ? Name
    : never;

/** The parameters of the path, and the body. */
export type Fields<R extends Route> = Record<ParameterOf<R>, string> & TillApi[R]['body'];

/** Asks a till what a browser asks, typed by the server's own table. It keeps the session, and throws a refusal. */
export type TillClient = <R extends Route>(route: R, fields: Fields<R>) => Promise<TillApi[R]['answer']>;

const ANSWER_MS = 30_000;

export function tillClient(tillUrl: string): TillClient {
  let cookie = '';
  return async (route, fields) => {
    const [method = '', pattern = ''] = route.split(' ');
    const path = pattern.replace(/:(\w+)/g, (_, name) => String(Reflect.get(fields, name)));
    const response = await fetch(tillUrl + path, {
      method,
      headers: { cookie, 'content-type': 'application/json' },
      body: method === 'GET' ? null : JSON.stringify(fields),
      signal: AbortSignal.timeout(ANSWER_MS),
    });
    const text = await response.text();
    if (!response.ok) throw new Error(`The till refused ${route}: ${text}`);
    cookie = response.headers.get('set-cookie')?.split(';')[0] ?? cookie;
    return JSON.parse(text);
  };
}
