import { type IncomingHttpHeaders, type IncomingMessage, request } from 'node:http';
import { COOKIE } from '@kavru/till-server/http/session-cookie';

export interface Answer {
  status: number;
  headers: IncomingHttpHeaders;
  /** Parsed when it is JSON, else the text. */
  // biome-ignore lint/suspicious/noExplicitAny: a test says with its expectations what it reads.
  body: any;
}

/** Asks a till over HTTP, without keeping anything between two requests. */
export interface TillClient {
  /** A request as the browser sends it, signed in as `caller` or as nobody. */
  call(caller: { sessionId: string } | null, route: string, body?: unknown): Promise<Answer>;
  /** A request to the letter. */
  send(
    method: string,
    path: string,
    headers?: Record<string, string>,
    body?: string | Buffer,
  ): Promise<Answer>;
}

/** What the screen is told instead of a result. */
interface Refusal {
  status: number;
  /** The code that the browser picks its text by. */
  error: string;
  message?: string;
  [field: string]: unknown;
}

/** A browser at the till. It keeps the cookie as browsers do. */
export interface Screen {
  /** The session that the cookie holds. */
  readonly sessionId: string | null;
  /** The result of a request; the test fails when it is refused. */
  get<Result>(path: string): Promise<Result>;
  post<Result>(path: string, body?: object): Promise<Result>;
  /** For a request that has to be refused: `refusal('POST /api/shift/open', {})`. */
  refusal(route: string, body?: object): Promise<Refusal>;
  /** The whole answer, whatever it is. */
  ask(route: string, body?: object): Promise<Answer>;
}

/** A browser with nobody signed in, at a till of this process or of another one. */
export function screenAt(port: number): Screen {
  const { call } = clientAt(port);
  let sessionId: string | null = null;

  const ask: Screen['ask'] = async (route, body) => {
    const answer = await call(sessionId === null ? null : { sessionId }, route, body);
    const cookie = answer.headers['set-cookie']?.[0];
    if (cookie?.startsWith(`${COOKIE}=`)) sessionId = cookie.slice(COOKIE.length + 1).split(';')[0] || null;
    return answer;
  };
  const resultOf = async (route: string, body?: object) => {
    const { status, body: result } = await ask(route, body);
    if (status !== 200) throw new Error(`${route} was refused: ${status} ${JSON.stringify(result)}`);
    return result;
  };

  return {
    get sessionId() {
      return sessionId;
    },
    ask,
    get: (path) => resultOf(`GET ${path}`),
    post: (path, body) => resultOf(`POST ${path}`, body),
    async refusal(route, body) {
      const { status, body: refusal } = await ask(route, body);
      if (status === 200) throw new Error(`${route} was not refused`);
      return { status, ...refusal };
    },
  };
}

export function clientAt(port: number): TillClient {
  const send: TillClient['send'] = (method, path, headers = {}, body = '') =>
    new Promise((resolve, reject) => {
      // A kept connection has timed out when the test itself worked for seconds since the last request.
      const sent = request({ host: '127.0.0.1', port, method, path, headers, agent: false }, (got) =>
        resolve(answerOf(got)),
      );
      sent.on('error', reject).end(body);
    });

  return {
    send,
    call(caller, route, body) {
      const [method = '', path = ''] = route.split(' ');
      const headers = {
        ...(caller && { cookie: `${COOKIE}=${caller.sessionId}` }),
        ...(method !== 'GET' && { 'content-type': 'application/json' }),
      };
      return send(method, path, headers, body === undefined ? '' : JSON.stringify(body));
    },
  };
}

export async function answerOf(response: IncomingMessage): Promise<Answer> {
  const chunks: Buffer[] = [];
  for await (const chunk of response) chunks.push(chunk);
  const text = Buffer.concat(chunks).toString('utf8');
  const isJson = response.headers['content-type']?.startsWith('application/json') && text !== '';
  return {
    status: response.statusCode ?? 0,
    headers: response.headers,
    body: isJson ? JSON.parse(text) : text,
  };
}
