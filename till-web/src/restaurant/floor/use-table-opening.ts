/*
 * Decides what a touch of a table leads to: its check, an order already begun, a new order, or a
 * question first. Every way onto the selling screen with a table's order ends in start, which can
 * still be refused when the current ticket is busy. The question state tells the caller which
 * dialog to show, and its answers come back through the returned functions. What was begun and not
 * sent is known from useBegunOrders, what was sent from the checks passed in.
 */
import { useState } from 'react';
import { multiTillApi } from '../../api/calls/till-link-api.ts';
import type { Check, DiningTable, FloorState } from '../../api/records/restaurant.ts';
import type { ParkedBasket } from '../../api/records/sales.ts';
import { useSession } from '../../api/session.ts';
import { navigate } from '../../base/hash-route.ts';
import { translate } from '../../language/translate.ts';
import { errorMessage } from '../../refusals/error-text.ts';
import { type SessionTable, startTableOrder, ticketHoldsWork } from '../../selling/cafe/order-session.ts';
import { useToast } from '../../ui/toasts.tsx';
import { useBegunOrders } from './use-begun-orders.ts';

export type NamedTable = Pick<DiningTable, 'tableId' | 'label'>;
type Question = { ask: 'covers' | 'check'; table: NamedTable };

export type TableOpening = ReturnType<typeof useTableOpening>;

/** The way from a touched table to its check on the selling screen, with the questions in between. */
export function useTableOpening(
  parked: readonly ParkedBasket[],
  onStale: () => Promise<FloorState | undefined>,
) {
  const { me } = useSession();
  const toast = useToast();
  const [question, setQuestion] = useState<Question | null>(null);
  const begun = useBegunOrders(parked);
  const { isOnTicket, isBegun, waitingOrderOf } = begun;
  // Without a setting the number of guests is asked for.
  const coversPrompt = me.restaurant?.coversPrompt ?? 'required';
  const close = () => setQuestion(null);
  const toTicket = () => navigate('/');

  // The question is closed before the order is tried, so it is gone even when the ticket turns out
  // to be busy and only the toast appears.
  function start(table: SessionTable, orderId?: string, draftId?: string): void {
    close();
    if (startTableOrder(table, orderId, draftId)) toTicket();
    else sayBusy();
  }

  function sayBusy(): void {
    toast(translate("Videz ou mettez en attente le ticket en cours avant d'en reprendre un autre."), 'bad');
  }

  // A new order is served by whoever is signed in, whereas openCheck keeps the server named on the
  // check.
  function openNew({ tableId, label }: NamedTable, covers: number | null, draftId?: string): void {
    const { staffId, displayName } = me.staff;
    const table = { tableId, label, covers, serverStaffId: staffId, serverName: displayName };
    start(table, undefined, draftId);
  }

  // Call this only for a table with a begun order. With nothing parked it takes the order to be on
  // the ticket and just goes there, without starting one.
  function resumeDraft(table: NamedTable): void {
    const waiting = waitingOrderOf(table);
    if (!waiting) toTicket();
    else openNew(table, waiting.table?.covers ?? null, waiting.draftId);
  }

  function askForNew(table: NamedTable): void {
    if (coversPrompt === 'off') openNew(table, null);
    // Nobody counts the guests for nothing.
    else if (!isOnTicket(table) && ticketHoldsWork()) sayBusy();
    else setQuestion({ ask: 'covers', table });
  }

  // A check not held on this till can't be opened directly. The question is shown instead, from
  // which it can be taken over.
  function openCheck(table: NamedTable, check: Check): void {
    const { orderId, covers, serverStaffId, serverName } = check;
    if (check.heldHere)
      start({ tableId: table.tableId, label: table.label, covers, serverStaffId, serverName }, orderId);
    else setQuestion({ ask: 'check', table });
  }

  async function tap(table: NamedTable, [first, second]: readonly Check[]): Promise<void> {
    const waiting = waitingOrderOf(table);
    // The order of the tests matters. A single check opens at once only if nothing else was begun
    // for the table. Two checks, or one check beside a begun order, need a choice. The floor is
    // read again only when no check is known and the parked order is not doubtful.
    if (first && !second && !isBegun(table)) openCheck(table, first);
    else if (first || (waiting && begun.isDoubtful(waiting)) || (await isTaken(table)))
      setQuestion({ ask: 'check', table });
    else if (isBegun(table)) resumeDraft(table);
    else askForNew(table);
  }

  /** A colleague may have seated guests at a table that still looks free: theirs must not get a second check unseen. */
  async function isTaken({ tableId }: NamedTable): Promise<boolean> {
    const state = await onStale();
    // If the fresh state can't be had as a value, the table counts as free and the touch goes on.
    return state?.tables.some((table) => table.tableId === tableId && table.checkCount > 0) ?? false;
  }

  async function takeOver(table: NamedTable, check: Check): Promise<void> {
    try {
      // The revision tells the server which state of the check is meant. On a refusal the function
      // ends after the toast and the question stays open.
      await multiTillApi.takeOver(check.orderId, check.currentRevision);
    } catch (error) {
      return toast(errorMessage(error), 'bad');
    } finally {
      // After a refusal too: the next try must name the check's newest revision.
      void onStale();
    }
    toast(translate('Addition N° {n} reprise sur cette caisse', { n: check.orderRef }));
    // The check passed in was read before the takeover and still says it is held elsewhere.
    // Without the corrected copy, openCheck would ask the same question again.
    openCheck(table, { ...check, heldHere: true });
  }

  function dropDraft(table: NamedTable): void {
    begun.drop(table);
    close();
  }

  return {
    question,
    coversPrompt,
    isBegun,
    waitingOrderOf,
    tap,
    askForNew,
    openNew,
    openCheck,
    takeOver,
    resumeDraft,
    dropDraft,
    close,
  };
}
