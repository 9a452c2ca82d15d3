import type { CopyKind } from '../documents/receipt-record.ts';

const PRINT_JOB_KINDS = [
  'receipt',
  'credit_note',
  'statement',
  'labels',
  'kitchen_ticket',
  'order_slip',
  'course_fire',
  'pre_bill',
] as const;
export type PrintJobKind = (typeof PRINT_JOB_KINDS)[number];

/** What the kitchen cooks from. Printed late or twice it does harm, so a person decides over a doubtful one. */
export const KITCHEN_KINDS = ['kitchen_ticket', 'course_fire'] as const satisfies PrintJobKind[];

export type PrintJobStatus = 'queued' | 'printing' | 'printed' | 'failed' | 'cancelled';

/** The destination that is no kitchen station. */
export const RECEIPT_PRINTER = 'receipt';

/** How long after the sale or return its document can still be the customer's original, and open the drawer. */
export const ORIGINAL_WINDOW_MS = 10 * 60 * 1000;

/** One copy of one document on its way to a printer. */
export interface PrintJob {
  jobId: string;
  documentKind: PrintJobKind;
  documentId: string;
  copy: CopyKind;
  status: PrintJobStatus;
  /** Sends started so far. */
  attempts: number;
  lastError: string | null;
  nextAttemptAt: string;
  createdAt: string;
  printedAt: string | null;
  /** Whether the bytes also open the cash drawer. */
  drawer: boolean;
  /** The receipt printer or a kitchen station. */
  destination: string;
  /** The station whose document this job prints on another printer. */
  fallbackOf: string | null;
  cancelReason: string | null;
  /** Whether a connection was ever made for it: then something of it may be on paper. */
  reachedPrinter: boolean;
}

/** How an attempt ended. A failed job may still be tried again. */
export type PrintOutcome =
  | { status: 'printed'; fallbackOf: string | null; at: string }
  | { status: 'failed'; error: string; at: string };

/** What stands as the last error of a job that no printer refused. */
export const NO_RECEIPT_PRINTER = 'no receipt printer configured';
export const STATION_NOT_CONFIGURED = 'kitchen_station_not_configured';
export const INTERRUPTED = 'interrupted while printing — check the printer, then retry if nothing came out';
export const EXPIRED = 'expired — not printed within an hour';
export const OUTCOME_NOT_RECORDED =
  'interrupted while recording the print outcome — check the printer, then retry if nothing came out';

/** Whoever repeats a kitchen ticket first has to know whether the kitchen already cooks from it. */
export class KitchenJobRetryError extends Error {
  override readonly name = 'KitchenJobRetryError';
  readonly jobId: string;

  constructor(jobId: string) {
    super(`print job ${jobId} is a kitchen ticket: use the kitchen ticket actions to retry it`);
    this.jobId = jobId;
  }
}

export function isPrintJobKind(kind: string): kind is PrintJobKind {
  return (PRINT_JOB_KINDS as readonly string[]).includes(kind);
}

export function isKitchenKind(kind: PrintJobKind): boolean {
  return (KITCHEN_KINDS as readonly PrintJobKind[]).includes(kind);
}
