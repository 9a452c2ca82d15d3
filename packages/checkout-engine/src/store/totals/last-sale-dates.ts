import type { KeptTotals } from './kept-totals.ts';

/**
 * The latest business date on which each product was sold. It follows the totals of the days, so only the first of a
 * day's like sales writes here, whereas an index by product would cost every sale a page for each of its lines.
 */
export const LAST_SALE_DATES: KeptTotals = {
  tables: ['product_last_sale'],
  triggers: ['trg_sale_line_last_sale'],
  make: (kind) => `
    CREATE ${kind} TABLE product_last_sale (
      tenant_id TEXT NOT NULL, product_id TEXT NOT NULL, business_date TEXT NOT NULL,
      PRIMARY KEY (tenant_id, product_id)) WITHOUT ROWID;
    INSERT INTO product_last_sale (tenant_id, product_id, business_date)
      SELECT d.tenant_id, k.product_id, max(d.business_date) FROM sold_by_day s
        CROSS JOIN sold_day d ON d.day = s.day CROSS JOIN sold_kind k ON k.kind = s.kind GROUP BY 1, 2;
    CREATE ${kind} TRIGGER trg_sale_line_last_sale AFTER INSERT ON sold_by_day
      BEGIN
        INSERT INTO product_last_sale (tenant_id, product_id, business_date)
          SELECT d.tenant_id, k.product_id, d.business_date FROM sold_day d CROSS JOIN sold_kind k
            WHERE d.day = NEW.day AND k.kind = NEW.kind
          ON CONFLICT (tenant_id, product_id) DO UPDATE SET business_date = excluded.business_date
            WHERE excluded.business_date > business_date;
      END`,
};
