import type { Connection } from '../db.ts';

/**
 * A table is described once, with its history: what each schema version brought stands under that version.
 * The migrations are made from these descriptions, and what a till has already run is never changed;
 * a new wish is a new version.
 *
 *   export const tables = [
 *     // One row per payment part of a posted sale; never changed after posting.
 *     table(
 *       'tender',
 *       {
 *         17: [
 *           'tender_id TEXT PRIMARY KEY',
 *           'sale_id TEXT NOT NULL REFERENCES sale(sale_id)',
 *           "method TEXT NOT NULL CHECK (method IN ('cash', 'external_terminal', 'credit'))",
 *           'amount TEXT NOT NULL',
 *         ],
 *         63: ['bank_name TEXT', 'due_date TEXT'],
 *       },
 *       {
 *         indexes: { 32: ['idx_tender_sale ON tender (sale_id)'] },
 *         newValues: { 63: { method: ['cheque', 'bank_transfer'] } },
 *       },
 *     ),
 *   ];
 *
 * Every schema file exports its descriptions as `tables`. The first version creates the table, and its list may
 * end in table constraints such as 'PRIMARY KEY (kind, id)'. Later columns are added where they are missing,
 * so they are nullable or carry a default.
 *
 * Write a list of allowed values exactly as above, `C TEXT NOT NULL CHECK (C IN ('a', 'b'))`: later versions
 * search the stored text for this form. For the same reason the texts hold no SQL comments.
 *
 * Within one version the store first widens value lists and rebuilds tables, then creates tables, adds columns,
 * makes indexes and triggers, and at last runs the data steps, each across all tables.
 */
export function table(name: string, columns: Table['columns'], more: Partial<TableExtras> = {}): Table {
  return { name, columns, indexes: {}, triggers: {}, newValues: {}, rebuilds: {}, dataSteps: {}, ...more };
}

export interface Table extends TableExtras {
  readonly name: string;
  readonly columns: ByVersion<readonly string[] | Remade>;
}

export interface TableExtras {
  /** 'idx_tender_sale ON tender (sale_id)', or with UNIQUE in front of the name; a WHERE may follow. */
  readonly indexes: ByVersion<readonly string[]>;
  /** 'trg_name AFTER INSERT ON tender BEGIN …; END'. An earlier trigger of that name is replaced. */
  readonly triggers: ByVersion<readonly string[]>;
  /** Values added to the CHECK list of a column. */
  readonly newValues: ByVersion<Readonly<Record<string, readonly string[]>>>;
  /**
   * Changes of the table's form that need code of their own, made of `rewriteTable` and `remakeTable`
   * in `migrations/table-changes.ts`. They run before anything else of the version.
   */
  readonly rebuilds: ByVersion<Step>;
  /** Changes of rows, and whatever else has to come last. */
  readonly dataSteps: ByVersion<Step>;
}

/** SQL text of one or several statements, or a procedure; inside the version's transaction either way. */
export type Step = string | ((db: Connection) => void);

type ByVersion<T> = Readonly<Record<number, T>>;

/** A version that makes the whole table anew, see `remade`. */
export interface Remade {
  readonly columns: readonly string[];
  /** What older rows get in columns that they do not have yet: an SQL expression over the old row. */
  readonly filledWith: Readonly<Record<string, string>>;
  /** Nothing is done when the table already has this column. */
  readonly unlessColumn?: string;
  /** Tables that refer to this one. The version then runs without foreign keys and is checked before it commits. */
  readonly referencedBy: readonly string[];
}

/**
 * For a version that gives the table a new complete list of columns, because a constraint goes or a column comes
 * in the middle: `42: remade([…all columns…], { referencedBy: ['stock_transfer_request_line'] })`.
 * Rows, indexes and triggers are kept.
 */
export function remade(columns: readonly string[], more: Partial<Omit<Remade, 'columns'>> = {}): Remade {
  return { columns, filledWith: {}, referencedBy: [], ...more };
}

export function firstVersion(described: Table): number {
  return Math.min(...Object.keys(described.columns).map(Number));
}

/** The columns that a version creates the table with, or adds to it. */
export function columnsIn(described: Table, version: number): readonly string[] | undefined {
  const columns = described.columns[version];
  return columns !== undefined && 'referencedBy' in columns ? undefined : columns;
}

export function remadeIn(described: Table, version: number): Remade | undefined {
  const columns = described.columns[version];
  return columns !== undefined && 'referencedBy' in columns ? columns : undefined;
}

export function createTableSql(name: string, columns: readonly string[]): string {
  return `CREATE TABLE IF NOT EXISTS ${name} (\n  ${columns.join(',\n  ')}\n)`;
}

export function createIndexSql(index: string): string {
  const unique = index.startsWith('UNIQUE ');
  return `CREATE ${unique ? 'UNIQUE ' : ''}INDEX IF NOT EXISTS ${unique ? index.slice('UNIQUE '.length) : index}`;
}

export function createTriggerSql(trigger: string): string {
  return `DROP TRIGGER IF EXISTS ${trigger.split(/\s/, 1)[0]};\nCREATE TRIGGER ${trigger}`;
}
