import type { EngineContext } from '../context-types.ts';
import { TenantIsolationError } from '../errors.ts';
import { permittedAuthor } from '../input-rules.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { DeviceRevokedError, DeviceScopeMismatchError, UnknownDeviceError } from './errors.ts';

/** A till: one register of one outlet. All but the revocation stays as it was enrolled. */
export interface Device {
  deviceId: string;
  tenantId: string;
  legalEntityId: string;
  outletId: string;
  registerId: string;
  /** Tells this till from a restored or cloned copy of it. */
  deviceEpoch: string;
  enrolledAt: string;
  revokedAt: string | null;
}

/** Where a money document says it was made. */
export interface DeviceScope {
  tenantId: string;
  legalEntityId: string;
  outletId: string;
  registerId: string;
}

/** What staff ask at a register: it says for which one, and is refused for any other than the device's own. */
export interface RegisterRequest {
  scope: DeviceScope;
  deviceId: string;
  sessionId: string;
}

/** What staff ask at a register for money documents, which a restored or cloned till must not write. */
export interface PostingRequest extends RegisterRequest {
  deviceEpoch: string;
}

const INSERT_DEVICE = `INSERT INTO device_identity
  (device_id, tenant_id, entity_id, outlet_id, register_id, device_epoch, enrolled_at, revoked_at)
  VALUES
  (@deviceId, @tenantId, @legalEntityId, @outletId, @registerId, @deviceEpoch, @enrolledAt, NULL)`;

const START_SEQUENCE = `INSERT INTO device_sequence (device_id, next_sequence) VALUES (?, 1)
  ON CONFLICT (device_id) DO NOTHING`;

/** Opens no transaction: whoever sets the till up decides what belongs together. */
export function enrollDevice(db: Db, device: Device): void {
  const { revokedAt: _never, ...identity } = device;
  db.run(INSERT_DEVICE, identity);
  db.run(START_SEQUENCE, device.deviceId);
}

const SELECT_DEVICE = `SELECT device_id AS deviceId, tenant_id AS tenantId, entity_id AS legalEntityId,
    outlet_id AS outletId, register_id AS registerId, device_epoch AS deviceEpoch,
    enrolled_at AS enrolledAt, revoked_at AS revokedAt
  FROM device_identity WHERE device_id = ?`;

/** The tenant's device, revoked or not. */
function enrolledDevice(db: Db, deviceId: string, tenantId: string): Device {
  const device = db.get<Device>(SELECT_DEVICE, deviceId);
  if (!device) throw new UnknownDeviceError(`device ${deviceId} is not enrolled`);
  if (device.tenantId !== tenantId) {
    throw new TenantIsolationError(`device ${deviceId} belongs to a different tenant than requested`);
  }
  return device;
}

export function getDevice(db: Db, deviceId: string, tenantId: string): Device {
  const device = enrolledDevice(db, deviceId, tenantId);
  if (device.revokedAt !== null) throw new DeviceRevokedError(`device ${deviceId} was revoked`);
  return device;
}

/** A sale, return, shift or cash movement is recorded only for the device's own outlet and register. */
export function deviceInScope(
  db: Db,
  deviceId: string,
  scope: Pick<DeviceScope, 'tenantId' | 'outletId' | 'registerId'>,
): Device {
  const device = getDevice(db, deviceId, scope.tenantId);
  if (scope.outletId !== device.outletId || scope.registerId !== device.registerId) {
    throw new DeviceScopeMismatchError(
      `device ${deviceId} is enrolled in outlet ${device.outletId}, register ${device.registerId}: ` +
        'it cannot record for another',
    );
  }
  return device;
}

/** A request that names no epoch counts as one from another device: there is no way around the comparison. */
export function assertDeviceEpoch(device: Device, deviceEpoch: string | null | undefined): void {
  if (deviceEpoch !== device.deviceEpoch) {
    throw new TenantIsolationError(
      'device epoch mismatch: a restored/cloned device identity must re-enroll before trading',
    );
  }
}

/** The gate of everything that records café work. */
export function deviceAtEpoch(
  db: Db,
  deviceId: string,
  tenantId: string,
  deviceEpoch: string | null | undefined,
): Device {
  const device = getDevice(db, deviceId, tenantId);
  assertDeviceEpoch(device, deviceEpoch);
  return device;
}

export interface RevokeDevice {
  tenantId: string;
  sessionId: string;
  /** The device the session was opened on; it may be the one that is revoked. */
  actingDeviceId: string;
  targetDeviceId: string;
}

const SET_REVOKED = 'UPDATE device_identity SET revoked_at = ? WHERE device_id = ?';

/** Final: nothing takes a revocation back. Revoking again records the later instant. */
export function revokeDevice(ctx: EngineContext, params: RevokeDevice): void {
  const { tenantId, sessionId, actingDeviceId: deviceId, targetDeviceId } = params;
  const author = permittedAuthor(ctx, { tenantId, deviceId, sessionId }, 'device.revoke', 'revoke a device');
  enrolledDevice(ctx.db, targetDeviceId, tenantId);

  withTransaction(ctx.db, () => {
    ctx.db.run(SET_REVOKED, new Date().toISOString(), targetDeviceId);
    ctx.audit({
      ...author,
      action: 'device.revoked',
      subjectType: 'device',
      subjectId: targetDeviceId,
    });
  });
}
