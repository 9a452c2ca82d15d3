/*
 * Serves the tills of one shop over HTTP and keeps what they tell it in an encrypted database. A
 * request is read whole, then goes either to an open route, which needs no credential, or through
 * authentication to a till's route; both kinds run inside a transaction. Results and thrown errors
 * alike end as a status and a body, written in one place. The database key and the activation code
 * lie in a file beside the database and are made at the first start.
 */
import { randomBytes } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { createServer, type IncomingMessage } from 'node:http';
import { join } from 'node:path';
import type { Db } from '@kavru/checkout-engine/store/db';
import { writePrivateFile } from '@kavru/checkout-engine/store/private-file';
import { withTransaction } from '@kavru/checkout-engine/store/transaction';
import { isRecord, type JsonRecord } from '@kavru/domain/json-values';
import { listenNear } from '@kavru/till-server/http/listen';
import { readBytes } from '@kavru/till-server/http/request-body';
import { DEMONSTRATION_SHOP, openRoutes, type SignUp } from './admission.ts';
import { findRoute, Refusal } from './calls.ts';
import { authenticate, isSignedBy } from './devices.ts';
import { openMemory } from './memory.ts';
import { TILL_ROUTES } from './routes.ts';

// A stand-in for the cloud, on loopback: the go-between of one shop's tills. It is no back office.

export interface DevelopmentCloud {
  url: string;
  /** Makes the shop's first till. */
  activationCode: string;
  close(): Promise<void>;
}

interface Secrets {
  /** Of the memory. */
  key: string;
  activationCode: string;
}

const MAX_BODY = 8 * 1024 * 1024;

/** Keeps all that it knows in `folder`, so that the tills find the same cloud at its next start. */
export async function startDevelopmentCloud(
  folder: string,
  port: number,
  names: Partial<Omit<SignUp, 'activationCode'>> = {},
): Promise<DevelopmentCloud> {
  const { key, activationCode } = secretsIn(join(folder, 'cloud.json'));
  const db = openMemory({ path: join(folder, 'cloud.db'), key });
  const signUp = { ...DEMONSTRATION_SHOP, ...names, activationCode };
  const server = createServer(async (request, response) => {
    // refusalOf stands as the second argument of `then`, so a failed answer becomes a status and a
    // body like any other.
    const { status, body } = await answer(db, signUp, request).then(
      (result) => ({ status: 200, body: result }),
      refusalOf,
    );
    const isBytes = body instanceof Uint8Array;
    const type = isBytes ? 'application/octet-stream' : 'application/json';
    // Without kept connections, a restart leaves the tills none that is half dead.
    response.writeHead(status, { 'content-type': type, connection: 'close' });
    response.end(isBytes ? body : JSON.stringify(body));
  });

  return {
    url: `http://127.0.0.1:${await listenNear(server, port)}`,
    activationCode,
    async close() {
      // close() reports back only when no connection is left, so open ones are cut rather than
      // waited for. The database closes last.
      const closed = new Promise((resolve) => server.close(resolve));
      server.closeAllConnections();
      await closed;
      db.close();
    },
  };
}

/**
 * An existing file wins, since a fresh key would not open the cloud.db of an earlier start.
 */
function secretsIn(path: string): Secrets {
  if (existsSync(path)) return JSON.parse(readFileSync(path, 'utf8')) as Secrets;
  const secrets = { key: randomBytes(32).toString('hex'), activationCode: randomBytes(6).toString('hex') };
  writePrivateFile(path, JSON.stringify(secrets, null, 2));
  return secrets;
}

async function answer(db: Db, signUp: SignUp, request: IncomingMessage): Promise<object> {
  const { method = '', url = '', headers } = request;
  const { pathname, searchParams: query } = new URL(url, 'http://127.0.0.1');
  const bytes = await readBytes(request, MAX_BODY);
  if (!bytes) throw new Refusal(413, 'too_large');
  const text = bytes.toString('utf8');
  const body = parseBody(text);

  const open = findRoute(openRoutes, `${method} ${pathname}`);
  if (open) return withTransaction(db, () => open.answer({ db, body, signUp }));
  // This runs outside the route's transaction, so the till counts as seen even when the route
  // refuses. It also comes before the lookup: without a credential an unknown path gives 401, not
  // 404.
  const till = authenticate(db, headers);
  const route = findRoute(TILL_ROUTES, `${method} ${pathname}`);
  if (!route) throw new Refusal(404, 'not_found');
  const isSigned = isSignedBy(till, { method, url, headers, text });
  return withTransaction(db, () => route.answer({ db, till, body, query, id: route.id, isSigned }));
}

/**
 * An empty body, or valid JSON that is not a record, such as 5, counts as {}. Only malformed JSON
 * is refused.
 */
function parseBody(text: string): JsonRecord {
  try {
    const body: unknown = text === '' ? {} : JSON.parse(text);
    return isRecord(body) ? body : {};
  } catch {
    throw new Refusal(400, 'bad_request');
  }
}

function refusalOf(error: unknown): Refusal {
  if (error instanceof Refusal) return error;
  // A RangeError is put down to the request and its message is told; other errors go to the log,
  // and the till learns only internal_error.
  if (error instanceof RangeError) return new Refusal(400, 'bad_request', { detail: error.message });
  console.error('[cloud]', error);
  return new Refusal(500, 'internal_error');
}
