import type { KeptTotals } from './kept-totals.ts';

/** SQL for the whole hundredths of a column that was written with two decimals, as all of purchasing is. */
export function hundredthsExpr(column: string): string {
  return `CAST(replace(${column}, '.', '') AS INTEGER)`;
}

/** What a document adds to the shop's debt. `row` is "NEW." inside a trigger. Documents are never changed. */
const OWED: Record<string, (row: 'NEW.' | '') => string> = {
  supplier_invoice: (row) => hundredthsExpr(`${row}total`),
  supplier_payment: (row) => `iif(${row}direction = 'refund', 1, -1) * ${hundredthsExpr(`${row}amount`)}`,
  supplier_return: (row) => `-${hundredthsExpr(`${row}total`)}`,
};

/** What the shop owes each supplier, by the kind of document. */
export const SUPPLIER_TOTALS: KeptTotals[] = Object.entries(OWED).map(([journal, owed]) => ({
  tables: [`${journal}_total`],
  triggers: [`trg_${journal}_total`],
  make: (kind) => `
    CREATE ${kind} TABLE ${journal}_total (
      tenant_id TEXT NOT NULL, supplier_id TEXT NOT NULL, hundredths INTEGER NOT NULL,
      PRIMARY KEY (tenant_id, supplier_id)) WITHOUT ROWID;
    INSERT INTO ${journal}_total (tenant_id, supplier_id, hundredths)
      SELECT tenant_id, supplier_id, sum(${owed('')}) FROM ${journal} GROUP BY tenant_id, supplier_id;
    CREATE ${kind} TRIGGER trg_${journal}_total AFTER INSERT ON ${journal}
      BEGIN
        INSERT INTO ${journal}_total (tenant_id, supplier_id, hundredths)
          VALUES (NEW.tenant_id, NEW.supplier_id, ${owed('NEW.')})
          ON CONFLICT (tenant_id, supplier_id) DO UPDATE SET hundredths = hundredths + excluded.hundredths;
      END`,
}));
