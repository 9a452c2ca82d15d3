import { connect } from '@kavru/checkout-engine/store/connection';
import type { Connection, Db } from '@kavru/checkout-engine/store/db';

// All that the stand-in remembers: records on shelves, in one SQLite table. Every write takes the next number of one
// sequence, so each shelf is also a feed of what changed since a till last asked.

const TABLE = `
  PRAGMA journal_mode = WAL;
  CREATE TABLE IF NOT EXISTS record (
    seq INTEGER PRIMARY KEY AUTOINCREMENT,
    shelf TEXT NOT NULL,
    box TEXT NOT NULL,
    id TEXT NOT NULL,
    json TEXT NOT NULL,
    UNIQUE (shelf, box, id)
  );
  CREATE INDEX IF NOT EXISTS record_feed ON record (shelf, seq);`;

const PAGE_SIZE = 200;
const MAX_LIST = 5000;

/** `key` is 32 bytes in hex: the staff's secrets pass through here. Without a file nothing outlasts the process. */
export function openMemory(file?: { path: string; key: string }): Connection {
  if (file && !/^[0-9a-f]{64}$/.test(file.key)) throw new Error(`the key of ${file.path} is damaged`);
  const db = connect(file?.path ?? ':memory:');
  if (file) db.exec(`PRAGMA cipher = 'sqlcipher'; PRAGMA key = "x'${file.key}'"`);
  db.exec(TABLE);
  return db;
}

/** A record with the number of its last change. */
export type Kept<Value> = Value & { seq: number };

export interface Page<Value> {
  records: Kept<Value>[];
  /** Where the next page begins. */
  cursor: number;
  more: boolean;
}

interface Row {
  seq: number;
  json: string;
}

const ONE = 'SELECT seq, json FROM record WHERE shelf = ? AND box = ? AND id = ?';
const IN_BOX = `SELECT seq, json FROM record WHERE shelf = ? AND box = ? ORDER BY id LIMIT ${MAX_LIST}`;
const AFTER = `SELECT seq, json FROM record WHERE shelf = ? AND seq > ? ORDER BY seq LIMIT ${PAGE_SIZE}`;
const NEWEST = `SELECT seq, json FROM record WHERE shelf = ? ORDER BY seq DESC LIMIT ${MAX_LIST}`;
const PUT = 'INSERT OR REPLACE INTO record (shelf, box, id, json) VALUES (?, ?, ?, ?) RETURNING seq';
const REMOVE = 'DELETE FROM record WHERE shelf = ? AND box = ? AND id = ?';

/** The records of one kind. Those that are read together, such as the returns of one sale, lie in one box. */
export function shelf<Value extends object>(name: string) {
  const read = ({ seq, json }: Row): Kept<Value> => ({ ...(JSON.parse(json) as Value), seq });

  return {
    get(db: Db, id: string, box = ''): Kept<Value> | undefined {
      const row = db.get<Row>(ONE, name, box, id);
      return row && read(row);
    },
    put(db: Db, id: string, value: Value, box = ''): Kept<Value> {
      const { seq } = db.get<Pick<Row, 'seq'>>(PUT, name, box, id, JSON.stringify(value))!;
      return { ...value, seq };
    },
    remove(db: Db, id: string, box = ''): void {
      db.run(REMOVE, name, box, id);
    },
    list: (db: Db, box = '') => db.all<Row>(IN_BOX, name, box).map(read),
    newest: (db: Db) => db.all<Row>(NEWEST, name).map(read),
    /** `since` is a cursor as a till sends it. */
    page(db: Db, since: string | null): Page<Value> {
      const after = Number(since) || 0;
      const records = db.all<Row>(AFTER, name, after).map(read);
      return { records, cursor: records.at(-1)?.seq ?? after, more: records.length === PAGE_SIZE };
    },
  };
}
