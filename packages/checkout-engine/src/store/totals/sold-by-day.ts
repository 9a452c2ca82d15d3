import type { KeptTotals } from './kept-totals.ts';

/**
 * What was sold on each business date: how many lines were alike, with the figures of one of them. The texts stand as
 * the sale stored them, so a report rounds each line as if it had read it.
 */
export const SOLD_BY_DAY: KeptTotals = {
  table: 'sold_by_day',
  trigger: 'trg_sale_line_sold_by_day',
  make: (kind) => `
    CREATE ${kind} TABLE sold_by_day (
      tenant_id TEXT NOT NULL, business_date TEXT NOT NULL, outlet_id TEXT NOT NULL, product_id TEXT NOT NULL,
      quantity TEXT NOT NULL, subtotal TEXT NOT NULL, total TEXT NOT NULL, lines INTEGER NOT NULL,
      PRIMARY KEY (tenant_id, business_date, outlet_id, product_id, quantity, subtotal, total)) WITHOUT ROWID;
    INSERT INTO sold_by_day (tenant_id, business_date, outlet_id, product_id, quantity, subtotal, total, lines)
      SELECT s.tenant_id, s.business_date, s.outlet_id, l.product_id, l.quantity, l.line_subtotal, l.line_total, count(*)
      FROM sale_line l CROSS JOIN sale s ON s.sale_id = l.sale_id GROUP BY 1, 2, 3, 4, 5, 6, 7;
    CREATE ${kind} TRIGGER trg_sale_line_sold_by_day AFTER INSERT ON sale_line
      BEGIN
        INSERT INTO sold_by_day (tenant_id, business_date, outlet_id, product_id, quantity, subtotal, total, lines)
          SELECT tenant_id, business_date, outlet_id,
            NEW.product_id, NEW.quantity, NEW.line_subtotal, NEW.line_total, 1
          FROM sale WHERE sale_id = NEW.sale_id
          ON CONFLICT DO UPDATE SET lines = lines + 1;
      END`,
};
