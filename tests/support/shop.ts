import { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { StaffRequest, StaffRole } from '@kavru/checkout-engine/context-types';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import type { Device } from '@kavru/checkout-engine/devices/identity';
import { hashPin, type PinHash } from '@kavru/checkout-engine/staff/pins';
import type { Connection } from '@kavru/checkout-engine/store/db';
import { newId } from '@kavru/domain/ids-and-hashes';
import { openTestDatabase } from './database.ts';

/** Everybody's PIN in a test shop: hashing one takes longer than most tests. */
export const TEST_PIN = '4711';

let pinHash: PinHash | undefined;

/** Somebody with a live session: spread it into the parameter record of a request. */
export interface TestStaff extends StaffRequest {
  staffId: string;
}

/** A shop with one enrolled till, an owner and a cashier who are signed in, and nothing else. */
export interface TestShop {
  engine: CheckoutEngine;
  db: Connection;
  /** The database file, to open it again. */
  path: string;
  tenantId: string;
  device: Device;
  /** What the till finds in its folder. */
  config: DeviceConfig;
  owner: TestStaff;
  cashier: TestStaff;
  /** One more person with a live session. */
  addStaff(role: StaffRole): TestStaff;
  /** One more till of the shop: by default another register of the same outlet. */
  addDevice(different?: Partial<Device>): Device;
}

/** Closed and deleted at the end of the test file. With `beside` it is one more till of that shop, with data of its own. */
export function openTestShop(beside?: TestShop): TestShop {
  const { db, path } = openTestDatabase();
  const engine = new CheckoutEngine(db);
  const { tenantId = newId(), legalEntityId = newId(), outletId = newId() } = beside?.device ?? {};

  const addDevice = (different: Partial<Device> = {}): Device => {
    const device: Device = {
      deviceId: newId(),
      tenantId,
      legalEntityId,
      outletId,
      registerId: newId(),
      deviceEpoch: newId(),
      enrolledAt: '2026-01-05T08:00:00.000Z',
      revokedAt: null,
      ...different,
    };
    engine.enrollDevice(device);
    return device;
  };
  const device = addDevice();

  const addStaff = (role: StaffRole): TestStaff => {
    pinHash ??= hashPin(TEST_PIN);
    const staffId = newId();
    engine.registerStaff({ staffId, tenantId, displayName: `Test ${role}`, role, ...pinHash });
    return { staffId, tenantId, deviceId: device.deviceId, sessionId: openSession(db, staffId, device) };
  };

  const owner = addStaff('owner');
  return {
    engine,
    db,
    path,
    tenantId,
    device,
    config: configOf(device, owner, path),
    owner,
    cashier: addStaff('cashier'),
    addStaff,
    addDevice,
  };
}

function configOf(device: Device, owner: TestStaff, path: string): DeviceConfig {
  const { tenantId, legalEntityId, outletId, registerId, deviceId, deviceEpoch } = device;
  return {
    tenantId,
    legalEntityId,
    outletId,
    registerId,
    deviceId,
    deviceEpoch,
    staffId: owner.staffId,
    taxCategoryId: '',
    dbPath: path,
    lastSyncAt: null,
    activeSessionId: null,
    activeSessionExpiresAt: null,
  };
}

const INSERT_SESSION = `INSERT INTO staff_session
  (session_id, tenant_id, staff_id, device_id, created_at, expires_at, revoked_at, mfa_pending)
  VALUES (?, ?, ?, ?, '2026-01-05T08:00:00.000Z', '2999-01-01T00:00:00.000Z', NULL, 0)`;

/** A full session without the sign-in, which would check the PIN and demand a second factor from the owner. */
function openSession(db: Connection, staffId: string, device: Device): string {
  const sessionId = newId();
  db.run(INSERT_SESSION, sessionId, device.tenantId, staffId, device.deviceId);
  return sessionId;
}

/** What a manager types at a cashier's till. A code works once, so every request takes a new one. */
export interface ManagerAtTill {
  staffId: string;
  pin: string;
  totpCode: string;
}

/** Gives the account a second factor, as every manager has one, and a function that signs for them. */
export function enrolledManager(engine: CheckoutEngine, manager: TestStaff): () => ManagerAtTill {
  const { backupCodes } = engine.enrollMfa(manager);
  return () => {
    const totpCode = backupCodes.pop();
    if (totpCode === undefined) throw new Error('all backup codes of the test manager are used');
    return { staffId: manager.staffId, pin: TEST_PIN, totpCode };
  };
}
