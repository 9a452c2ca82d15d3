import type { Connection, Db } from './db.ts';
import { withTransaction } from './transaction.ts';
import { ensureUnversionedTable } from './unversioned-table.ts';

// What this till has asked of the cloud without hearing the answer: the cloud may have done it all the same. It is
// written down before it is sent, since the till may be switched off while it waits.

export type RequestTopic = 'credit' | 'points' | 'change';

export interface UnansweredRequest {
  topic: RequestTopic;
  /** Whom or what it is about. */
  subjectId: string;
  /** Tells several requests about the same subject apart. */
  revision: number;
  /**
   * What is needed to know the request again, or when it was sent. Never a secret: it would outlast the one in its own
   * table.
   */
  content: string;
}

const TABLE = `unanswered_request (
  topic TEXT NOT NULL,
  subject_id TEXT NOT NULL,
  revision INTEGER NOT NULL,
  content TEXT NOT NULL,
  PRIMARY KEY (topic, subject_id, revision)
)`;
const KEPT_MAX = 1000;

const REMEMBER = `INSERT INTO unanswered_request (topic, subject_id, revision, content)
  VALUES (@topic, @subjectId, @revision, @content)
  ON CONFLICT (topic, subject_id, revision) DO UPDATE SET content = excluded.content`;
const DROP_OLDEST = `DELETE FROM unanswered_request
  WHERE rowid <= (SELECT max(rowid) FROM unanswered_request) - ${KEPT_MAX}`;
const LIST = `SELECT topic, subject_id AS subjectId, revision, content FROM unanswered_request
  WHERE topic = ? AND subject_id = coalesce(?, subject_id) ORDER BY rowid`;
const FORGET = 'DELETE FROM unanswered_request WHERE topic = ? AND subject_id = ?';

export function ensureUnansweredRequests(db: Connection): void {
  ensureUnversionedTable(db, TABLE);
}

export function rememberRequests(db: Db, requests: readonly UnansweredRequest[]): void {
  if (requests.length === 0) return;
  withTransaction(db, () => {
    for (const request of requests) db.run(REMEMBER, { ...request });
    db.run(DROP_OLDEST);
  });
}

/** The oldest first: of one subject, or of all. */
export function listUnansweredRequests(
  db: Db,
  topic: RequestTopic,
  subjectId: string | null = null,
): UnansweredRequest[] {
  return db.all<UnansweredRequest>(LIST, topic, subjectId);
}

/** The cloud has said how it stands with these subjects. */
export function forgetRequests(db: Db, topic: RequestTopic, subjectIds: readonly string[]): void {
  if (subjectIds.length === 0) return;
  withTransaction(db, () => {
    for (const subjectId of subjectIds) db.run(FORGET, topic, subjectId);
  });
}
