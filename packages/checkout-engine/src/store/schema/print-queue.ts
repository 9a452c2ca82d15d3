/*
 * Declares the queue of print jobs, whose rows carry their payload, status, attempts and next due
 * time. The table has two shapes, an earlier one and a remade one that adds a destination and
 * drops the CHECK on document kinds. The indexes serve finding due jobs and the jobs of a
 * document, and one of them guards the single original.
 */
import { remade, table } from './table.ts';

/**
 * Both shapes of the table spread this list, so an edit here changes the earlier definition as
 * well as the remade one. A column meant only for the later shape belongs in that shape's own
 * list.
 */
const sinceTheStart = [
  'document_id TEXT NOT NULL',
  "copy TEXT NOT NULL CHECK (copy IN ('original', 'duplicate'))",
  'payload_base64 TEXT NOT NULL',
  "status TEXT NOT NULL CHECK (status IN ('queued', 'printing', 'printed', 'failed', 'cancelled'))",
  'attempts INTEGER NOT NULL DEFAULT 0',
  'last_error TEXT',
  'next_attempt_at TEXT NOT NULL',
  'created_by_staff_id TEXT',
  'created_at TEXT NOT NULL',
  'queued_at TEXT NOT NULL',
  'printed_at TEXT',
  'drawer INTEGER NOT NULL DEFAULT 0',
];

/**
 * The unique index skips cancelled rows, so a new original can be queued once the old one is
 * cancelled, while a failed one still holds the place. `filledWith` holds SQL expressions, hence
 * the inner quotes around 'receipt'. For `reached_printer`, a failed job with 2 attempts gives 1,
 * and a queued job with 2 attempts gives 0.
 */
export const tables = [
  // Everything that goes to a printer, from any document. A document has one live original; whatever is printed
  // beside it is a duplicate.
  table(
    'print_queue',
    {
      23: [
        'job_id TEXT PRIMARY KEY',
        'tenant_id TEXT NOT NULL',
        "document_kind TEXT NOT NULL CHECK (document_kind IN ('receipt', 'credit_note', 'statement'))",
        ...sinceTheStart,
      ],
      // New kinds of documents no longer need a new table.
      45: remade(
        [
          'job_id TEXT PRIMARY KEY',
          'tenant_id TEXT NOT NULL',
          'document_kind TEXT NOT NULL',
          ...sinceTheStart,
          "destination TEXT NOT NULL DEFAULT 'receipt'",
          'fallback_of TEXT',
          'cancel_reason TEXT',
          'reached_printer INTEGER NOT NULL DEFAULT 0',
        ],
        {
          unlessColumn: 'destination',
          filledWith: {
            destination: "'receipt'",
            reached_printer: "status IN ('printed', 'failed') AND attempts > 0",
          },
        },
      ),
    },
    {
      newValues: { 30: { document_kind: ['labels'] } },
      indexes: {
        23: [
          'idx_print_queue_status ON print_queue (status, next_attempt_at)',
          "UNIQUE idx_print_queue_one_original ON print_queue (document_kind, document_id) WHERE copy = 'original' AND status <> 'cancelled'",
        ],
        45: ['idx_print_queue_dest_due ON print_queue (tenant_id, destination, status, next_attempt_at)'],
        49: ['idx_print_queue_document ON print_queue (document_kind, document_id)'],
      },
    },
  ),
];
