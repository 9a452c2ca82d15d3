import { KITCHEN_STALE } from '@kavru/checkout-engine/kitchen/tickets/attention';
import type { Db } from '@kavru/checkout-engine/store/db';
import { withTransaction } from '@kavru/checkout-engine/store/transaction';
import { isStationIdShape } from '@kavru/domain/cafe/kitchen-stations';
import { messageOf } from '@kavru/domain/error-text';
import { newId } from '@kavru/domain/ids-and-hashes';
import { withDrawerShut } from '../bytes/escpos-builder.ts';
import type { CopyKind } from '../documents/receipt-record.ts';
import { DestinationChains } from './destination-chains.ts';
import { type JobChange, type JobFilter, JobTable } from './job-table.ts';
import {
  EXPIRED,
  INTERRUPTED,
  isKitchenKind,
  isPrintJobKind,
  KitchenJobRetryError,
  NO_RECEIPT_PRINTER,
  ORIGINAL_WINDOW_MS,
  OUTCOME_NOT_RECORDED,
  type PrintJob,
  type PrintJobKind,
  type PrintOutcome,
  RECEIPT_PRINTER,
  STATION_NOT_CONFIGURED,
} from './print-job.ts';
import { PrinterBackoff, retryDelayMs } from './printer-backoff.ts';
import { PrinterError, sendToPrinter } from './printer-transport.ts';

export const PRINT_JOB_EXPIRY_MS = 60 * 60 * 1000;
const DEFAULT_KITCHEN_STALE_MS = 10 * 60 * 1000;
/** Jobs that one pass sends; the others wait for the next one. */
const BATCH = 20;
const POLL_MS = 1000;
const LISTED_JOBS = 20;

export interface PrinterAddress {
  host: string;
  port: number;
  timeoutMs: number;
}

export interface PrintQueueOptions {
  tenantId: string;
  /** Asked anew for every job, so a changed setting applies to the next one; `null` without a printer. */
  resolveDestination(destination: string): PrinterAddress | null;
  /** Holds a due job back for this pass. */
  isBlocked?: ((job: PrintJob) => boolean) | undefined;
  /** Drops a due job that describes something which is no longer so. */
  isObsolete?: ((job: PrintJob) => boolean) | undefined;
  /** Told how a job ended, inside the transaction that records it. */
  onOutcome?: ((job: PrintJob, outcome: PrintOutcome) => void) | undefined;
  /** After this long the kitchen no longer wants a ticket by itself. */
  kitchenStaleMs?: (() => number) | undefined;
  pollMs?: number | undefined;
  now?: (() => number) | undefined;
}

export interface PrintRequest {
  kind: PrintJobKind;
  /** The receipt printer when absent. */
  destination?: string | undefined;
  documentId: string;
  /** Chosen by whoever may have to repeat the request: the same id is printed once. */
  jobId?: string | undefined;
  wantOriginal: boolean;
  /** Called once, with the copy that the queue grants. */
  render(copy: CopyKind): { bytes: Uint8Array; drawer?: boolean };
  staffId: string | null;
  fallbackOf?: string | null | undefined;
}

/**
 * Everything that the till prints. A document is stored before it is sent, so neither a printer that is off nor a
 * restart loses it, and a printer never holds up a sale.
 */
export class PrintQueue {
  private readonly db: Db;
  private readonly options: PrintQueueOptions;
  private readonly jobs: JobTable;
  private readonly chains = new DestinationChains();
  private readonly backoff = new PrinterBackoff();
  private timer: NodeJS.Timeout | undefined;

  constructor(db: Db, options: PrintQueueOptions) {
    this.db = db;
    this.options = options;
    this.jobs = new JobTable(db, options.tenantId);
  }

  /** Fails what a crash or power cut interrupted, then sends due jobs by itself. */
  start(): void {
    if (this.timer) return;
    for (const job of this.jobs.jobsInPrint()) {
      this.settle(job, { from: 'printing', to: 'failed', error: INTERRUPTED });
    }
    this.timer = setInterval(() => {
      this.kick().catch((error) => console.error('[print-queue]', error));
    }, this.options.pollMs ?? POLL_MS).unref();
  }

  /** Resolves when nothing is being sent any more: what closes the database then does not cut an outcome off. */
  async stop(): Promise<void> {
    clearInterval(this.timer);
    this.timer = undefined;
    await this.chains.whenAllIdle();
  }

  /** Stores a document for printing. A job that exists already is returned as it is. */
  enqueue(request: PrintRequest): PrintJob {
    return withTransaction(this.db, () => this.enqueueInTx(request));
  }

  /** For callers that write other rows with the job. */
  enqueueInTx(request: PrintRequest): PrintJob {
    const { kind, documentId, staffId, jobId = newId(), destination = RECEIPT_PRINTER } = request;
    const fallbackOf = request.fallbackOf ?? null;
    assertPrintable(kind, destination, fallbackOf);
    const existing = this.jobs.find(jobId);
    if (existing) return existing;

    const copy =
      request.wantOriginal && !this.jobs.hasLiveOriginal(kind, documentId) ? 'original' : 'duplicate';
    const { bytes, drawer = false } = request.render(copy);
    // A missing receipt printer may still be set up; a station without one has to show its problem at once.
    const lost = destination !== RECEIPT_PRINTER && !this.options.resolveDestination(destination);
    const now = this.now();
    this.jobs.insert(
      {
        jobId,
        kind,
        documentId,
        copy,
        bytes,
        status: lost ? 'failed' : 'queued',
        lastError: lost ? STATION_NOT_CONFIGURED : null,
        staffId,
        drawer,
        destination,
        fallbackOf,
      },
      now,
    );
    const job = this.jobs.find(jobId)!;
    if (lost) this.options.onOutcome?.(job, { status: 'failed', error: STATION_NOT_CONFIGURED, at: now });
    return job;
  }

  /** Sends one job now, whatever pause its printer is in, and tells what came of it. */
  async attempt(jobId: string): Promise<PrintJob | null> {
    await this.kick(jobId);
    return this.get(jobId);
  }

  /** Sends what is due, or only the one job; resolves when that is done. */
  async kick(onlyJobId?: string): Promise<void> {
    this.failOverdueJobs();
    if (onlyJobId !== undefined) {
      const destination = this.get(onlyJobId)?.destination;
      if (destination === undefined) return;
      await this.chains.append(destination, () => this.printOne(onlyJobId));
      return;
    }
    const passes = this.jobs
      .dueDestinations(this.now())
      .map((destination) => this.chains.appendOnce(destination, () => this.printDueJobs(destination)));
    await Promise.all(passes);
  }

  /** While a printer does not answer, only its first job is tried; the others wait untried behind it. */
  isSilent(destination: string): boolean {
    return this.backoff.isSilent(destination, this.nowMs());
  }

  /** Resolves when everything scheduled for the destination so far has run. */
  whenIdle(destination: string): Promise<void> {
    return this.chains.whenIdle(destination);
  }

  /** Resolves when none of the destinations has anything left to run. */
  whenSettled(destinations: readonly string[]): Promise<void> {
    return this.chains.whenSettled(destinations);
  }

  /** All jobs of one document, oldest first. */
  jobsOf(kind: PrintJobKind, documentId: string): PrintJob[] {
    return this.jobs.ofDocument(kind, documentId);
  }

  /** Leaves a queued kitchen job to a person, because what it tells is older than the job itself. */
  failAsStaleInTx(jobId: string): void {
    this.settleInTx(jobId, { from: 'queued', to: 'failed', error: KITCHEN_STALE });
  }

  get(jobId: string): PrintJob | null {
    return this.jobs.find(jobId);
  }

  /** Jobs that still need a printer or a person come first. */
  list(limit = LISTED_JOBS, filter: JobFilter = {}): PrintJob[] {
    return this.jobs.list(limit, filter);
  }

  /**
   * Makes a failed or waiting job due again. One that is being sent stays as it is: its outcome counts, and `attempt`
   * waits for it.
   */
  retry(jobId: string): PrintJob | null {
    const job = this.get(jobId);
    if (job && isKitchenKind(job.documentKind)) throw new KitchenJobRetryError(jobId);
    this.jobs.queueAgain(jobId, this.now());
    return this.get(jobId);
  }

  /** Has a job that still waits say something else. */
  rewrite(jobId: string, bytes: Uint8Array): void {
    this.jobs.rewrite(jobId, bytes);
  }

  /** Only a job that waits or failed can be cancelled. */
  cancel(jobId: string, reason = 'user'): PrintJob | null {
    this.jobs.cancel(jobId, reason);
    return this.get(jobId);
  }

  private async printOne(jobId: string): Promise<void> {
    const job = this.get(jobId);
    if (job?.status === 'queued') await this.print([job], true);
  }

  private async printDueJobs(destination: string): Promise<void> {
    if (this.backoff.isPaused(destination, this.nowMs())) return;
    await this.print(
      this.jobs.dueJobs(destination, () => this.now()),
      false,
    );
  }

  /** One pass over jobs of one destination. It ends at the first one that the printer does not take. */
  private async print(jobs: Iterable<PrintJob>, byPerson: boolean): Promise<void> {
    let handled = 0;
    for (const job of jobs) {
      const printer = this.options.resolveDestination(job.destination);
      if (this.options.isObsolete?.(job)) {
        this.jobs.supersede(job.jobId);
        continue;
      }
      if (printer && this.options.isBlocked?.(job)) continue;

      if (!printer) this.handleMissingPrinter(job);
      else if (this.jobs.claim(job.jobId) && !(await this.send(job, printer, byPerson))) return;
      handled += 1;
      if (handled === BATCH) return;
    }
  }

  private handleMissingPrinter(job: PrintJob): void {
    if (job.destination === RECEIPT_PRINTER) {
      const nextLook = this.nowMs() + retryDelayMs(job.attempts + 1);
      this.jobs.postpone(job.jobId, NO_RECEIPT_PRINTER, instant(nextLook));
    } else {
      this.settle(job, { from: 'queued', to: 'failed', error: STATION_NOT_CONFIGURED });
    }
  }

  /** Whether the printer took the job. */
  private async send(job: PrintJob, printer: PrinterAddress, byPerson: boolean): Promise<boolean> {
    const { jobId, destination } = job;
    let reachedPrinter = job.reachedPrinter;
    try {
      await sendToPrinter(printer.host, printer.port, this.bytesFor(job), printer.timeoutMs, {
        onConnect: () => {
          this.jobs.markReached(jobId);
          reachedPrinter = true;
        },
      });
    } catch (failure) {
      const error = failure instanceof PrinterError ? failure.code : messageOf(failure);
      const retryAt = instant(this.backoff.failed(destination, this.nowMs(), byPerson));
      // A receipt rather comes out twice than never. Of a kitchen ticket, the kitchen may have enough to cook from.
      const givenUp = reachedPrinter && isKitchenKind(job.documentKind);
      if (givenUp) this.settle(job, { from: 'printing', to: 'failed', error });
      else this.settle(job, { from: 'printing', to: 'queued', error, retryAt });
      return false;
    }
    this.backoff.answered(destination);
    this.settle(job, { from: 'printing', to: 'printed' });
    this.jobs.makeWaitingDue(destination, this.now());
    return true;
  }

  /** A receipt that comes out much later does not open the drawer: nobody may be there. */
  private bytesFor({ jobId, drawer, createdAt }: PrintJob): Uint8Array {
    const bytes = this.jobs.payload(jobId);
    if (!drawer || this.nowMs() - Date.parse(createdAt) < ORIGINAL_WINDOW_MS) return bytes;
    const shut = withDrawerShut(bytes);
    this.jobs.keepDrawerShut(jobId, shut);
    return shut;
  }

  private failOverdueJobs(): void {
    const now = this.nowMs();
    const kitchenStaleMs = this.options.kitchenStaleMs?.() ?? DEFAULT_KITCHEN_STALE_MS;
    for (const job of this.jobs.overdueJobs(
      instant(now - PRINT_JOB_EXPIRY_MS),
      instant(now - kitchenStaleMs),
    )) {
      const error = isKitchenKind(job.documentKind) ? KITCHEN_STALE : EXPIRED;
      this.settle(job, { from: 'queued', to: 'failed', error });
    }
  }

  /**
   * Records how a job ended, together with what its outcome means to others. When that cannot be stored, a job that
   * may be on paper is failed, so that a person decides; one that was only queued is taken up again later.
   */
  private settle(job: PrintJob, change: JobChange): void {
    try {
      withTransaction(this.db, () => this.settleInTx(job.jobId, change));
      return;
    } catch (error) {
      console.error('[print-queue] outcome not recorded', job.jobId, error);
    }
    const unrecorded: JobChange = { from: 'printing', to: 'failed', error: OUTCOME_NOT_RECORDED };
    try {
      withTransaction(this.db, () => this.settleInTx(job.jobId, unrecorded));
      return;
    } catch (error) {
      console.error(
        '[print-queue] failure not recorded either; failing the job without its hook',
        job.jobId,
        error,
      );
    }
    try {
      this.jobs.change(job.jobId, unrecorded, this.now());
    } catch (error) {
      console.error('[print-queue] job left printing (the restart recovery will fail it)', job.jobId, error);
    }
  }

  private settleInTx(jobId: string, change: JobChange): void {
    const at = this.now();
    if (!this.jobs.change(jobId, change, at)) return;
    const job = this.jobs.find(jobId)!;
    const outcome: PrintOutcome =
      change.to === 'printed'
        ? { status: 'printed', fallbackOf: job.fallbackOf, at }
        : { status: 'failed', error: change.error, at };
    this.options.onOutcome?.(job, outcome);
  }

  private nowMs(): number {
    return this.options.now?.() ?? Date.now();
  }

  private now(): string {
    return instant(this.nowMs());
  }
}

function assertPrintable(kind: PrintJobKind, destination: string, fallbackOf: string | null): void {
  if (!isPrintJobKind(kind)) throw new RangeError(`unknown print job kind ${kind}`);
  if (destination !== RECEIPT_PRINTER && !isStationIdShape(destination)) {
    throw new RangeError(`unknown print destination ${destination}`);
  }
  if (destination !== RECEIPT_PRINTER && !isKitchenKind(kind)) {
    throw new RangeError(`${kind} documents print on the receipt printer only`);
  }
  if (fallbackOf === null) return;
  if (!isKitchenKind(kind) || fallbackOf === destination || !isStationIdShape(fallbackOf)) {
    throw new RangeError(`${kind} documents cannot stand in for station ${fallbackOf} on ${destination}`);
  }
}

function instant(ms: number): string {
  return new Date(ms).toISOString();
}
