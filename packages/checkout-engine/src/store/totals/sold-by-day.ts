import type { KeptTotals } from './kept-totals.ts';

/**
 * What was sold on each business date: how many lines were alike, and once for all days what such a line said. Its
 * texts stand as the sale stored them, so a report rounds each line as if it had read it. The rows are numbers alone:
 * a month of them is read at once, and a sale changes few pages.
 */
export const SOLD_BY_DAY: KeptTotals = {
  tables: ['sold_kind', 'sold_day', 'sold_by_day'],
  triggers: ['trg_sale_sold_day', 'trg_sale_line_sold_by_day'],
  make: (kind) => `
    CREATE ${kind} TABLE sold_kind (
      kind INTEGER PRIMARY KEY, product_id TEXT NOT NULL,
      quantity TEXT NOT NULL, subtotal TEXT NOT NULL, total TEXT NOT NULL,
      UNIQUE (product_id, quantity, subtotal, total));
    CREATE ${kind} TABLE sold_day (
      day INTEGER PRIMARY KEY, tenant_id TEXT NOT NULL, business_date TEXT NOT NULL, outlet_id TEXT NOT NULL,
      sales INTEGER NOT NULL, UNIQUE (tenant_id, business_date, outlet_id));
    CREATE ${kind} TABLE sold_by_day (
      day INTEGER NOT NULL, kind INTEGER NOT NULL, lines INTEGER NOT NULL, PRIMARY KEY (day, kind)) WITHOUT ROWID;
    INSERT INTO sold_kind (product_id, quantity, subtotal, total)
      SELECT DISTINCT product_id, quantity, line_subtotal, line_total FROM sale_line;
    INSERT INTO sold_day (tenant_id, business_date, outlet_id, sales)
      SELECT tenant_id, business_date, outlet_id, count(*) FROM sale GROUP BY 1, 2, 3;
    INSERT INTO sold_by_day (day, kind, lines)
      SELECT d.day, k.kind, count(*) FROM sale_line l CROSS JOIN sale s ON s.sale_id = l.sale_id
        ${dayAndKind('s', 'l')} GROUP BY d.day, k.kind;
    CREATE ${kind} TRIGGER trg_sale_sold_day AFTER INSERT ON sale
      BEGIN
        INSERT INTO sold_day (tenant_id, business_date, outlet_id, sales)
          VALUES (NEW.tenant_id, NEW.business_date, NEW.outlet_id, 1) ON CONFLICT DO UPDATE SET sales = sales + 1;
      END;
    CREATE ${kind} TRIGGER trg_sale_line_sold_by_day AFTER INSERT ON sale_line
      BEGIN
        INSERT INTO sold_kind (product_id, quantity, subtotal, total)
          VALUES (NEW.product_id, NEW.quantity, NEW.line_subtotal, NEW.line_total) ON CONFLICT DO NOTHING;
        INSERT INTO sold_by_day (day, kind, lines)
          SELECT d.day, k.kind, 1 FROM sale s ${dayAndKind('s', 'NEW')} WHERE s.sale_id = NEW.sale_id
          ON CONFLICT DO UPDATE SET lines = lines + 1;
      END`,
};

function dayAndKind(sale: string, line: string): string {
  return `CROSS JOIN sold_day d ON (d.tenant_id, d.business_date, d.outlet_id)
          = (${sale}.tenant_id, ${sale}.business_date, ${sale}.outlet_id)
        CROSS JOIN sold_kind k ON (k.product_id, k.quantity, k.subtotal, k.total)
          = (${line}.product_id, ${line}.quantity, ${line}.line_subtotal, ${line}.line_total)`;
}
