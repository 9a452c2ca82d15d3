import { table } from './table.ts';

export const tables = [
  // Whether and how kitchen screens are served; no row means the defaults, switched off.
  table('kds_setting', {
    47: [
      'tenant_id TEXT PRIMARY KEY',
      'enabled INTEGER NOT NULL DEFAULT 0',
      'port INTEGER NOT NULL DEFAULT 4318',
      'ack_timeout_s INTEGER NOT NULL DEFAULT 120',
      'ready_display_min INTEGER NOT NULL DEFAULT 10',
      'last_pair_addresses_json TEXT',
      'updated_at TEXT NOT NULL',
      'updated_by_staff_id TEXT NOT NULL',
    ],
    58: ['require_secure INTEGER NOT NULL DEFAULT 0'],
  }),

  // Whether a station's tickets go to its printer, its screen, both or nowhere; no row means the printer.
  table('kds_station_route', {
    47: [
      'tenant_id TEXT NOT NULL',
      'station TEXT NOT NULL',
      'route TEXT NOT NULL',
      'updated_at TEXT NOT NULL',
      'updated_by_staff_id TEXT NOT NULL',
      'PRIMARY KEY (tenant_id, station)',
    ],
  }),

  // A one-time code for pairing a device. Only its hash is kept.
  table(
    'kds_pairing_code',
    {
      47: [
        'code_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'code_hash TEXT NOT NULL',
        'kind TEXT NOT NULL',
        'stations_json TEXT NOT NULL',
        'label TEXT NOT NULL',
        'issued_by_staff_id TEXT NOT NULL',
        'issued_at TEXT NOT NULL',
        'expires_at TEXT NOT NULL',
        'failed_attempts INTEGER NOT NULL DEFAULT 0',
        "failed_ips_json TEXT NOT NULL DEFAULT '[]'",
        'used_at TEXT',
        'used_by_screen_id TEXT',
        'invalidated_at TEXT',
        'invalidated_reason TEXT',
      ],
      58: ['code_key TEXT'],
    },
    {
      indexes: {
        47: ['idx_kds_pairing_live ON kds_pairing_code (tenant_id, used_at, invalidated_at, expires_at)'],
      },
    },
  ),

  // A paired device: a kitchen screen, a ready board, a customer tablet or a secondary till.
  table(
    'kds_screen',
    {
      47: [
        'screen_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'kind TEXT NOT NULL',
        'stations_json TEXT NOT NULL',
        'label TEXT NOT NULL',
        'credential_hash TEXT NOT NULL',
        'pairing_code_id TEXT NOT NULL',
        "status TEXT NOT NULL DEFAULT 'pending'",
        'verify_number INTEGER',
        'pair_ip TEXT',
        'pending_expires_at TEXT',
        'confirmed_at TEXT',
        'confirmed_by_staff_id TEXT',
        'paired_at TEXT NOT NULL',
        'paired_by_staff_id TEXT NOT NULL',
        'last_seen_at TEXT',
        'last_ip TEXT',
        'conflict_at TEXT',
        'revoked_at TEXT',
        'revoked_by_staff_id TEXT',
        'revoke_reason TEXT',
        'idle_days INTEGER NOT NULL DEFAULT 0',
        'idle_date TEXT',
      ],
      53: [
        'till_device_id TEXT',
        'till_register_id TEXT',
        'till_outlet_id TEXT',
        'till_prefix TEXT',
        'till_name TEXT',
        'till_mac_key TEXT',
      ],
      57: ['stations_rev INTEGER'],
      58: [
        'transport TEXT',
        'channel_key TEXT',
        'peer_cert_fp TEXT',
        'secured_at TEXT',
        'secure_confirmed_at TEXT',
      ],
    },
    {
      indexes: { 47: ['idx_kds_screen_tenant ON kds_screen (tenant_id, revoked_at)'] },
    },
  ),

  // What kitchen screens did to tickets, kept for 90 days.
  table(
    'kds_event',
    {
      47: [
        'event_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'screen_id TEXT NOT NULL',
        'action TEXT NOT NULL',
        'ticket_id TEXT',
        'order_id TEXT NOT NULL',
        'station TEXT NOT NULL',
        'ip TEXT',
        'at TEXT NOT NULL',
      ],
    },
    {
      indexes: { 47: ['idx_kds_event_at ON kds_event (tenant_id, at)'] },
    },
  ),

  // The till's own key and certificate on the shop network, made once.
  table('lan_identity', {
    58: [
      'tenant_id TEXT PRIMARY KEY',
      'private_key_pem TEXT NOT NULL',
      'cert_der_b64 TEXT NOT NULL',
      'fingerprint TEXT NOT NULL',
      'created_at TEXT NOT NULL',
    ],
  }),

  // Whether customer tablets may pair with this till.
  table('customer_display_setting', {
    66: [
      'tenant_id TEXT PRIMARY KEY',
      'lan_enabled INTEGER NOT NULL DEFAULT 0 CHECK (lan_enabled IN (0, 1))',
      'updated_at TEXT NOT NULL',
      'updated_by_staff_id TEXT NOT NULL',
    ],
  }),
];
