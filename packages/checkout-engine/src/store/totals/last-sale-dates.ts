import type { KeptTotals } from './kept-totals.ts';

/**
 * The latest business date on which each product was sold. It follows the totals of the days, so only the first of a
 * day's like sales writes here, whereas an index by product would cost every sale a page for each of its lines.
 */
export const LAST_SALE_DATES: KeptTotals = {
  table: 'product_last_sale',
  trigger: 'trg_sale_line_last_sale',
  make: (kind) => `
    CREATE ${kind} TABLE product_last_sale (
      tenant_id TEXT NOT NULL, product_id TEXT NOT NULL, business_date TEXT NOT NULL,
      PRIMARY KEY (tenant_id, product_id)) WITHOUT ROWID;
    INSERT INTO product_last_sale (tenant_id, product_id, business_date)
      SELECT tenant_id, product_id, max(business_date) FROM sold_by_day GROUP BY tenant_id, product_id;
    CREATE ${kind} TRIGGER trg_sale_line_last_sale AFTER INSERT ON sold_by_day
      BEGIN
        INSERT INTO product_last_sale (tenant_id, product_id, business_date)
          VALUES (NEW.tenant_id, NEW.product_id, NEW.business_date)
          ON CONFLICT (tenant_id, product_id) DO UPDATE SET business_date = excluded.business_date
            WHERE excluded.business_date > business_date;
      END`,
};
