import type { SqlValue } from '@kavru/checkout-engine/store/db';
import { newId, newJournalId } from '@kavru/domain/ids-and-hashes';
import { type BenchShop, saleOf } from './shop.ts';

/** Where a sale leaves rows, and the column that names the sale there. */
const SALE_TABLES = new Map([
  ['sale', 'sale_id'],
  ['sale_line', 'sale_id'],
  ['tender', 'sale_id'],
  ['stock_movement', 'sale_id'],
  ['cash_movement', 'sale_id'],
  ['print_job', 'sale_id'],
  ['audit_event', 'subject_id'],
  ['outbox', 'aggregate_id'],
]);

type Row = Record<string, SqlValue>;

/**
 * Gives a transaction that does nothing but insert: the rows that one sale leaves, under new ids, into empty tables
 * with the same columns and indexes in the same database.
 */
export function bareTransaction(shop: BenchShop): () => void {
  const { db, engine } = shop;
  const { saleId } = engine.checkout(saleOf(shop));
  const inserts = [...SALE_TABLES].flatMap(([table, saleColumn]) => {
    copyTable(shop, table);
    const rows = db.all<Row>(`SELECT * FROM ${table} WHERE ${saleColumn} = ?`, saleId);
    return rows.map((row) => {
      const columns = Object.keys(row);
      const sql = `INSERT INTO bare_${table} (${columns}) VALUES (${columns.map((column) => `@${column}`)})`;
      return { sql, row, key: columns[0]!, saleColumn };
    });
  });

  let number = 0;
  return () => {
    const newSale = newJournalId();
    number += 1;
    db.run('BEGIN IMMEDIATE');
    for (const { sql, row, key, saleColumn } of inserts) {
      const unique = {
        ...(row.checkout_id && { checkout_id: newId() }),
        ...(row.receipt_number && { receipt_number: String(number) }),
        ...(row.seq && { seq: number }),
      };
      db.run(sql, { ...row, ...unique, [key]: newJournalId(), [saleColumn]: newSale });
    }
    db.run('COMMIT');
  };
}

const DEFINITIONS = `SELECT type, sql FROM sqlite_master
  WHERE tbl_name = ? AND type IN ('table', 'index') AND sql IS NOT NULL ORDER BY type DESC`;

function copyTable({ db }: BenchShop, table: string): void {
  for (const { type, sql } of db.all<{ type: string; sql: string }>(DEFINITIONS, table)) {
    const renamed = type === 'table' ? sql : sql.replace(' idx_', ' bare_idx_').replace(' ON ', ' ON bare_');
    db.exec(
      renamed
        .replace(/^CREATE TABLE "?(\w+)"?/, 'CREATE TABLE bare_$1')
        .replace(/REFERENCES /g, 'REFERENCES bare_'),
    );
  }
}
