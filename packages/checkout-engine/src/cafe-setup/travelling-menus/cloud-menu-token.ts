import { CLOUD_MENU_SIGNING_CONTEXT, cloudMenuContentHash } from '@kavru/domain/cloud-menu/document';
import { isWholeNumber, type JsonRecord, jsonOrNull, membersOf } from '@kavru/domain/json-values';
import type { EngineContext } from '../../context-types.ts';
import { withTransaction } from '../../store/transaction.ts';
import {
  auditCloudMenu,
  type CloudMenuVersion,
  cloudMenuState,
  ensureCloudMenuState,
  type MenuSource,
  type MenuTill,
  type TokenFault,
} from './cloud-menu-state.ts';
import { isSignedWith, pinnedCloudMenuKey } from './menu-keys.ts';
import { isCloudMenu } from './travelling-menu.ts';

interface Refusal {
  outcome: 'refused';
  /** 0 when it cannot be read, or not be trusted. */
  version: number;
  reason: TokenFault;
}

export type ReceivedCloudMenu =
  | { outcome: 'staged'; version: number; source: MenuSource }
  | { outcome: 'unchanged'; version: number }
  | Refusal;

function refusal(version: number, reason: TokenFault): Refusal {
  return { outcome: 'refused', version, reason };
}

const STAGE = `UPDATE cafe_cloud_menu SET staged_version = ?, staged_payload = ?, staged_at = ?, staged_reapply = 0,
    refused_version = NULL, refused_reason = NULL
  WHERE tenant_id = ?`;

/** Stages a version that is genuine and newer. A bad token is an outcome, not an error. */
export function receiveCloudMenu(
  ctx: EngineContext,
  params: MenuTill & { token: unknown },
): ReceivedCloudMenu {
  const { db } = ctx;
  const { tenantId } = params;
  const key = pinnedCloudMenuKey();
  if (key === null) throw new Error('no pinned cloud key: a cloud menu cannot be verified');
  const read = readToken(params.token, key, tenantId);

  return withTransaction(db, (): ReceivedCloudMenu => {
    ensureCloudMenuState(db, tenantId);
    if (read.outcome === 'refused') return recordRefusalInTx(ctx, params, read);
    const { version, source, contentHash } = read.payload;
    const { appliedVersion, appliedHash, stagedVersion } = cloudMenuState(db, tenantId)!;
    if (version < appliedVersion) return recordRefusalInTx(ctx, params, refusal(version, 'rollback'));
    if (version === appliedVersion && contentHash !== appliedHash) {
      return recordRefusalInTx(ctx, params, refusal(version, 'version_reused'));
    }
    if (version <= (stagedVersion ?? appliedVersion)) return { outcome: 'unchanged', version };

    db.run(STAGE, version, JSON.stringify(read.payload), new Date().toISOString(), tenantId);
    auditCloudMenu(ctx, params, 'cafe.cloud_menu_staged', { version, source, contentHash });
    return { outcome: 'staged', version, source };
  });
}

const RECORD_REFUSAL = `UPDATE cafe_cloud_menu SET refused_version = @version, refused_reason = @reason
  WHERE tenant_id = @tenantId AND (refused_version IS NOT @version OR refused_reason IS NOT @reason)`;

/** The cloud sends the same token at every round: it is audited once. */
function recordRefusalInTx(ctx: EngineContext, till: MenuTill, refused: Refusal): Refusal {
  const { version, reason } = refused;
  const { changes } = ctx.db.run(RECORD_REFUSAL, { tenantId: till.tenantId, version, reason });
  if (changes > 0) auditCloudMenu(ctx, till, 'cafe.cloud_menu_refused', { version, reason });
  return refused;
}

const MAX_TOKEN_LENGTH = 4 * 1024 * 1024;
const MAX_VERSION = 2 ** 31 - 1;

/** A token is the payload and its signature, both in base64url, with a dot between them. */
function readToken(
  token: unknown,
  key: string,
  tenantId: string,
): Refusal | { outcome: 'genuine'; payload: CloudMenuVersion } {
  const parts = typeof token === 'string' && token.length <= MAX_TOKEN_LENGTH ? token.split('.', 3) : [];
  const [body, signature] = parts;
  if (!body || !signature || parts.length > 2) return refusal(0, 'malformed');
  const bytes = Buffer.from(body, 'base64url');
  const signed = Buffer.concat([Buffer.from(CLOUD_MENU_SIGNING_CONTEXT), bytes]);
  if (!isSignedWith(key, signed, Buffer.from(signature, 'base64url'))) return refusal(0, 'signature');

  const payload = parsedPayload(bytes);
  const { source, menu, contentHash } = payload;
  const version = isWholeNumber(payload.version, 1, MAX_VERSION) ? payload.version : 0;
  if (payload.v !== 1 || version === 0 || (source !== 'cloud' && source !== 'till')) {
    return refusal(version, 'malformed');
  }
  if (payload.tenantId !== tenantId) return refusal(version, 'tenant');
  if (source === 'cloud') {
    if (!isCloudMenu(menu)) return refusal(version, 'shape');
    if (contentHash !== cloudMenuContentHash(menu)) return refusal(version, 'hash');
  } else if (menu !== null || contentHash !== null) return refusal(version, 'shape');
  return { outcome: 'genuine', payload: payload as CloudMenuVersion };
}

function parsedPayload(bytes: Buffer): JsonRecord {
  return membersOf(jsonOrNull(bytes.toString()));
}
