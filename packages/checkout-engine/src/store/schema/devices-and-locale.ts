import { table } from './table.ts';

export const tables = [
  // The devices enrolled on this database, each with the shop, outlet and register it serves.
  table('device_identity', {
    17: [
      'device_id TEXT PRIMARY KEY',
      'tenant_id TEXT NOT NULL',
      'entity_id TEXT NOT NULL',
      'outlet_id TEXT NOT NULL',
      'register_id TEXT NOT NULL',
      'device_epoch TEXT NOT NULL',
      'enrolled_at TEXT NOT NULL',
      'revoked_at TEXT',
    ],
  }),
  // The next position of a device's events for the cloud, advanced in the transaction that writes the event.
  table('device_sequence', {
    17: ['device_id TEXT PRIMARY KEY', 'next_sequence INTEGER NOT NULL DEFAULT 1'],
  }),
  // The key pair with which the device signs its owner-level requests to the cloud. The private key is kept
  // nowhere else.
  table('cloud_device_key', {
    60: [
      'device_id TEXT PRIMARY KEY',
      'private_key TEXT NOT NULL',
      'public_key TEXT NOT NULL',
      'created_at TEXT NOT NULL',
      'registered_at TEXT',
    ],
  }),
  // The shop's time zone, currency and country. Without a row the defaults hold.
  table('locale_setting', {
    27: [
      'tenant_id TEXT PRIMARY KEY',
      'time_zone TEXT NOT NULL',
      'currency TEXT NOT NULL',
      'updated_at TEXT NOT NULL',
    ],
    76: ["country TEXT NOT NULL DEFAULT 'MA' CHECK (length(country) = 2)"],
  }),
  // When the locale was last sent to the cloud. That there is a row tells that the cloud knows it.
  table('locale_sync_state', {
    32: ['tenant_id TEXT PRIMARY KEY', 'enqueued_at TEXT NOT NULL'],
  }),
  // The outlet's own time zone, and a change that waits until no shift is open, so that no shift is split
  // between two zones.
  table('outlet_time_zone', {
    41: [
      'tenant_id TEXT PRIMARY KEY',
      'outlet_id TEXT NOT NULL',
      'time_zone TEXT',
      'version INTEGER NOT NULL DEFAULT 0',
      'pending INTEGER NOT NULL DEFAULT 0 CHECK (pending IN (0, 1))',
      'pending_time_zone TEXT',
      'pending_version INTEGER',
      'pending_tenant_time_zone TEXT',
      'pending_tenant_changed_at TEXT',
      'received_at TEXT',
      'applied_at TEXT',
    ],
  }),
  // Whether the outlet is a store or a warehouse, as the cloud last said. It decides which screens the till
  // offers.
  table('outlet_kind', {
    75: [
      'tenant_id TEXT PRIMARY KEY',
      'outlet_id TEXT NOT NULL',
      "kind TEXT NOT NULL CHECK (kind IN ('store', 'warehouse')) DEFAULT 'store'",
      'updated_at TEXT',
    ],
  }),
];
