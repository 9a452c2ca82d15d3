import { LEFT_TO_SCREENS, screensAnswer } from '@kavru/checkout-engine/kitchen/tickets/attention';
import type { ResolveTicket } from '@kavru/checkout-engine/kitchen/tickets/ticket-delivery';
import {
  isUndelivered,
  type KitchenTicket,
  ticketsOfOrder,
} from '@kavru/checkout-engine/kitchen/tickets/ticket-record';
import { UNDELIVERED_HERE, undeliveredScope } from '@kavru/checkout-engine/kitchen/tickets/undelivered';
import { loadOrder } from '@kavru/checkout-engine/order-book/order-records';
import { type Sliced, withPauses } from '@kavru/checkout-engine/slices';
import { TICKET_UNDELIVERED } from '@kavru/checkout-engine/store/speed-indexes';
import { withTransaction } from '@kavru/checkout-engine/store/transaction';
import { type PrintJob, RECEIPT_PRINTER } from '../printing/queue/print-job.ts';
import { requireHost } from '../printing/queue/print-requests.ts';
import { loadPrinterSettings } from '../printing/settings/printer-settings.ts';
import { isLate, type KitchenTill } from './kitchen-till.ts';
import { firstDestination } from './paper-destinations.ts';
import { type TicketCopy, ticketRequest } from './paper-requests.ts';

// What a person at the till does about a ticket. Each action first waits for the printers that the ticket has used,
// so it never cancels or repeats a job that is being sent.

export interface TicketAndJob {
  ticket: KitchenTicket;
  job: PrintJob | null;
}

export interface Rerouted {
  ticketId: string;
  job: PrintJob | null;
}

const UNDELIVERED_AT_STATION = `SELECT t.ticket_id AS ticketId FROM ${UNDELIVERED_HERE}
  WHERE t.station = @station ORDER BY t.created_at, t.order_id, t.revision`;

/** As many as one request confirms. */
const MAX_CONFIRMED = 500;
// Like the alert, it leaves the screens what they answer for; unlike it, it sees the oldest too. The latest come first:
// a change that waits for an earlier ticket would be printed as soon as that one is dealt with.
const WAITING_UNTIL = `SELECT ticket_id AS ticketId FROM kitchen_ticket t
  WHERE tenant_id = @tenantId AND ${TICKET_UNDELIVERED} AND created_at <= @createdAt AND +station = @station
    AND NOT ${LEFT_TO_SCREENS}
    AND NOT EXISTS (SELECT 1 FROM cafe_order o WHERE o.order_id = t.order_id AND o.replica_of IS NOT NULL)
  ORDER BY created_at DESC LIMIT ${MAX_CONFIRMED + 1}`;

/**
 * Sends to its station again what has not come out: the ticket, or a further copy of one that has arrived. Without
 * either, no job is made.
 */
export async function retryTicket(
  till: KitchenTill,
  ticketId: string,
  staffId: string,
): Promise<TicketAndJob> {
  const ticket = await settledTicket(till, ticketId);
  const missing = isUndelivered(ticket)
    ? {
        destination: firstDestination(till, ticket.station),
        wantOriginal: isNewsToKitchen(till, ticket),
        late: isLate(till, ticket.createdAt),
      }
    : missingCopy(till, ticketId);
  if (!missing) return { ticket, job: null };
  const { jobId } = replaceJobs(till, ticket, 'reprinted', { ...missing, staffId });
  const job = await till.printQueue.attempt(jobId);
  return { ticket: till.engine.getKitchenTicket(till.config.tenantId, ticketId), job };
}

/** Always a duplicate, also of a ticket that has arrived. */
export async function reprintTicket(
  till: KitchenTill,
  ticketId: string,
  staffId: string,
  { toReceipt = false } = {},
): Promise<TicketAndJob> {
  if (toReceipt) requireReceiptPrinter(till);
  const ticket = await settledTicket(till, ticketId, toReceipt ? [RECEIPT_PRINTER] : []);
  const destination = toReceipt ? RECEIPT_PRINTER : firstDestination(till, ticket.station);
  const { jobId } = replaceJobs(till, ticket, 'reprinted', { destination, wantOriginal: false, staffId });
  return { ticket, job: await till.printQueue.attempt(jobId) };
}

/** The latest ticket of each station. */
export async function reprintOrder(
  till: KitchenTill,
  orderId: string,
  staffId: string,
): Promise<{ reprinted: TicketAndJob[] }> {
  const { db } = till.engine;
  loadOrder(db, till.config.tenantId, orderId);
  const live = ticketsOfOrder(db, orderId).filter(({ delivery }) => delivery !== 'superseded');
  const latest = new Map(live.map((ticket) => [ticket.station, ticket]));
  const reprinted: TicketAndJob[] = [];
  for (const { ticketId } of live.filter((ticket) => latest.get(ticket.station) === ticket)) {
    reprinted.push(await reprintTicket(till, ticketId, staffId));
  }
  return { reprinted };
}

/** Prints an undelivered ticket at the till, for somebody to carry over. */
export async function rerouteTicket(till: KitchenTill, ticketId: string, staffId: string): Promise<Rerouted> {
  requireReceiptPrinter(till);
  const ticket = await settledTicket(till, ticketId, [RECEIPT_PRINTER]);
  const queued = isUndelivered(ticket) ? queueAtTill(till, ticket, staffId) : null;
  return { ticketId, job: queued && (await till.printQueue.attempt(queued.jobId)) };
}

/** Prints all that a station's printer owes at the till, oldest first. */
export async function rerouteStation(
  till: KitchenTill,
  station: string,
  staffId: string,
): Promise<{ rerouted: Rerouted[] }> {
  const { engine, config, printQueue } = till;
  const { tenantId } = config;
  requireReceiptPrinter(till);
  await printQueue.whenSettled([station, RECEIPT_PRINTER]);
  const queued = engine.db
    .all<{ ticketId: string }>(UNDELIVERED_AT_STATION, { ...undeliveredScope(tenantId), station })
    .flatMap(({ ticketId }) => queueAtTill(till, engine.getKitchenTicket(tenantId, ticketId), staffId) ?? []);
  const rerouted: Rerouted[] = [];
  for (const { jobId, documentId } of queued) {
    rerouted.push({ ticketId: documentId, job: await printQueue.attempt(jobId) });
  }
  return { rerouted };
}

/**
 * « Déjà reçu en cuisine ». With `andEarlier`, also for whatever else its station still waited for when the ticket was
 * written: of later ones the person knows nothing yet. `next` is the ticket to go on with when they are too many.
 */
export async function confirmTicket(
  till: KitchenTill,
  request: ResolveTicket,
  { andEarlier = false } = {},
): Promise<{ ticket: KitchenTicket; next: string | null }> {
  const { engine } = till;
  const { tenantId, ticketId } = request;
  await settleTicket(till, ticketId);
  if (!andEarlier) return { ticket: engine.confirmKitchenTicket(request), next: null };
  const { station, createdAt } = engine.getKitchenTicket(tenantId, ticketId);
  const screensOn = Number(screensAnswer(engine.db, tenantId));
  const waiting = engine.db
    .all<{ ticketId: string }>(WAITING_UNTIL, { tenantId, station, createdAt, screensOn })
    .map((row) => row.ticketId);
  await withPauses(confirmEach(till, request, waiting.slice(0, MAX_CONFIRMED)));
  return { ticket: engine.getKitchenTicket(tenantId, ticketId), next: waiting[MAX_CONFIRMED] ?? null };
}

function* confirmEach(
  { engine }: KitchenTill,
  request: ResolveTicket,
  ticketIds: readonly string[],
): Sliced<void> {
  for (const ticketId of ticketIds) {
    // It may have come out or been replaced during a pause.
    if (isUndelivered(engine.getKitchenTicket(request.tenantId, ticketId))) {
      engine.confirmKitchenTicket({ ...request, ticketId });
    }
    yield;
  }
}

/** Waits until no printer is busy with the ticket. */
export async function settleTicket(
  till: KitchenTill,
  ticketId: string,
  also: readonly string[] = [],
): Promise<void> {
  const { station } = till.engine.getKitchenTicket(till.config.tenantId, ticketId);
  const used = jobsOf(till, ticketId).map(({ destination }) => destination);
  await till.printQueue.whenSettled([station, ...also, ...used]);
}

/** The order may change during the wait, so the ticket is judged before it and after. */
async function settledTicket(
  till: KitchenTill,
  ticketId: string,
  also?: readonly string[],
): Promise<KitchenTicket> {
  const { engine, config } = till;
  engine.actionableKitchenTicket(config.tenantId, ticketId);
  await settleTicket(till, ticketId, also);
  return engine.actionableKitchenTicket(config.tenantId, ticketId);
}

/** A copy that somebody asked for of a ticket that the kitchen has. */
function missingCopy(till: KitchenTill, ticketId: string): Omit<TicketCopy, 'staffId'> | null {
  const job = jobsOf(till, ticketId).findLast(({ status }) => status === 'queued' || status === 'failed');
  return job ? { destination: job.destination, wantOriginal: false } : null;
}

function queueAtTill(till: KitchenTill, ticket: KitchenTicket, staffId: string): PrintJob | null {
  if (jobsOf(till, ticket.ticketId).some(({ status }) => status === 'printed')) return null;
  const wantOriginal = isNewsToKitchen(till, ticket);
  return replaceJobs(till, ticket, 'rerouted', { destination: RECEIPT_PRINTER, wantOriginal, staffId });
}

/** The old jobs go first, so that the new one may be the original. */
function replaceJobs(
  till: KitchenTill,
  ticket: KitchenTicket,
  cancelReason: 'reprinted' | 'rerouted',
  copy: TicketCopy,
): PrintJob {
  const { engine, config, printQueue } = till;
  const { ticketId } = ticket;
  return withTransaction(engine.db, () => {
    // A person has taken it over: nothing sends it to paper by itself any more.
    const [marked = ticket] = engine.markKitchenFallbackInTx({
      tenantId: config.tenantId,
      ticketIds: [ticketId],
      reason: 'manual',
    });
    for (const { jobId } of jobsOf(till, ticketId)) printQueue.cancel(jobId, cancelReason);
    return printQueue.enqueueInTx(ticketRequest(till, marked, copy));
  });
}

/** No printer has had any of it, and no screen has shown it in a printer's place. */
function isNewsToKitchen(till: KitchenTill, { ticketId, route, screenSeenAt }: KitchenTicket): boolean {
  return !(route === 'screen' && screenSeenAt) && !jobsOf(till, ticketId).some((job) => job.reachedPrinter);
}

function jobsOf({ printQueue }: KitchenTill, ticketId: string): PrintJob[] {
  return printQueue.jobsOf('kitchen_ticket', ticketId);
}

function requireReceiptPrinter({ config }: KitchenTill): void {
  requireHost(loadPrinterSettings(config.dbPath));
}
