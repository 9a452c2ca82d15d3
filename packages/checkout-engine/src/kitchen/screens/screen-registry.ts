/*
 * Decides what becomes of a paired device: it is confirmed, refused, given other stations or
 * revoked. Acts of a manager first pass screenManager, whose result names the author in the audit
 * log, and then read the row, check its state and write within one transaction. Each way of ending
 * a pairing leads to revokeRow, singly or through revokeAllThat, so that the clean-up and the
 * audit event are the same for all of them. Rows are marked as revoked and not deleted, which is
 * why the checks look at revoked_at and not at the status alone.
 */
import { isFilledText } from '@kavru/domain/json-values';
import type { EngineContext } from '../../context-types.ts';
import { deviceAtEpoch } from '../../devices/identity.ts';
import { openOrdersOfTill } from '../../order-book/orders-in-words.ts';
import { purgeUnpairedTillInTx } from '../../order-book/replica-purge.ts';
import type { Db } from '../../store/db.ts';
import { withTransaction } from '../../store/transaction.ts';
import { requireKdsEnabled, screenManager } from '../routing/screen-settings.ts';
import { validateScreenShape } from '../routing/screen-shape.ts';
import { instantAt } from '../till-action.ts';
import { KdsScreenNotFoundError, KdsScreenNotPendingError } from './errors.ts';
import { assignTillPrefix } from './paired-tills.ts';
import { latestCodeState, type ManagerRequest } from './pairing-codes.ts';
import { autoRequireSecure } from './require-secure.ts';
import {
  aboutScreen,
  type GatedTillAct,
  isActive,
  isLegacy,
  isPendingAt,
  type KdsScreen,
  liveScreen,
  pairingDetail,
  type ScreenRow,
  screenFromRow,
  type TillAct,
  unrevokedScreens,
} from './screen-record.ts';

const ADDRESSES_MAX = 16;
const ADDRESS_LENGTH_MAX = 45;

type ScreenDecision = ManagerRequest & { screenId: string };
/**
 * The first two are audited as a refusal of the device, the other three as the revocation of a
 * screen.
 */
type RevokeReason = 'refused' | 'pending_expired' | 'manual' | 'self' | 'idle';

const CONFIRM = `UPDATE kds_screen SET status = 'active', confirmed_at = ?, confirmed_by_staff_id = ?,
  pending_expires_at = NULL WHERE screen_id = ?`;
const KEEP_ADDRESSES = 'UPDATE kds_setting SET last_pair_addresses_json = ? WHERE tenant_id = ?';
/**
 * Leaves status and channel_key as they are: kdsRevokedChannelKey still needs the key afterwards.
 */
const REVOKE =
  'UPDATE kds_screen SET revoked_at = ?, revoked_by_staff_id = ?, revoke_reason = ? WHERE screen_id = ?';
/**
 * A revision that is still null counts as 0, so the first change makes it 1 and the second 2.
 */
const SET_STATIONS = `UPDATE kds_screen SET stations_json = ?, stations_rev = coalesce(stations_rev, 0) + 1
  WHERE screen_id = ?`;

/** Also those whose time to be confirmed has passed, until they are swept. */
export function listKdsScreens(db: Db, tenantId: string) {
  return { screens: unrevokedScreens(db, tenantId).map(screenFromRow), code: latestCodeState(db, tenantId) };
}

/** `addresses` are the till's own now: when none of them is left, the manager is told that screens have lost it. */
export function confirmKdsScreen(
  ctx: EngineContext,
  params: ScreenDecision & { addresses: readonly string[] },
): KdsScreen {
  const { db } = ctx;
  const author = screenManager(ctx, params, 'confirm a kitchen screen');
  const { tenantId, screenId, addresses, now = Date.now() } = params;
  const isAddress = (address: unknown) => isFilledText(address) && address.length <= ADDRESS_LENGTH_MAX;
  // Checked at run time and before the transaction, so a bad list changes nothing. An empty list
  // passes and replaces the addresses kept before.
  if (!Array.isArray(addresses) || addresses.length > ADDRESSES_MAX || !addresses.every(isAddress)) {
    throw new RangeError(`addresses must be a list of at most ${ADDRESSES_MAX} IP addresses`);
  }

  return withTransaction(db, () => {
    const row = liveScreen(db, tenantId, screenId);
    requireKdsEnabled(db, tenantId, row.kind);
    // Refuses a screen that is active, revoked or too late. The limit itself is too late: a wait
    // that ends at 12:02:00 can be confirmed up to the instant before.
    if (!isPendingAt(row, instantAt(now))) throw new KdsScreenNotPendingError(screenId);
    db.run(CONFIRM, instantAt(now), author.staffId, screenId);
    if (row.kind === 'till') assignTillPrefix(db, row, now);
    db.run(KEEP_ADDRESSES, JSON.stringify(addresses), tenantId);
    ctx.audit({ ...aboutScreen(author, screenId), action: 'kds.screen_paired', detail: pairingDetail(row) });
    // Read again because row still holds the state before the update: pending, with its verify
    // number and, for a till, without the prefix just assigned.
    return screenFromRow(liveScreen(db, tenantId, screenId));
  });
}

export function refuseKdsScreen(ctx: EngineContext, params: ScreenDecision): void {
  const author = screenManager(ctx, params, 'refuse a kitchen screen');
  const { tenantId, screenId, now = Date.now() } = params;
  withTransaction(ctx.db, () => {
    const row = liveScreen(ctx.db, tenantId, screenId);
    if (!isPendingAt(row, instantAt(now))) throw new KdsScreenNotPendingError(screenId);
    revokeRow(ctx, { ...author, now }, row, 'refused');
  });
}

export function revokeKdsScreen(ctx: EngineContext, params: ScreenDecision): void {
  const author = screenManager(ctx, params, 'revoke a kitchen screen');
  withTransaction(ctx.db, () => {
    const row = liveScreen(ctx.db, params.tenantId, params.screenId);
    // liveScreen also finds revoked rows. Without this check a second call would overwrite the
    // time and reason of the first revocation and audit it again.
    if (row.revoked_at !== null) throw new KdsScreenNotFoundError(params.screenId);
    revokeRow(ctx, { ...author, now: params.now }, row, 'manual');
  });
}

/** The device unpairs itself. */
export function selfRevokeKdsScreen(ctx: EngineContext, params: GatedTillAct & { screenId: string }): void {
  deviceAtEpoch(ctx.db, params.deviceId, params.tenantId, params.deviceEpoch);
  withTransaction(ctx.db, () => {
    const row = liveScreen(ctx.db, params.tenantId, params.screenId);
    // Only a confirmed device can unpair itself; one that still waits gets the same error as one
    // already revoked.
    if (!isActive(row)) throw new KdsScreenNotFoundError(params.screenId);
    revokeRow(ctx, params, row, 'self');
  });
}

/** Revokes the screens that nobody confirmed in time, and gives their ids. */
export function expirePendingKdsScreens(ctx: EngineContext, params: TillAct): string[] {
  const now = instantAt(params.now);
  // The test of the status is needed, since isPendingAt is also false for active screens: without
  // it the sweep would revoke those too.
  return revokeAllThat(
    ctx,
    params,
    'pending_expired',
    (row) => row.status === 'pending' && !isPendingAt(row, now),
  );
}

export function revokeAllThat(
  ctx: EngineContext,
  till: TillAct,
  reason: RevokeReason,
  isDue: (row: ScreenRow) => boolean,
): string[] {
  return withTransaction(ctx.db, () => {
    // The list is complete before the first row changes, and holds unrevoked rows only, so isDue
    // need not ask about that. When nothing is due, the result is empty and nothing is written.
    const due = unrevokedScreens(ctx.db, till.tenantId).filter(isDue);
    for (const row of due) revokeRow(ctx, till, row, reason);
    return due.map((row) => row.screen_id);
  });
}

/** Every revocation passes here, inside its transaction. It is final: the device pairs anew, under another id. */
function revokeRow(
  ctx: EngineContext,
  by: TillAct & { staffId?: string },
  row: ScreenRow,
  reason: RevokeReason,
): void {
  const now = instantAt(by.now);
  ctx.db.run(REVOKE, now, by.staffId ?? null, reason, row.screen_id);
  // Read ahead of the purge below, so that the audit event can name what the till had open.
  // Devices without a till id have no such orders.
  const openOrders = row.till_device_id ? openOrdersOfTill(ctx.db, by.tenantId, row.till_device_id) : [];
  purgeUnpairedTillInTx(ctx.db, by.tenantId, row.screen_id);
  // With an old device gone, perhaps the last one, tokens may no longer be needed. The row is
  // already marked as revoked at this point. A device with a confirmed channel was not holding
  // this back.
  if (isLegacy(row)) autoRequireSecure(ctx, by, now);
  const event =
    reason === 'refused' || reason === 'pending_expired'
      ? { action: 'kds.screen_refused', detail: { reason, ip: row.pair_ip } }
      : {
          action: 'kds.screen_revoked',
          detail: { reason, ...(openOrders.length > 0 && { openOrders }) },
        };
  ctx.audit({ ...aboutScreen(by, row.screen_id), ...event });
}

export function setKdsScreenStations(
  ctx: EngineContext,
  params: ScreenDecision & { stations: readonly string[] },
): KdsScreen {
  const { db } = ctx;
  const author = screenManager(ctx, params, "change a kitchen screen's stations");
  const { tenantId, screenId } = params;
  return withTransaction(db, () => {
    const row = liveScreen(db, tenantId, screenId);
    if (row.revoked_at !== null || row.kind !== 'kitchen') throw new KdsScreenNotFoundError(screenId);
    const screen = screenFromRow(row);
    const { stations } = validateScreenShape(db, tenantId, { ...screen, stations: params.stations });
    // Compares the validated list, order included. If it is the same, the revision stays, and
    // nothing is audited.
    if (JSON.stringify(stations) === JSON.stringify(screen.stations)) return screen;

    db.run(SET_STATIONS, JSON.stringify(stations), screenId);
    const detail = { label: screen.label, from: screen.stations, to: stations };
    ctx.audit({ ...aboutScreen(author, screenId), action: 'kds.screen_stations_set', detail });
    // No second read is needed: of the fields in a KdsScreen, the update touched only the
    // stations.
    return { ...screen, stations };
  });
}
