/*
 * Answers a till's cloud requests over HTTP on this machine. A request passes through three gates
 * in order: activation by code, the check that the device is known, and a table of ready answers
 * by method and path. What the server must remember lies in one JSON file that is written at the
 * first start and read at later ones. The handlers write nothing to it.
 */
import { randomBytes } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { createServer, type IncomingMessage } from 'node:http';
import { join } from 'node:path';
import { writePrivateFile } from '@kavru/checkout-engine/store/private-file';
import { newId } from '@kavru/domain/ids-and-hashes';
import { isRecord, type JsonRecord } from '@kavru/domain/json-values';
import { listenNear } from '@kavru/till-server/http/listen';
import { readBytes } from '@kavru/till-server/http/request-body';
import { activation, deviceSecret, isKnownDevice, QUIET_ANSWERS } from './quiet-cloud.ts';

// A cloud for one till: it takes the shop in and whatever the till sends, and never has anything to say itself.

export interface DevelopmentCloud {
  url: string;
  activationCode: string;
}

/** Kept, so that a till finds the same cloud at its next start. */
interface Memory {
  /** The devices' secrets are made from it. */
  key: string;
  activationCode: string;
  tenantId: string;
}

interface CloudAnswer {
  status: number;
  body: object;
}

const MAX_BODY = 8 * 1024 * 1024;

/**
 * The URL carries the port really bound, which may differ from the one asked for, so callers must
 * use the returned one.
 */
export async function startDevelopmentCloud(folder: string, port: number): Promise<DevelopmentCloud> {
  const memory = remember(join(folder, 'cloud.json'));
  const server = createServer(async (request, response) => {
    // Whatever fails while answering, such as a body that is not JSON, becomes a 400. Otherwise
    // the till would wait for an answer that does not come.
    const { status, body } = await answer(memory, request).catch(() => refusal(400, 'bad_request'));
    response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body));
  });
  const boundPort = await listenNear(server, port);
  return { url: `http://127.0.0.1:${boundPort}`, activationCode: memory.activationCode };
}

/**
 * An existing file is taken as it is. Were it lost, a new key would be drawn, and devices
 * activated under the old one would no longer be known.
 */
function remember(path: string): Memory {
  if (existsSync(path)) return JSON.parse(readFileSync(path, 'utf8')) as Memory;
  const memory: Memory = {
    key: randomBytes(32).toString('hex'),
    activationCode: randomBytes(6).toString('hex'),
    tenantId: newId(),
  };
  writePrivateFile(path, JSON.stringify(memory, null, 2));
  return memory;
}

async function answer(memory: Memory, request: IncomingMessage): Promise<CloudAnswer> {
  // A request carries only a path, and URL needs a base to parse it. The host given here plays no
  // part in the answer.
  const { pathname, searchParams } = new URL(request.url ?? '', 'http://127.0.0.1');
  const route = `${request.method} ${pathname}`;
  // Stands before the device check, because a till gets its secret only by this request.
  if (route === 'POST /v1/devices/activate') return activate(memory, await readJson(request));
  if (!isKnownDevice(memory.key, request.headers)) return refusal(401, 'device_auth_required');

  // Photos stay on the till.
  if (route === 'PUT /v1/catalogue/images') return refusal(503, 'images_not_configured');
  const answering = QUIET_ANSWERS.get(route);
  if (!answering) return refusal(404, 'not_found');
  // Only a POST has its body read. Other methods get an empty record, and a missing "since" counts
  // as '0', the beginning.
  const body = request.method === 'POST' ? await readJson(request) : {};
  return { status: 200, body: answering({ body, since: searchParams.get('since') ?? '0' }) };
}

/**
 * The code is not used up: a till may activate again with it. The secret is made from the key and
 * the device's id, so no list of devices has to be stored.
 */
function activate(memory: Memory, { code, deviceId }: JsonRecord): CloudAnswer {
  if (code !== memory.activationCode) return refusal(404, 'activation_code_unknown');
  return { status: 200, body: activation(memory.tenantId, deviceSecret(memory.key, String(deviceId))) };
}

async function readJson(request: IncomingMessage): Promise<JsonRecord> {
  const bytes = await readBytes(request, MAX_BODY);
  // If no bytes come back, JSON.parse gets an empty text and throws, which ends as a 400. JSON
  // that is valid but no record, such as a list, becomes an empty record instead.
  const body: unknown = JSON.parse(bytes?.toString('utf8') ?? '');
  return isRecord(body) ? body : {};
}

function refusal(status: number, error: string): CloudAnswer {
  return { status, body: { error } };
}
