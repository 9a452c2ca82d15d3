/*
 * Declares the tables that link made products to the ingredients they use up. Recipes, option
 * effects and preparation formulas say what should be consumed; the sale, return, waste, count and
 * production tables record what was. A sale line keeps the recipe version, the chosen options and
 * its own ingredient quantities, so its record does not depend on the recipe staying unchanged.
 * Returns lead back to that record through `original_line_id`, and a production likewise keeps the
 * version of its preparation. No foreign keys are declared here, so the code that writes these
 * rows must keep the ids consistent and remove dependent rows itself.
 */
import { table } from './table.ts';

/**
 * The primary keys decide whether an ingredient may repeat. `sale_line_ingredient` allows one row
 * per line and ingredient, so 10 from the recipe and 5 from an option must be stored as a single
 * 15; a second row would be refused. Return lines and count lines follow the same rule. Waste,
 * preparation and production lines are keyed by `seq` instead, so an ingredient can appear twice,
 * and `source_seq` ties a waste line to the entry it came from. Waste and production lines require
 * a `movement_id`, while a count line may have none. `unit_cost` is nullable throughout, so cost
 * totals must cope with a missing one.
 */
export const tables = [
  // A product that is also an ingredient.
  table(
    'cafe_ingredient',
    {
      49: [
        'product_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'sellable INTEGER NOT NULL DEFAULT 0',
        'archived_at TEXT',
        'created_at TEXT NOT NULL',
        'updated_at TEXT NOT NULL',
        'updated_by_staff_id TEXT NOT NULL',
      ],
    },
    {
      indexes: { 49: ['idx_cafe_ingredient_tenant ON cafe_ingredient (tenant_id, archived_at)'] },
    },
  ),

  // A format in which an ingredient is bought, and how many units it holds.
  table(
    'ingredient_pack',
    {
      49: [
        'pack_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'product_id TEXT NOT NULL',
        'label_fr TEXT NOT NULL',
        'label_ar TEXT',
        'factor TEXT NOT NULL',
        'unit TEXT NOT NULL',
        'active INTEGER NOT NULL DEFAULT 1',
        'sort_order INTEGER NOT NULL DEFAULT 0',
        'updated_at TEXT NOT NULL',
      ],
    },
    {
      indexes: { 49: ['idx_ingredient_pack_product ON ingredient_pack (product_id, active, sort_order)'] },
    },
  ),

  // The recipe of a made product; its version guards against saving over someone else's change.
  table(
    'recipe',
    {
      49: [
        'product_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'version INTEGER NOT NULL',
        'active INTEGER NOT NULL DEFAULT 1',
        'last_request_id TEXT',
        'last_request_hash TEXT',
        'updated_at TEXT NOT NULL',
        'updated_by_staff_id TEXT NOT NULL',
      ],
    },
    {
      indexes: { 49: ['idx_recipe_tenant ON recipe (tenant_id, active)'] },
    },
  ),

  // What one unit of a made product consumes.
  table(
    'recipe_line',
    {
      49: [
        'recipe_line_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'product_id TEXT NOT NULL',
        'ingredient_id TEXT NOT NULL',
        'quantity TEXT NOT NULL',
        'unit TEXT NOT NULL',
        'sort_order INTEGER NOT NULL DEFAULT 0',
      ],
    },
    {
      indexes: {
        49: [
          'idx_recipe_line_product ON recipe_line (product_id, sort_order)',
          'idx_recipe_line_ingredient ON recipe_line (ingredient_id)',
        ],
      },
    },
  ),

  // What choosing an option changes in a recipe. Without a product it is the option's default effect.
  table(
    'recipe_option_effect',
    {
      49: [
        'effect_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'product_id TEXT',
        'option_id TEXT NOT NULL',
        'kind TEXT NOT NULL',
        'target_ingredient_id TEXT',
        'target_unit TEXT',
        'ingredient_id TEXT',
        'ingredient_unit TEXT',
        'quantity TEXT',
        'factor TEXT',
        'sort_order INTEGER NOT NULL DEFAULT 0',
      ],
    },
    {
      indexes: {
        49: [
          'idx_recipe_effect_option ON recipe_option_effect (option_id, product_id)',
          'idx_recipe_effect_product ON recipe_option_effect (product_id) WHERE product_id IS NOT NULL',
          'idx_recipe_effect_ingredient ON recipe_option_effect (ingredient_id) WHERE ingredient_id IS NOT NULL',
          'idx_recipe_effect_target ON recipe_option_effect (target_ingredient_id) WHERE target_ingredient_id IS NOT NULL',
        ],
      },
    },
  ),

  // The recipe version and options with which a sale line was made.
  table(
    'sale_line_recipe',
    {
      49: [
        'line_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'sale_id TEXT NOT NULL',
        'product_id TEXT NOT NULL',
        'recipe_version INTEGER NOT NULL',
        'option_ids_json TEXT NOT NULL',
        'quantity TEXT NOT NULL',
        'business_date TEXT NOT NULL',
        'revised_at TEXT',
      ],
    },
    {
      indexes: { 49: ['idx_sale_line_recipe_date ON sale_line_recipe (tenant_id, business_date)'] },
    },
  ),

  // What a sale line consumed, at the cost known then.
  table('sale_line_ingredient', {
    49: [
      'line_id TEXT NOT NULL',
      'ingredient_id TEXT NOT NULL',
      'per_unit TEXT NOT NULL',
      'quantity TEXT NOT NULL',
      'unit_cost TEXT',
      'cost_source TEXT',
      'seq INTEGER NOT NULL',
      'PRIMARY KEY (line_id, ingredient_id)',
    ],
  }),

  // What a return gave back to stock of the ingredients of its sale line.
  table(
    'return_line_ingredient',
    {
      49: [
        'return_line_id TEXT NOT NULL',
        'original_line_id TEXT NOT NULL',
        'ingredient_id TEXT NOT NULL',
        'quantity TEXT NOT NULL',
        'PRIMARY KEY (return_line_id, ingredient_id)',
      ],
    },
    {
      indexes: {
        49: ['idx_return_line_ingredient_orig ON return_line_ingredient (original_line_id, ingredient_id)'],
      },
    },
  ),

  // Ingredients lost: declared by staff, left over from a return, or prepared for an order that was
  // cancelled.
  table(
    'ingredient_waste',
    {
      49: [
        'waste_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'outlet_id TEXT NOT NULL',
        'kind TEXT NOT NULL',
        'code TEXT NOT NULL',
        'note TEXT',
        'order_id TEXT',
        'return_id TEXT',
        'request_hash TEXT',
        'staff_id TEXT',
        'business_date TEXT NOT NULL',
        'occurred_at TEXT NOT NULL',
      ],
    },
    {
      indexes: {
        49: [
          'idx_ingredient_waste_date ON ingredient_waste (tenant_id, business_date)',
          'idx_ingredient_waste_order ON ingredient_waste (order_id) WHERE order_id IS NOT NULL',
        ],
      },
    },
  ),

  // What was wasted as it was entered: an ingredient, or a made product.
  table(
    'ingredient_waste_source',
    {
      49: [
        'waste_id TEXT NOT NULL',
        'source_seq INTEGER NOT NULL',
        'product_id TEXT NOT NULL',
        'quantity TEXT NOT NULL',
        'cafe_line_id TEXT',
        'original_line_id TEXT',
        'PRIMARY KEY (waste_id, source_seq)',
      ],
    },
    {
      indexes: {
        49: [
          'idx_ingredient_waste_source_cafe_line ON ingredient_waste_source (cafe_line_id) WHERE cafe_line_id IS NOT NULL',
        ],
      },
    },
  ),

  // The ingredients that a waste took out of stock.
  table('ingredient_waste_line', {
    49: [
      'waste_id TEXT NOT NULL',
      'seq INTEGER NOT NULL',
      'source_seq INTEGER NOT NULL',
      'ingredient_id TEXT NOT NULL',
      'quantity TEXT NOT NULL',
      'unit_cost TEXT',
      'movement_id TEXT NOT NULL',
      'PRIMARY KEY (waste_id, seq)',
    ],
  }),

  // A count of ingredients.
  table(
    'ingredient_count',
    {
      49: [
        'count_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'outlet_id TEXT NOT NULL',
        'request_hash TEXT NOT NULL',
        'note TEXT',
        'staff_id TEXT NOT NULL',
        'business_date TEXT NOT NULL',
        'occurred_at TEXT NOT NULL',
      ],
    },
    {
      indexes: { 49: ['idx_ingredient_count_time ON ingredient_count (tenant_id, outlet_id, occurred_at)'] },
    },
  ),

  // One counted ingredient, with what was expected at that moment.
  table(
    'ingredient_count_line',
    {
      49: [
        'count_id TEXT NOT NULL',
        'product_id TEXT NOT NULL',
        'expected TEXT NOT NULL',
        'counted TEXT NOT NULL',
        'delta TEXT NOT NULL',
        'unit_cost TEXT',
        'movement_id TEXT',
        'initial INTEGER NOT NULL DEFAULT 0',
        'PRIMARY KEY (count_id, product_id)',
      ],
    },
    {
      indexes: { 49: ['idx_ingredient_count_line_product ON ingredient_count_line (product_id)'] },
    },
  ),

  // The formula of an ingredient made in house: what one batch yields.
  table(
    'cafe_preparation',
    {
      56: [
        'product_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'version INTEGER NOT NULL',
        'active INTEGER NOT NULL DEFAULT 1',
        'unit TEXT NOT NULL',
        'yield_quantity TEXT NOT NULL',
        'shelf_life_days INTEGER',
        'last_request_id TEXT',
        'last_request_hash TEXT',
        'updated_at TEXT NOT NULL',
        'updated_by_staff_id TEXT NOT NULL',
      ],
    },
    {
      indexes: { 56: ['idx_cafe_preparation_tenant ON cafe_preparation (tenant_id, active)'] },
    },
  ),

  // What one batch consumes.
  table(
    'cafe_preparation_line',
    {
      56: [
        'product_id TEXT NOT NULL',
        'seq INTEGER NOT NULL',
        'ingredient_id TEXT NOT NULL',
        'quantity TEXT NOT NULL',
        'unit TEXT NOT NULL',
        'PRIMARY KEY (product_id, seq)',
      ],
    },
    {
      indexes: { 56: ['idx_cafe_preparation_line_ingredient ON cafe_preparation_line (ingredient_id)'] },
    },
  ),

  // Batches that were made.
  table(
    'cafe_production',
    {
      56: [
        'production_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        'outlet_id TEXT NOT NULL',
        'number TEXT NOT NULL',
        'product_id TEXT NOT NULL',
        'preparation_version INTEGER NOT NULL',
        'batches TEXT NOT NULL',
        'expected TEXT NOT NULL',
        'produced TEXT NOT NULL',
        'unit_cost TEXT',
        'total_cost TEXT',
        'expires_on TEXT',
        'request_hash TEXT NOT NULL',
        'staff_id TEXT NOT NULL',
        'device_id TEXT NOT NULL',
        'business_date TEXT NOT NULL',
        'occurred_at TEXT NOT NULL',
        'output_movement_id TEXT NOT NULL',
      ],
    },
    {
      indexes: {
        56: [
          'idx_cafe_production_product ON cafe_production (tenant_id, product_id, occurred_at)',
          'idx_cafe_production_date ON cafe_production (tenant_id, business_date)',
        ],
      },
    },
  ),

  // What those batches consumed.
  table('cafe_production_line', {
    56: [
      'production_id TEXT NOT NULL',
      'seq INTEGER NOT NULL',
      'ingredient_id TEXT NOT NULL',
      'quantity TEXT NOT NULL',
      'unit_cost TEXT',
      'movement_id TEXT NOT NULL',
      'PRIMARY KEY (production_id, seq)',
    ],
  }),

  // The last production number of the tenant.
  table('cafe_production_counter', {
    56: ['tenant_id TEXT PRIMARY KEY', 'last_number INTEGER NOT NULL'],
  }),
];
