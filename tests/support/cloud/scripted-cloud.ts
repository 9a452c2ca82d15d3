import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingHttpHeaders, type IncomingMessage, type ServerResponse } from 'node:http';
import { setTimeout as pause } from 'node:timers/promises';
import { newId } from '@kavru/domain/ids-and-hashes';
import { isRecord, type JsonRecord, recordsIn } from '@kavru/domain/json-values';
import { afterAll } from 'vitest';
import { freePort } from '../free-port.ts';
import { activation, deviceSecret, isKnownDevice, QUIET_ANSWERS } from './quiet-cloud.ts';

/** One request, as it arrived. */
export interface CloudRequest {
  /** Method and path without the query, such as "POST /v1/sync/push". */
  route: string;
  /** The path with its query, as a device proof covers it. */
  url: string;
  query: URLSearchParams;
  headers: IncomingHttpHeaders;
  /** The body's exact text. */
  text: string;
  /** The parsed body; empty when it is no JSON object. */
  body: JsonRecord;
}

export interface CloudAnswer {
  /** 200 when left out. */
  status?: number;
  headers?: Record<string, string>;
  /** Bytes and texts are sent as they are, everything else as JSON. */
  body?: unknown;
}

/**
 * What happens to one request. With a status or a body that is the answer, and the cloud applies nothing;
 * otherwise the cloud does what it always does.
 */
export interface Turn extends CloudAnswer {
  /** The answer leaves this much later. What the cloud applies is applied before. */
  delayMs?: number;
  /** The same, until the test lets it go. */
  heldUntil?: Promise<unknown>;
  /**
   * `request`: the connection breaks before the cloud has seen anything. `answer`: it breaks after the cloud has
   * applied the request. `rest`: the answer begins and never ends.
   */
  lost?: 'request' | 'answer' | 'rest';
}

export type Answering = (request: CloudRequest) => CloudAnswer;

/** The cloud on loopback. It answers like one that has nothing to say, until a test tells it otherwise. */
export interface ScriptedCloud {
  readonly url: string;
  /** Every request that the cloud has seen, in order. */
  readonly requests: CloudRequest[];
  /** Each event once, in the order in which the cloud took them in. */
  readonly events: JsonRecord[];
  /** The shop that signed up here. */
  readonly tenantId: string;
  /** A code for one more first till of the shop. It serves one device, which may repeat its request. */
  issueActivationCode(): string;
  /** What the cloud hands out to the device, and demands from then on. */
  secretOf(deviceId: string): string;
  requestsTo(route: string): CloudRequest[];
  /** One turn for each of the next requests of the route. */
  next(route: string, ...turns: Turn[]): void;
  /** From now on answers the route; a segment such as ":id" stands for any text. */
  answer(route: string, answering: Answering): void;
  /** Resolves with the requests of the route once there are `count` of them. */
  waitForRequests(route: string, count: number, timeoutMs?: number): Promise<CloudRequest[]>;
  /** Connections are refused until `turnOn`, which takes the same port. */
  turnOff(): Promise<void>;
  turnOn(): Promise<void>;
}

const HOST = '127.0.0.1';
const REQUEST_TIMEOUT_MS = 5000;
const LOOK_AGAIN_MS = 5;
/** Routes of devices that have no credential yet. */
const OPEN_ROUTES = ['POST /v1/devices/activate', 'POST /v1/devices/join', 'POST /v1/devices/enroll'];

const running = new Set<ScriptedCloud>();
afterAll(async () => {
  for (const cloud of running) await cloud.turnOff();
});

export async function startScriptedCloud(): Promise<ScriptedCloud> {
  const requests: CloudRequest[] = [];
  const events: JsonRecord[] = [];
  const turns = new Map<string, Turn[]>();
  const tenantId = newId();
  const key = randomBytes(32).toString('hex');
  /** By activation code, the request that it served. */
  const codes = new Map<string, string | null>();

  const answers = new Map<string, Answering>();
  for (const [route, answer] of QUIET_ANSWERS) {
    answers.set(route, ({ body, query }) => ({ body: answer({ body, since: query.get('since') ?? '0' }) }));
  }
  answers.set('PUT /v1/catalogue/images', () => refusal(503, 'images_not_configured'));
  answers.set('POST /v1/sync/push', (request) => takeEvents(events, request));
  answers.set('POST /v1/devices/activate', ({ body, text }) => {
    const code = String(body.code);
    const served = codes.get(code);
    if (served === undefined) return refusal(404, 'activation_code_unknown');
    if (served !== null && served !== text) return refusal(409, 'activation_code_used');
    codes.set(code, text);
    return { body: activation(tenantId, deviceSecret(key, String(body.deviceId))) };
  });

  const respond = async (message: IncomingMessage, response: ServerResponse): Promise<void> => {
    const request = await readRequest(message);
    const turn = turns.get(request.route)?.shift() ?? {};
    if (turn.lost === 'request') return void message.socket.destroy();
    requests.push(request);
    const scripted = turn.status !== undefined || turn.body !== undefined;
    const answer = scripted ? turn : ownAnswer(request);
    if (turn.delayMs) await pause(turn.delayMs);
    if (turn.heldUntil) await turn.heldUntil;
    if (turn.lost === 'answer') message.socket.destroy();
    else send(response, answer, turn.lost === 'rest');
  };
  const ownAnswer = (request: CloudRequest): CloudAnswer => {
    if (!OPEN_ROUTES.includes(request.route) && !isKnownDevice(key, request.headers)) {
      return refusal(401, 'device_auth_required');
    }
    const answering = answers.get(request.route) ?? matching(answers, request.route);
    return answering ? answering(request) : refusal(404, 'not_found');
  };

  const server = createServer((message, response) => {
    respond(message, response).catch((error: unknown) => {
      // A fault of the test's own script must not look like one of the till.
      console.error(error);
      send(response, refusal(500, 'test_script_failed'));
    });
  });
  const port = await freePort();

  const cloud: ScriptedCloud = {
    url: `http://${HOST}:${port}`,
    requests,
    events,
    tenantId,
    issueActivationCode() {
      const code = `CODE-${codes.size + 1}`;
      codes.set(code, null);
      return code;
    },
    secretOf: (deviceId) => deviceSecret(key, deviceId),
    requestsTo: (route) => requests.filter((request) => request.route === route),
    next(route, ...more) {
      turns.set(route, [...(turns.get(route) ?? []), ...more]);
    },
    answer(route, answering) {
      answers.set(route, answering);
    },
    async waitForRequests(route, count, timeoutMs = REQUEST_TIMEOUT_MS) {
      const deadline = Date.now() + timeoutMs;
      for (;;) {
        const seen = cloud.requestsTo(route);
        if (seen.length >= count) return seen;
        if (Date.now() > deadline) throw new Error(`${seen.length} of ${count} requests came to ${route}`);
        await pause(LOOK_AGAIN_MS);
      }
    },
    async turnOff() {
      if (!running.delete(cloud)) return;
      const closed = new Promise((resolve) => server.close(resolve));
      server.closeAllConnections();
      await closed;
    },
    async turnOn() {
      await once(server.listen(port, HOST), 'listening');
      running.add(cloud);
    },
  };
  await cloud.turnOn();
  return cloud;
}

export function refusal(status: number, error: string): CloudAnswer {
  return { status, body: { error } };
}

/** An event counts once, however often it comes. */
function takeEvents(events: JsonRecord[], request: CloudRequest): CloudAnswer {
  const known = new Set(events.map((event) => event.eventId));
  const outcomes = recordsIn(request.body.events).map((event) => {
    const status = known.has(event.eventId) ? 'already_accepted' : 'accepted';
    if (status === 'accepted') events.push(event);
    return { eventId: event.eventId, status };
  });
  return { body: { outcomes, eventSchemaMax: 3 } };
}

// HTTP

async function readRequest(message: IncomingMessage): Promise<CloudRequest> {
  const pieces: Buffer[] = [];
  for await (const piece of message) pieces.push(piece as Buffer);
  const text = Buffer.concat(pieces).toString();
  const { method = '', url = '', headers } = message;
  const { pathname, searchParams: query } = new URL(url, `http://${HOST}`);
  const parsed: unknown = text === '' ? {} : JSON.parse(text);
  return { route: `${method} ${pathname}`, url, query, headers, text, body: isRecord(parsed) ? parsed : {} };
}

function matching(answers: ReadonlyMap<string, Answering>, route: string): Answering | undefined {
  const segments = route.split('/');
  for (const [pattern, answering] of answers) {
    const expected = pattern.split('/');
    const fits = expected.every((segment, at) => segment.startsWith(':') || segment === segments[at]);
    if (fits && expected.length === segments.length) return answering;
  }
  return undefined;
}

function send(response: ServerResponse, answer: CloudAnswer, unfinished = false): void {
  const { status = 200, headers = {}, body = {} } = answer;
  const raw = typeof body === 'string' || body instanceof Uint8Array;
  // Without kept connections, turning the cloud off and on again leaves none that is half dead.
  response.writeHead(status, { 'content-type': 'application/json', connection: 'close', ...headers });
  response.write(raw ? body : JSON.stringify(body));
  if (!unfinished) response.end();
}
