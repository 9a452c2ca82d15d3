import {
  isUndelivered,
  type KitchenTicket,
  ticketsOfOrder,
} from '@kavru/checkout-engine/kitchen/tickets/ticket-record';
import { UNDELIVERED_HERE, undeliveredScope } from '@kavru/checkout-engine/kitchen/tickets/undelivered';
import { loadOrder } from '@kavru/checkout-engine/order-book/order-records';
import { withTransaction } from '@kavru/checkout-engine/store/transaction';
import { type PrintJob, RECEIPT_PRINTER } from '../printing/queue/print-job.ts';
import { requireHost } from '../printing/queue/print-requests.ts';
import { loadPrinterSettings } from '../printing/settings/printer-settings.ts';
import { isLate, type KitchenTill } from './kitchen-till.ts';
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

/** Sends an undelivered ticket to its station again. No job is made for one that has arrived meanwhile. */
export async function retryTicket(
  till: KitchenTill,
  ticketId: string,
  staffId: string,
): Promise<TicketAndJob> {
  const ticket = await settledTicket(till, ticketId);
  if (!isUndelivered(ticket)) return { ticket, job: null };
  const { jobId } = replaceJobs(till, ticket, 'reprinted', {
    destination: ticket.station,
    wantOriginal: isNewsToKitchen(till, ticket),
    late: isLate(till, ticket.createdAt),
    staffId,
  });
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
  const destination = toReceipt ? RECEIPT_PRINTER : ticket.station;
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
