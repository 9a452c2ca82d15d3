import type { KeptTotals } from './kept-totals.ts';

/**
 * How many events the cloud has answered, by outcome. Every event begins as a pending one and none is deleted, so a
 * sale writes nothing here.
 */
export const OUTBOX_OUTCOMES: KeptTotals = {
  tables: ['outbox_outcome'],
  triggers: ['trg_outbox_outcome'],
  make: (kind) => `
    CREATE ${kind} TABLE outbox_outcome (status TEXT PRIMARY KEY, events INTEGER NOT NULL) WITHOUT ROWID;
    INSERT INTO outbox_outcome (status, events)
      SELECT status, count(*) FROM outbox WHERE status <> 'pending' GROUP BY status;
    CREATE ${kind} TRIGGER trg_outbox_outcome AFTER UPDATE OF status ON outbox
      BEGIN
        UPDATE outbox_outcome SET events = events - 1 WHERE status = OLD.status;
        INSERT INTO outbox_outcome (status, events) SELECT NEW.status, 1 WHERE NEW.status <> 'pending'
          ON CONFLICT (status) DO UPDATE SET events = events + 1;
      END`,
};
