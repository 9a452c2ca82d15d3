import { table } from './table.ts';

const READ_CATALOGUE_AGAIN = 'UPDATE catalogue_sync_state SET applied_version = 0';

export const tables = [
  // The VAT categories of the shop. The rate may depend on how an order is taken.
  table('tax_category', {
    17: [
      'tax_category_id TEXT PRIMARY KEY',
      'tenant_id TEXT NOT NULL',
      'name TEXT NOT NULL',
      'rate_percent TEXT NOT NULL',
      'inclusive INTEGER NOT NULL',
      'effective_from TEXT NOT NULL',
    ],
    55: ['rate_by_mode_json TEXT'],
  }),
  // Changing a category's French name is a change of its products too. SQLite ignores case for A to Z only,
  // so "Épicerie" and "épicerie" are refused by the program and not by the index.
  table(
    'category',
    {
      24: [
        'category_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'name_fr TEXT NOT NULL',
        'name_ar TEXT',
        'sort_order INTEGER NOT NULL DEFAULT 0',
        'active INTEGER NOT NULL DEFAULT 1',
      ],
      65: ['parent_id TEXT'],
    },
    { indexes: { 24: ['UNIQUE idx_category_name ON category (tenant_id, name_fr COLLATE NOCASE)'] } },
  ),
  // `catalogue_rev` above `catalogue_synced_rev` is a local change that no answer of the cloud may overwrite.
  // Products are archived, never deleted.
  table(
    'product',
    {
      17: [
        'product_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'sku TEXT NOT NULL',
        'barcode TEXT',
        'name_fr TEXT NOT NULL',
        'name_ar TEXT',
        "unit TEXT NOT NULL CHECK (unit IN ('piece', 'kg', 'litre'))",
        'unit_price TEXT NOT NULL',
        'tax_category_id TEXT NOT NULL',
        'active INTEGER NOT NULL DEFAULT 1',
        'carton_size INTEGER',
        'reorder_threshold TEXT',
        'cost_basis TEXT',
        'UNIQUE (tenant_id, sku)',
      ],
      21: [
        'cloud_version INTEGER',
        'catalogue_rev INTEGER NOT NULL DEFAULT 1',
        'catalogue_synced_rev INTEGER NOT NULL DEFAULT 0',
      ],
      24: ['category_id TEXT', 'scale_code TEXT', 'quick_key_order INTEGER'],
      30: [
        'track_lots INTEGER NOT NULL DEFAULT 0',
        'family_id TEXT',
        'variant_attrs TEXT',
        'stock_min TEXT',
        'stock_max TEXT',
        'preferred_supplier_id TEXT',
        'content_qty TEXT',
        'content_unit TEXT',
      ],
      62: ['image_hash TEXT'],
      65: ['brand TEXT', 'unit_label TEXT'],
      71: [
        "serial_tracking TEXT CHECK (serial_tracking IN ('serial', 'imei'))",
        'warranty_months INTEGER CHECK (warranty_months BETWEEN 1 AND 120)',
      ],
      72: ['serial_settings_local INTEGER NOT NULL DEFAULT 0'],
    },
    {
      indexes: {
        24: ['idx_product_scale_code ON product (tenant_id, scale_code) WHERE scale_code IS NOT NULL'],
        30: ['idx_product_family_id ON product (family_id) WHERE family_id IS NOT NULL'],
        32: ['idx_product_category ON product (category_id)'],
        65: ['idx_product_brand ON product (tenant_id, brand) WHERE brand IS NOT NULL'],
      },
    },
  ),
  // Barcodes beside the main one. Each names a single product of the shop.
  table(
    'product_barcode',
    {
      24: [
        'tenant_id TEXT NOT NULL',
        'barcode TEXT NOT NULL',
        'product_id TEXT NOT NULL REFERENCES product(product_id)',
        'PRIMARY KEY (tenant_id, barcode)',
      ],
    },
    { indexes: { 24: ['idx_product_barcode_product ON product_barcode (product_id)'] } },
  ),
  // Where the labels of a scale carry the item and its price or weight. Positions count from 0.
  table('barcode_profile', {
    24: [
      'profile_id TEXT PRIMARY KEY',
      'tenant_id TEXT NOT NULL',
      'name TEXT NOT NULL',
      'prefix TEXT NOT NULL',
      'item_start INTEGER NOT NULL',
      'item_length INTEGER NOT NULL',
      "value_kind TEXT NOT NULL CHECK (value_kind IN ('price', 'weight'))",
      'value_start INTEGER NOT NULL',
      'value_length INTEGER NOT NULL',
      'value_decimals INTEGER NOT NULL',
      'price_check_digit INTEGER NOT NULL DEFAULT 0',
      'active INTEGER NOT NULL DEFAULT 1',
      'created_at TEXT NOT NULL',
    ],
  }),
  // Variants of one article, for example its sizes and colours.
  table('product_family', {
    30: [
      'family_id TEXT PRIMARY KEY',
      'tenant_id TEXT NOT NULL',
      'name_fr TEXT NOT NULL',
      'name_ar TEXT',
      'attribute_names TEXT NOT NULL',
      'created_at TEXT NOT NULL',
    ],
  }),
  // One row per distinct picture, shared by all products that name its digest.
  table('product_image', {
    62: [
      'tenant_id TEXT NOT NULL',
      'image_hash TEXT NOT NULL',
      'content_type TEXT NOT NULL',
      'bytes BLOB NOT NULL',
      'created_at TEXT NOT NULL',
      'PRIMARY KEY (tenant_id, image_hash)',
    ],
  }),
  // How far the cloud's catalogue has been applied: a single row. Some versions read it all again.
  table(
    'catalogue_sync_state',
    {
      21: [
        'id INTEGER PRIMARY KEY CHECK (id = 1)',
        'applied_version INTEGER NOT NULL DEFAULT 0',
        'last_pulled_at TEXT',
      ],
    },
    {
      dataSteps: {
        21: 'INSERT OR IGNORE INTO catalogue_sync_state (id, applied_version) VALUES (1, 0)',
        70: READ_CATALOGUE_AGAIN,
        71: READ_CATALOGUE_AGAIN,
      },
    },
  ),
  // The price and the assortment of this outlet where they differ from the shop's. The cloud decides.
  table('outlet_product_override', {
    34: [
      'product_id TEXT PRIMARY KEY',
      'tenant_id TEXT NOT NULL',
      'outlet_id TEXT NOT NULL',
      'unit_price TEXT',
      'listed INTEGER NOT NULL DEFAULT 1 CHECK (listed IN (0, 1))',
      'version INTEGER NOT NULL',
      'updated_by TEXT NOT NULL',
      'updated_at TEXT NOT NULL',
      'applied_at TEXT NOT NULL',
    ],
  }),
  // Prices that take effect at a local date and time, with or without the cloud.
  table(
    'scheduled_price',
    {
      38: [
        'schedule_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'product_id TEXT NOT NULL',
        'outlet_id TEXT',
        'unit_price TEXT',
        'effective_local TEXT NOT NULL',
        "status TEXT NOT NULL CHECK (status IN ('scheduled', 'cancelled', 'applied'))",
        'version INTEGER NOT NULL',
        'created_by TEXT NOT NULL',
        'created_at TEXT NOT NULL',
        'received_at TEXT NOT NULL',
      ],
    },
    { indexes: { 38: ['idx_scheduled_price_pending ON scheduled_price (tenant_id, status, product_id)'] } },
  ),
  // Where a product lies in this outlet. This stays on the till.
  table('product_bin', {
    75: [
      'tenant_id TEXT NOT NULL',
      'outlet_id TEXT NOT NULL',
      'product_id TEXT NOT NULL',
      'bin TEXT NOT NULL',
      'updated_at TEXT NOT NULL',
      'updated_by_staff_id TEXT',
      'PRIMARY KEY (tenant_id, outlet_id, product_id)',
    ],
  }),
];
