import { openTestShop } from '@kavru/tests/support/shop';
import { expect, it } from 'vitest';
import { PermissionDeniedError, TenantIsolationError } from '../errors.ts';
import { localOutletId } from '../lookups.ts';
import { DeviceRevokedError, DeviceScopeMismatchError, UnknownDeviceError } from './errors.ts';
import { deviceAtEpoch, deviceInScope, getDevice } from './identity.ts';

const { engine, db, tenantId, device, owner, cashier, addDevice } = openTestShop();

const revoke = (targetDeviceId: string, sessionId = owner.sessionId) =>
  engine.revokeDevice({ tenantId, sessionId, actingDeviceId: device.deviceId, targetDeviceId });

it('records money only for the register the till is enrolled in', () => {
  expect(deviceInScope(engine.db, device.deviceId, device)).toEqual(device);
  const elsewhere = { ...device, registerId: 'beside' };
  expect(() => deviceInScope(engine.db, device.deviceId, elsewhere)).toThrow(
    new DeviceScopeMismatchError(
      `device ${device.deviceId} is enrolled in outlet ${device.outletId}, register ${device.registerId}: it cannot record for another`,
    ),
  );
});

it('refuses a restored or cloned till, and one that shows no epoch', () => {
  const gate = (epoch?: string) => () => deviceAtEpoch(engine.db, device.deviceId, tenantId, epoch);
  expect(gate(device.deviceEpoch)).not.toThrow();
  for (const epoch of ['another', undefined]) {
    expect(gate(epoch)).toThrow(
      new TenantIsolationError(
        'device epoch mismatch: a restored/cloned device identity must re-enroll before trading',
      ),
    );
  }
});

it('shuts a revoked till out for good', () => {
  const second = addDevice({ outletId: 'second outlet', enrolledAt: '2026-02-01T08:00:00.000Z' });
  expect(localOutletId(engine.db, tenantId)).toBe('second outlet');
  expect(() => revoke(second.deviceId, cashier.sessionId)).toThrow(PermissionDeniedError);
  expect(() => revoke('nobody')).toThrow(UnknownDeviceError);
  revoke(second.deviceId);
  revoke(second.deviceId);

  expect(localOutletId(engine.db, tenantId)).toBe(device.outletId);
  expect(() => getDevice(engine.db, second.deviceId, tenantId)).toThrow(DeviceRevokedError);
  // Before any comparison of epochs, and after that of tenants.
  expect(() => deviceAtEpoch(engine.db, second.deviceId, tenantId, undefined)).toThrow(DeviceRevokedError);
  expect(() => getDevice(engine.db, second.deviceId, 'another tenant')).toThrow(TenantIsolationError);
  const told = engine.listAuditEvents(tenantId).filter((event) => event.action === 'device.revoked');
  expect(told.map((event) => [event.staffId, event.subjectId])).toEqual([
    [owner.staffId, second.deviceId],
    [owner.staffId, second.deviceId],
  ]);
});

it('does not revoke a till without a trace', () => {
  const third = addDevice();
  db.run(
    `CREATE TEMP TRIGGER no_trace BEFORE INSERT ON audit_event BEGIN SELECT RAISE(ABORT, 'disk trouble'); END`,
  );
  expect(() => revoke(third.deviceId)).toThrow('disk trouble');
  db.run('DROP TRIGGER no_trace');
  expect(getDevice(engine.db, third.deviceId, tenantId).revokedAt).toBeNull();
});
