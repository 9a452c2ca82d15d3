import { table } from './table.ts';

export const tables = [
  // Whether the tenant works as a café; no row means no.
  table('cafe_setting', {
    44: [
      'tenant_id TEXT PRIMARY KEY',
      'enabled INTEGER NOT NULL DEFAULT 0 CHECK (enabled IN (0, 1))',
      'updated_at TEXT NOT NULL',
      'updated_by_staff_id TEXT',
    ],
  }),

  // A group of options for a product. Removed groups stay inactive, so that old orders can still name them.
  table(
    'modifier_group',
    {
      44: [
        'group_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'name_fr TEXT NOT NULL',
        'name_ar TEXT',
        'min_choices INTEGER NOT NULL DEFAULT 0 CHECK (min_choices >= 0)',
        'max_choices INTEGER NOT NULL DEFAULT 1 CHECK (max_choices >= 1 AND max_choices >= min_choices)',
        'sort_order INTEGER NOT NULL DEFAULT 0',
        'active INTEGER NOT NULL DEFAULT 1',
        'updated_at TEXT NOT NULL',
      ],
    },
    {
      indexes: {
        44: ['UNIQUE idx_modifier_group_name ON modifier_group (tenant_id, name_fr) WHERE active = 1'],
      },
    },
  ),

  // One option of a group. Writers always give `price_delta` at the tenant's money scale: the default suits
  // two decimals only.
  table(
    'modifier_option',
    {
      44: [
        'option_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'group_id TEXT NOT NULL REFERENCES modifier_group(group_id)',
        'name_fr TEXT NOT NULL',
        'name_ar TEXT',
        "price_delta TEXT NOT NULL DEFAULT '0.00'",
        'is_default INTEGER NOT NULL DEFAULT 0',
        'sort_order INTEGER NOT NULL DEFAULT 0',
        'active INTEGER NOT NULL DEFAULT 1',
      ],
      49: ['sold_out_business_date TEXT', 'sold_out_by_staff_id TEXT'],
      52: ['max_quantity INTEGER', 'station TEXT'],
      53: ['sold_out_changed_at TEXT', 'sold_out_changed_by TEXT'],
    },
    {
      indexes: { 49: ['idx_modifier_option_group ON modifier_option (group_id, sort_order)'] },
    },
  ),

  // The option groups a product offers, in order; replaced whole.
  table('product_modifier_group', {
    44: [
      'tenant_id TEXT NOT NULL',
      'product_id TEXT NOT NULL',
      'group_id TEXT NOT NULL',
      'sort_order INTEGER NOT NULL DEFAULT 0',
      'PRIMARY KEY (product_id, group_id)',
    ],
  }),

  // A set menu: one price for one product from each slot.
  table('combo', {
    44: [
      'combo_id TEXT PRIMARY KEY',
      'tenant_id TEXT NOT NULL',
      'name_fr TEXT NOT NULL',
      'name_ar TEXT',
      'price TEXT NOT NULL',
      'sort_order INTEGER NOT NULL DEFAULT 0',
      'active INTEGER NOT NULL DEFAULT 1',
      'updated_at TEXT NOT NULL',
    ],
  }),

  // One choice to make in a set menu.
  table('combo_slot', {
    44: [
      'slot_id TEXT PRIMARY KEY',
      'tenant_id TEXT NOT NULL',
      'combo_id TEXT NOT NULL REFERENCES combo(combo_id)',
      'name_fr TEXT NOT NULL',
      'name_ar TEXT',
      'sort_order INTEGER NOT NULL DEFAULT 0',
    ],
  }),

  // A product that a slot offers. As with options, `upcharge` is always written.
  table('combo_slot_choice', {
    44: [
      'tenant_id TEXT NOT NULL',
      'slot_id TEXT NOT NULL',
      'product_id TEXT NOT NULL',
      "upcharge TEXT NOT NULL DEFAULT '0.00'",
      'sort_order INTEGER NOT NULL DEFAULT 0',
      'PRIMARY KEY (slot_id, product_id)',
    ],
  }),

  // A product's café settings. It is sold out only while the business date equals the stored one, so nothing
  // has to be reset.
  table('cafe_product', {
    44: [
      'product_id TEXT PRIMARY KEY',
      'tenant_id TEXT NOT NULL',
      'allergens_fr TEXT',
      'allergens_ar TEXT',
      'station TEXT',
      'sold_out_business_date TEXT',
      'sold_out_by_staff_id TEXT',
      'updated_at TEXT NOT NULL',
    ],
    53: ['sold_out_changed_at TEXT', 'sold_out_changed_by TEXT'],
  }),

  // The kitchen station that prepares the products of a category.
  table('cafe_category_station', {
    44: ['tenant_id TEXT NOT NULL', 'category_id TEXT PRIMARY KEY', 'station TEXT NOT NULL'],
  }),

  // Kitchen stations with their names and where they print when their own way fails. "cuisine" and "bar"
  // exist without a row.
  table('cafe_station', {
    57: [
      'tenant_id TEXT NOT NULL',
      'station_id TEXT NOT NULL',
      'label_fr TEXT',
      'label_ar TEXT',
      "fallback TEXT NOT NULL DEFAULT 'auto'",
      'archived_at TEXT',
      'archived_by_staff_id TEXT',
      'created_at TEXT NOT NULL',
      'created_by_staff_id TEXT',
      'updated_at TEXT NOT NULL',
      'updated_by_staff_id TEXT',
      'PRIMARY KEY (tenant_id, station_id)',
    ],
  }),

  // The key pair that signs exported menu files, made once.
  table('cafe_menu_key', {
    53: [
      'tenant_id TEXT PRIMARY KEY',
      'public_key TEXT NOT NULL',
      'private_key TEXT NOT NULL',
      'created_at TEXT NOT NULL',
    ],
  }),

  // Whether the menu is managed in the cloud, the version in use and a newer one that waits until the till
  // is idle.
  table('cafe_cloud_menu', {
    59: [
      'tenant_id TEXT PRIMARY KEY',
      "source TEXT NOT NULL DEFAULT 'till'",
      'applied_version INTEGER NOT NULL DEFAULT 0',
      'applied_hash TEXT',
      'applied_payload TEXT',
      'applied_at TEXT',
      'applied_summary TEXT',
      'staged_version INTEGER',
      'staged_payload TEXT',
      'staged_at TEXT',
      'staged_reapply INTEGER NOT NULL DEFAULT 0',
      'last_check_at TEXT',
      'last_error TEXT',
      'refused_version INTEGER',
      'refused_reason TEXT',
    ],
  }),
];
