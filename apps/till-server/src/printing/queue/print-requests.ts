import { withTransaction } from '@kavru/checkout-engine/store/transaction';
import { newId } from '@kavru/domain/ids-and-hashes';
import { HttpError } from '../../http/http-error.ts';
import type { Till } from '../../http/route-context.ts';
import type { CopyKind } from '../documents/receipt-record.ts';
import { loadPrinterSettings, type PrinterSettings } from '../settings/printer-settings.ts';
import type { PrintJob, PrintJobStatus } from './print-job.ts';
import type { PrintQueue, PrintRequest } from './print-queue.ts';
import { PrinterError, sendToPrinter } from './printer-transport.ts';

/** What the screen learns after it asked for a printed document. */
export interface PrintAnswer {
  jobId: string;
  status: PrintJobStatus;
  printed: boolean;
  copy: CopyKind;
  drawerOpened: boolean;
  /** Why it is not printed yet, where that is known. */
  error: string | null;
}

/**
 * Stores a document for the receipt printer and sends it at once. One that does not come out stays in the queue, which
 * goes on trying: that is an answer, not a refusal.
 */
export async function queuePrint(
  { config, printQueue }: Pick<Till, 'config' | 'printQueue'>,
  request: PrintRequest,
): Promise<PrintAnswer> {
  requireHost(loadPrinterSettings(config.dbPath));
  const queued = waitingPaper(printQueue, request) ?? printQueue.enqueue(request);
  return answerFor((await printQueue.attempt(queued.jobId)) ?? queued);
}

/**
 * Whoever asks again while the printer is silent wants one paper when it answers, not one for each tap. A receipt or
 * credit note still says what it said, so the paper that waits is tried again. A statement may have grown since: the
 * new one takes its place.
 */
function waitingPaper(printQueue: PrintQueue, { kind, documentId, jobId }: PrintRequest): PrintJob | null {
  if (jobId !== undefined && printQueue.get(jobId)) return null;
  const waiting = printQueue
    .jobsOf(kind, documentId)
    .filter(({ status, lastError }) => status === 'queued' && lastError !== null);
  if (kind !== 'statement') return waiting[0] ? printQueue.retry(waiting[0].jobId) : null;
  for (const outdated of waiting) printQueue.cancel(outdated.jobId, 'superseded');
  return null;
}

/**
 * `queuePrint` for a document too long for one job. All parts are stored or none; the first is sent at once and the others
 * by the queue. The answer is about the first part that is not on paper yet.
 */
export async function queuePrintInParts(
  { engine, config, printQueue }: Pick<Till, 'engine' | 'config' | 'printQueue'>,
  { jobId = newId(), ...request }: Omit<PrintRequest, 'render'>,
  parts: readonly Uint8Array[],
): Promise<PrintAnswer> {
  requireHost(loadPrinterSettings(config.dbPath));
  if (!printQueue.get(jobId)) {
    withTransaction(engine.db, () => {
      for (const [index, bytes] of parts.entries()) {
        printQueue.enqueueInTx({
          ...request,
          jobId: index === 0 ? jobId : newId(),
          render: () => ({ bytes }),
        });
      }
    });
  }
  const first = (await printQueue.attempt(jobId))!;
  const jobs = first.documentKind === request.kind ? printQueue.jobsOf(request.kind, first.documentId) : [];
  return answerFor(jobs.find((job) => job.status !== 'printed') ?? first);
}

function answerFor(job: PrintJob): PrintAnswer {
  const printed = job.status === 'printed';
  return {
    jobId: job.jobId,
    status: job.status,
    printed,
    copy: job.copy,
    drawerOpened: printed && job.drawer,
    error: printed ? null : job.lastError,
  };
}

/**
 * Sends bytes that are only worth something now, such as the opening of the drawer. The reason goes into the refusal
 * of a printer that does not answer.
 */
export async function print(
  settings: Pick<PrinterSettings, 'host' | 'port'>,
  bytes: Uint8Array,
  reason?: 'test_page',
): Promise<void> {
  try {
    await sendToPrinter(requireHost(settings), settings.port, bytes);
  } catch (error) {
    if (error instanceof PrinterError)
      throw new HttpError(502, error.code, error.message, reason && { reason });
    throw error;
  }
}

export function requireHost({ host }: Pick<PrinterSettings, 'host'>): string {
  if (!host) throw new HttpError(409, 'printer_not_configured', 'no receipt printer configured');
  return host;
}
