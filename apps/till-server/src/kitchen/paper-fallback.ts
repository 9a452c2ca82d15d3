import { withTransaction } from '@kavru/checkout-engine/store/transaction';
import type { KdsFallbackReason } from '@kavru/domain/cafe/kitchen-fallback';
import type { PrintJobStatus } from '../printing/queue/print-job.ts';
import { isLate, type KitchenTill, kick } from './kitchen-till.ts';
import { paperDestination } from './paper-destinations.ts';
import { ticketRequest } from './paper-requests.ts';

export interface FallenTicket {
  ticketId: string;
  station: string;
  destination: string;
  jobId: string;
  status: PrintJobStatus;
}

/** Prints the cards that these screen tickets belong to. The marks and the jobs are stored together, or not at all. */
export function fallbackTickets(
  till: KitchenTill,
  ticketIds: readonly string[],
  reason: KdsFallbackReason,
  { now = Date.now() }: { now?: number } = {},
): { fallen: FallenTicket[] } {
  const { engine, config } = till;
  const { tenantId } = config;
  const tickets = engine
    .expandKitchenFallbackCards({ tenantId, ticketIds })
    .map((ticketId) => engine.getKitchenTicket(tenantId, ticketId));
  if (tickets.length === 0) return { fallen: [] };

  const fallen = withTransaction(engine.db, () =>
    [...new Set(tickets.map(({ station }) => station))].flatMap((station) => {
      const ids = tickets.filter((ticket) => ticket.station === station).map(({ ticketId }) => ticketId);
      return fallBackInTx(till, station, { ticketIds: ids, reason, now });
    }),
  );
  kick(till);
  return { fallen };
}

function fallBackInTx(
  till: KitchenTill,
  station: string,
  mark: { ticketIds: string[]; reason: KdsFallbackReason; now: number },
): FallenTicket[] {
  const { engine, config, printQueue } = till;
  const destination = paperDestination(till, station);
  const audit = { deviceId: config.deviceId, destination };
  return engine.markKitchenFallbackInTx({ ...mark, tenantId: config.tenantId, audit }).map((ticket) => {
    const { ticketId } = ticket;
    const { jobId, status } = printQueue.enqueueInTx(
      ticketRequest(till, ticket, {
        jobId: printQueue.jobsOf('kitchen_ticket', ticketId).length === 0 ? ticketId : undefined,
        destination,
        wantOriginal: ticket.screenSeenAt === null,
        late: isLate(till, ticket.createdAt, mark.now),
        staffId: null,
      }),
    );
    return { ticketId, station, destination, jobId, status };
  });
}
