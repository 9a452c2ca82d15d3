/*
 * Maps the HTTP calls about kitchen tickets to the actions that reprint, retry, reroute, show or
 * confirm them. Most handlers only pass the till, the id from the path and the staff id of the
 * session to a function in ticket-actions, which does the work. Showing a ticket is the exception,
 * since it settles the ticket first and then calls the engine directly. The station named in a
 * path is checked against the till's own stations before anything is rerouted.
 */
import type { Sent } from '../http/declared-fields.ts';
import { badField, offUnlessTrue } from '../http/fields.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import { stationIdsOf } from './kitchen-till.ts';
import {
  confirmTicket,
  reprintOrder,
  reprintTicket,
  rerouteStation,
  rerouteTicket,
  retryTicket,
  settleTicket,
} from './ticket-actions.ts';

/** None of them asks for the café pack: a ticket that is stuck can always be dealt with. */
export const kitchenTicketRoutes = (till: Till) => {
  const { engine } = till;

  return [
    route('POST /api/cafe/orders/:orderId/reprint', 'auth', ({ params, session }) =>
      reprintOrder(till, params.orderId, session.staffId),
    ),

    route(
      'POST /api/cafe/tickets/:ticketId/reprint',
      'auth',
      { query: { to: (value: Sent<'receipt' | undefined>) => value === 'receipt' } },
      ({ params, query, session }) =>
        reprintTicket(till, params.ticketId, session.staffId, { toReceipt: query.to }),
    ),

    route('POST /api/cafe/tickets/:ticketId/retry', 'auth', ({ params, session }) =>
      retryTicket(till, params.ticketId, session.staffId),
    ),

    route('POST /api/cafe/tickets/:ticketId/reroute', 'auth', ({ params, session }) =>
      rerouteTicket(till, params.ticketId, session.staffId),
    ),

    route('POST /api/cafe/tickets/:ticketId/show', 'auth', async ({ actor, params }) => {
      // Awaited first, because the engine is to show the ticket only after settling is done; if
      // settling fails, the ticket is not shown.
      await settleTicket(till, params.ticketId);
      return { ticket: engine.showKitchenTicket({ ...actor, ...params }) };
    }),

    route(
      'POST /api/cafe/tickets/:ticketId/confirm',
      'auth',
      { body: { andEarlier: offUnlessTrue } },
      ({ actor, params, body }) => confirmTicket(till, { ...actor, ...params }, body),
    ),

    route('POST /api/cafe/stations/:station/reroute', 'auth', ({ params, session }) =>
      rerouteStation(till, knownStation(till, params.station), session.staffId),
    ),
  ];
};

/**
 * Returns the station unchanged so that the check can stand inside an argument list: an unknown
 * name throws before the action around it is called.
 */
export function knownStation(till: Till, station: string): string {
  if (stationIdsOf(till).includes(station)) return station;
  throw badField('station must be a kitchen station');
}
