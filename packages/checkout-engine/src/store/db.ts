/** A value as SQLite keeps it. Decimals, dates and ids are text; a bound number is only for INTEGER columns. */
export type SqlValue = string | number | bigint | Uint8Array | null;

/** Values for the `?` places in order, or one record for the `@name` places. */
export type SqlParams = SqlValue[] | [Readonly<Record<string, SqlValue>>];

/**
 * The open database as the areas see it. Statements are cached by their text and shared,
 * so a text never contains a value and nothing else of the library's object is handed out.
 */
export interface Db {
  get<Row>(sql: string, ...params: SqlParams): Row | undefined;
  all<Row>(sql: string, ...params: SqlParams): Row[];
  run(sql: string, ...params: SqlParams): { changes: number };
  readonly inTransaction: boolean;
}

/** The database in the hands of whoever opened it: the store itself, its migrations, and the start of the till. */
export interface Connection extends Db {
  /** Runs one or several statements without values that are not worth a place among the cached ones. */
  exec(sql: string): void;
  close(): void;
}
