import { table } from './table.ts';

export const tables = [
  // Whether and how tables are served. `floor_version` grows with every change of the floor plan.
  table('restaurant_setting', {
    61: [
      'tenant_id TEXT PRIMARY KEY',
      'enabled INTEGER NOT NULL DEFAULT 0',
      "covers_prompt TEXT NOT NULL DEFAULT 'required'",
      'own_tables_only INTEGER NOT NULL DEFAULT 0',
      'logout_after_send INTEGER NOT NULL DEFAULT 0',
      'long_stay_minutes INTEGER NOT NULL DEFAULT 90',
      'floor_version INTEGER NOT NULL DEFAULT 0',
      'updated_at TEXT NOT NULL',
      'updated_by_staff_id TEXT',
    ],
  }),

  // A zone of the floor plan.
  table('dining_area', {
    61: [
      'area_id TEXT PRIMARY KEY',
      'tenant_id TEXT NOT NULL',
      'name_fr TEXT NOT NULL',
      'name_ar TEXT',
      'sort_order INTEGER NOT NULL DEFAULT 0',
      'archived_at TEXT',
      'updated_at TEXT NOT NULL',
    ],
  }),

  // A table on the grid of its area. The label of an archived table may be used again.
  table(
    'dining_table',
    {
      61: [
        'table_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'area_id TEXT NOT NULL',
        'label TEXT NOT NULL',
        'seats INTEGER NOT NULL DEFAULT 4',
        "shape TEXT NOT NULL DEFAULT 'square'",
        'x INTEGER NOT NULL DEFAULT 0',
        'y INTEGER NOT NULL DEFAULT 0',
        'w INTEGER NOT NULL DEFAULT 1',
        'h INTEGER NOT NULL DEFAULT 1',
        'archived_at TEXT',
        'updated_at TEXT NOT NULL',
      ],
    },
    {
      indexes: {
        61: ['UNIQUE idx_dining_table_label ON dining_table (tenant_id, label) WHERE archived_at IS NULL'],
      },
    },
  ),

  // The course in which the products of a category are served; no row means at once.
  table('restaurant_category_course', {
    61: [
      'tenant_id TEXT NOT NULL',
      'category_id TEXT NOT NULL',
      'course INTEGER NOT NULL',
      'PRIMARY KEY (tenant_id, category_id)',
    ],
  }),

  // Courses released to the kitchen, once per check.
  table('restaurant_course_fire', {
    61: [
      'tenant_id TEXT NOT NULL',
      'order_id TEXT NOT NULL',
      'course INTEGER NOT NULL',
      'fired_at TEXT NOT NULL',
      'fired_by_staff_id TEXT',
      'device_id TEXT NOT NULL',
      'change_seq INTEGER NOT NULL DEFAULT 0',
      'PRIMARY KEY (order_id, course)',
    ],
    // When this till heard of it, by its own clock. Of one that was called at another till: the check's revision then, and
    // the stations that get their slip there.
    85: ['at_revision INTEGER', 'heard_at TEXT', 'slips_json TEXT'],
    // How often waiters have called for it again, and when this till heard of the last time.
    86: ['reminders INTEGER NOT NULL DEFAULT 0', 'reminded_at TEXT'],
  }),
];
