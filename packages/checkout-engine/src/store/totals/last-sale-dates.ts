import type { KeptTotals } from './kept-totals.ts';

/**
 * The latest business date on which each product was sold. Only a product's first sale of a day writes here, whereas an
 * index of the lines by product would cost every sale a page for each of its lines.
 */
export const LAST_SALE_DATES: KeptTotals = {
  table: 'product_last_sale',
  trigger: 'trg_sale_line_last_sale',
  make: (kind) => `
    CREATE ${kind} TABLE IF NOT EXISTS product_last_sale (
      tenant_id TEXT NOT NULL, product_id TEXT NOT NULL, business_date TEXT NOT NULL,
      PRIMARY KEY (tenant_id, product_id)) WITHOUT ROWID;
    DELETE FROM product_last_sale;
    INSERT INTO product_last_sale (tenant_id, product_id, business_date)
      SELECT s.tenant_id, l.product_id, max(s.business_date)
      FROM sale_line l CROSS JOIN sale s ON s.sale_id = l.sale_id GROUP BY s.tenant_id, l.product_id;
    CREATE ${kind} TRIGGER trg_sale_line_last_sale AFTER INSERT ON sale_line
      BEGIN
        INSERT INTO product_last_sale (tenant_id, product_id, business_date)
          SELECT tenant_id, NEW.product_id, business_date FROM sale WHERE sale_id = NEW.sale_id
          ON CONFLICT (tenant_id, product_id) DO UPDATE SET business_date = excluded.business_date
            WHERE excluded.business_date > business_date;
      END`,
};
