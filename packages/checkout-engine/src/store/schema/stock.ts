import { columnNames, rewriteTable } from '../migrations/table-changes.ts';
import { createTableSql, type Step, table } from './table.ts';

/**
 * An SQL expression for the signed thousandths of a quantity kept as text: '-1.500' gives -1500, '.5' gives 500.
 * Decimals beyond the third are cut; the till stores none. Sums made this way are exact whole numbers.
 */
export function milliExpr(column: string): string {
  const magnitude = `ltrim(${column}, '+-')`;
  const point = `instr(${magnitude}, '.')`;
  const whole = `CAST(substr(${magnitude}, 1, ${point} - 1) AS INTEGER)`;
  const thousandths = `CAST(substr(substr(${magnitude}, ${point} + 1) || '000', 1, 3) AS INTEGER)`;
  return `((CASE WHEN substr(${column}, 1, 1) = '-' THEN -1 ELSE 1 END)
    * (CASE ${point} WHEN 0 THEN CAST(${magnitude} AS INTEGER) * 1000 ELSE ${whole} * 1000 + ${thousandths} END))`;
}

/** Two statements, for one transaction: the stock on hand as the journal gives it. */
export const RECOUNT_STOCK_ON_HAND = `
  DELETE FROM stock_on_hand;
  INSERT INTO stock_on_hand (tenant_id, outlet_id, product_id, on_hand_milli)
    SELECT tenant_id, outlet_id, product_id, sum(${milliExpr('quantity_delta')})
    FROM stock_movement GROUP BY tenant_id, outlet_id, product_id;
`;

/** Why stock changes; each version added some. */
const REASONS: Readonly<Record<number, readonly string[]>> = {
  17: ['sale', 'return', 'receipt', 'count', 'waste', 'damage'],
  29: ['supplier_return'],
  32: ['opening'],
  35: ['transfer_out', 'transfer_in'],
  49: ['recipe', 'recipe_return'],
};

function movementColumns(version: number): string[] {
  const reasons = Object.entries(REASONS).flatMap(([since, added]) =>
    Number(since) <= version ? added : [],
  );
  return [
    'movement_id TEXT PRIMARY KEY',
    'tenant_id TEXT NOT NULL',
    'outlet_id TEXT NOT NULL',
    'product_id TEXT NOT NULL',
    'quantity_delta TEXT NOT NULL',
    `reason TEXT NOT NULL CHECK (reason IN (${reasons.map((reason) => `'${reason}'`).join(', ')}))`,
    'sale_id TEXT',
    'staff_id TEXT',
    'unit_cost TEXT',
    'supplier_id TEXT',
    'note TEXT',
    'occurred_at TEXT NOT NULL',
  ];
}

/**
 * Makes the journal anew so that it takes the reasons of `version`. Columns that came after the first ones are
 * carried over by name alone and so lose their declared type, as they have in every shop.
 * The copy goes into a table without a trigger: the stock on hand does not count it again.
 */
function acceptReasonsOf(version: number): Step {
  return (db) =>
    rewriteTable(db, version, 'stock_movement', (sql) => {
      if (sql.includes(`'${REASONS[version]![0]}'`)) return sql;
      const first = movementColumns(version);
      const names = new Set(first.map((column) => column.split(' ', 1)[0]!));
      const later = columnNames(db, 'stock_movement').filter((name) => !names.has(name));
      return createTableSql('stock_movement', [...first, ...later]);
    });
}

export const tables = [
  // The journal: every change of stock, never updated or deleted. What is on hand is its sum, and a correction
  // is a new movement.
  table(
    'stock_movement',
    { 17: movementColumns(17), 29: ['document_id TEXT'], 30: ['lot_id TEXT'] },
    {
      rebuilds: {
        29: acceptReasonsOf(29),
        32: acceptReasonsOf(32),
        35: acceptReasonsOf(35),
        49: acceptReasonsOf(49),
      },
      indexes: {
        17: ['idx_stock_movement_product_lookup ON stock_movement (tenant_id, outlet_id, product_id)'],
        30: ['idx_stock_movement_lot ON stock_movement (lot_id) WHERE lot_id IS NOT NULL'],
        32: ['idx_stock_movement_time ON stock_movement (tenant_id, occurred_at)'],
        49: [
          'idx_stock_movement_product_time ON stock_movement (tenant_id, outlet_id, product_id, occurred_at)',
          'idx_stock_movement_document ON stock_movement (document_id) WHERE document_id IS NOT NULL',
        ],
      },
      triggers: {
        32: [
          `trg_stock_movement_on_hand AFTER INSERT ON stock_movement
            BEGIN
              INSERT INTO stock_on_hand (tenant_id, outlet_id, product_id, on_hand_milli)
                VALUES (NEW.tenant_id, NEW.outlet_id, NEW.product_id, ${milliExpr('NEW.quantity_delta')})
                ON CONFLICT (tenant_id, outlet_id, product_id)
                DO UPDATE SET on_hand_milli = on_hand_milli + excluded.on_hand_milli;
            END`,
        ],
      },
      // The index by product and time answers the same questions.
      dataSteps: { 49: 'DROP INDEX IF EXISTS idx_stock_movement_product_lookup' },
    },
  ),

  // The sum of the journal, in whole thousandths. Only the journal's trigger and a recount write it.
  table(
    'stock_on_hand',
    {
      32: [
        'tenant_id TEXT NOT NULL',
        'outlet_id TEXT NOT NULL',
        'product_id TEXT NOT NULL',
        'on_hand_milli INTEGER NOT NULL',
        'PRIMARY KEY (tenant_id, outlet_id, product_id)',
      ],
    },
    { dataSteps: { 32: RECOUNT_STOCK_ON_HAND } },
  ),

  // The moving average cost of a product, one for all outlets of the tenant.
  table('product_valuation', {
    29: [
      'tenant_id TEXT NOT NULL',
      'product_id TEXT NOT NULL',
      'average_cost TEXT NOT NULL',
      'updated_at TEXT NOT NULL',
      'PRIMARY KEY (tenant_id, product_id)',
    ],
  }),
];
