import { existsSync } from 'node:fs';
import type { IncomingMessage } from 'node:http';
import { finished } from 'node:stream/promises';
import { CloudClient } from '@kavru/checkout-cli/cloud-client';
import { activateDevice } from '@kavru/checkout-cli/provisioning/activate-shop';
import type { ShopNames } from '@kavru/checkout-cli/provisioning/device-folder';
import { joinTenant } from '@kavru/checkout-cli/provisioning/join-shop';
import { configPath, dbPath } from '@kavru/checkout-engine/devices/config-file';
import type { Brand } from '@kavru/domain/brands';
import { type JsonRecord, membersOf } from '@kavru/domain/json-values';
import { PIN_FORMAT } from '@kavru/domain/staff/pin-format';
import { readBytes } from '@kavru/till-server/http/request-body';
import { type ControlAnswer, refusal } from './control-answer.ts';
import type { EngineState } from './engine-state.ts';
import type { HostConfig } from './host-config.ts';
import { storeNameOf, writeStoreName } from './store-name.ts';

/** What the control service sees of the process that it runs in. */
export interface EngineProcess {
  config: HostConfig;
  brand: Brand;
  engine: EngineState;
  openTill(storeName: string): Promise<void>;
}

/** "activate" makes the first till of a new shop, "join" one more till of a shop. */
export type Provisioning = 'activate' | 'join';

const MAX_BODY = 4096;
const MAX_CODE = 64;
const SHORT_CODE = /^[a-z0-9_]{1,64}$/;
const NETWORK_FAILURE = /fetch failed|ENOTFOUND|ECONNREFUSED|ECONNRESET|ETIMEDOUT|EAI_AGAIN|network/i;

/** A request that asks for something impossible. Its code is all that is ever said or written of it. */
class SetupRefusedError extends Error {
  readonly code: string;

  constructor(code: string) {
    super(code);
    this.code = code;
  }
}

/** Takes this device into a shop and opens its till, one request at a time. */
export function provisioningRequests({
  config,
  brand,
  engine,
  openTill,
}: EngineProcess): (kind: Provisioning, request: IncomingMessage) => Promise<ControlAnswer> {
  let busy = false;

  const provision = async (kind: Provisioning, request: IncomingMessage): Promise<ControlAnswer> => {
    const keepNames = (shop: ShopNames) => writeStoreName(config.dataDir, storeNameOf(brand, shop));
    const shop = await enterShop(kind, await readJson(request), config.cloudUrl, keepNames);
    await openTill(storeNameOf(brand, shop));
    const { state, tillUrl, error } = engine;
    return { status: state === 'running' ? 200 : 500, body: { state, tillUrl, error } };
  };

  return async (kind, request) => {
    if (engine.state !== 'setup' || existsSync(configPath())) return refusal(409, 'already_configured');
    if (busy) return refusal(409, 'busy');
    busy = true;
    try {
      return await provision(kind, request);
    } catch (failure) {
      const code = errorCode(failure);
      console.log(`[engine] setup refused: ${code}`);
      return refusal(code === 'network' ? 502 : 400, code);
    } finally {
      busy = false;
    }
  };
}

/** Neither the code nor the PIN may get into the log. */
async function enterShop(
  kind: Provisioning,
  body: JsonRecord,
  cloudUrl: string,
  keepNames: (shop: ShopNames) => void,
): Promise<ShopNames> {
  const code = typeof body.code === 'string' ? body.code.trim() : '';
  if (code === '' || code.length > MAX_CODE) {
    throw new SetupRefusedError(kind === 'activate' ? 'activation_code_invalid' : 'join_code_invalid');
  }
  const cloud = new CloudClient(cloudUrl);
  if (kind === 'join') {
    console.log(`[engine] joining an existing shop with a one-time code against ${cloudUrl}`);
    return joinTenant(cloud, dbPath(), code, { keepNames });
  }
  const ownerPin = typeof body.pin === 'string' ? body.pin : '';
  if (!PIN_FORMAT.test(ownerPin)) throw new SetupRefusedError('pin_format');
  console.log(`[engine] activating the first till of a shop created online against ${cloudUrl}`);
  return activateDevice(cloud, dbPath(), code, { ownerPin, keepNames });
}

/** Anything but an object counts as an empty one. */
async function readJson(request: IncomingMessage): Promise<JsonRecord> {
  const bytes = await readBytes(request, MAX_BODY);
  if (!bytes) {
    // Closing on unread bytes resets the connection, and the host would never hear why it was refused.
    await finished(request.resume());
    throw new SetupRefusedError('too_large');
  }
  if (bytes.length === 0) return {};
  return membersOf(parseBody(bytes.toString('utf8')));
}

/** The parser's own message would quote the body, and with it the PIN. */
function parseBody(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw new SetupRefusedError('unknown');
  }
}

/** The short code by which the host chooses its text. */
function errorCode(failure: unknown): string {
  const { code, message } = membersOf(failure);
  if (typeof code === 'string' && SHORT_CODE.test(code)) return code;
  const text = typeof message === 'string' ? message : String(failure ?? '');
  if (NETWORK_FAILURE.test(text)) return 'network';
  return text.includes('PIN') ? 'pin_format' : 'unknown';
}
