import { payloadHash } from '@kavru/domain/ids-and-hashes';
import { DAY_MS } from '@kavru/domain/time/spans';
import type { Connection, Db } from './db.ts';
import { ensureUnversionedTable } from './unversioned-table.ts';

// What the till answered to requests that may be sent again, because their answer can get lost on its way.

/** The request's id is not in it. Whoever had it could find a PIN by trying out which one gives the stored digest. */
const TABLE = `stored_answer (
  request TEXT PRIMARY KEY,
  content TEXT NOT NULL,
  answer TEXT NOT NULL,
  answered_at TEXT NOT NULL
)`;

const KEPT_MS = DAY_MS;
const KEPT_MAX = 1000;

const FIND = 'SELECT content, answer FROM stored_answer WHERE request = ?';
const INSERT = 'INSERT INTO stored_answer (request, content, answer, answered_at) VALUES (?, ?, ?, ?)';
const CLEAR = `DELETE FROM stored_answer
  WHERE answered_at < ? OR rowid <= (SELECT max(rowid) FROM stored_answer) - ${KEPT_MAX}`;

export function ensureStoredAnswers(db: Connection): void {
  ensureUnversionedTable(db, TABLE, () => clearOldAnswers(db));
}

function clearOldAnswers(db: Db): void {
  db.run(CLEAR, new Date(Date.now() - KEPT_MS).toISOString());
}

export interface RepeatableRequest {
  /** Minted by whoever sends it, and sent again with each repeat. */
  requestId: string;
  /** What is asked for: the same id means nothing elsewhere. */
  address: string;
  content: unknown;
}

export interface StoredAnswer {
  answer: unknown;
  /** Whether the request that was answered said the same as the one that asks now. */
  isSameContent: boolean;
}

export function findStoredAnswer(db: Db, request: RepeatableRequest): StoredAnswer | undefined {
  const stored = db.get<{ content: string; answer: string }>(FIND, digestOf(request, request.address));
  return (
    stored && {
      answer: JSON.parse(stored.answer),
      isSameContent: stored.content === digestOf(request, request.content),
    }
  );
}

export function storeAnswerInTx(db: Db, request: RepeatableRequest, answer: unknown): void {
  const digests = [digestOf(request, request.address), digestOf(request, request.content)] as const;
  db.run(INSERT, ...digests, JSON.stringify(answer ?? null), new Date().toISOString());
  clearOldAnswers(db);
}

function digestOf({ requestId }: RepeatableRequest, part: unknown): string {
  return payloadHash([requestId, part]);
}

/** An answer names whoever it is about by their id. */
export function forgetAnswersAboutInTx(db: Db, id: string): void {
  db.run('DELETE FROM stored_answer WHERE instr(answer, ?) > 0', id);
}
