import type { VoidReason } from '@kavru/domain/cafe/table-service';
import { useRef, useState } from 'react';
import { cafeApi } from '../../api/calls/cafe-api.ts';
import type { ReviseRequest, SentOrder } from '../../api/records/cafe.ts';
import { ApiError, isRefusal } from '../../api/request.ts';
import { newUuid } from '../../base/new-uuid.ts';
import { announce } from '../../base/window-events.ts';
import { errorMessage } from '../../refusals/error-text.ts';
import type { CafeOrderInputs } from '../../selling/cafe/cafe-controller.ts';
import { type EditedOrder, orderLines } from '../../selling/cafe/order-session.ts';
import { useRequestMemo } from './request-memo.ts';
import type { OrderMenu } from './use-order-menu.ts';
import type { OrderTicket } from './use-order-ticket.ts';

const CHANGED_ELSEWHERE = new Set([
  'cafe_order_revision_conflict',
  'cafe_order_other_till',
  'cafe_order_not_open',
]);

export type OrderRequests = ReturnType<typeof useOrderRequests>;

/** What sending and paying have in common: one request at a time, safe to repeat, and one answer to a refusal. */
export function useOrderRequests({ basket, draftId }: CafeOrderInputs, ticket: OrderTicket, menu: OrderMenu) {
  const { table } = ticket;
  const memo = useRequestMemo();
  const [busy, setBusy] = useState<'send' | 'pay' | null>(null);
  const [error, setError] = useState<string | null>(null);
  // Two touches can arrive before the button is drawn as busy.
  const running = useRef(false);

  /** Answers with the words of the refusal, if there was one. */
  async function run(what: 'send' | 'pay', work: () => Promise<void>): Promise<string | null> {
    if (running.current) return null;
    running.current = true;
    setBusy(what);
    setError(null);
    try {
      await work();
      return null;
    } catch (failure) {
      const refusal = (failure instanceof ApiError && (await catchUp(failure.code))) || errorMessage(failure);
      setError(refusal);
      return refusal;
    } finally {
      running.current = false;
      setBusy(null);
    }
  }

  /** Answers with better words than the refusal's own, if there are any. */
  async function catchUp(refusal: string): Promise<string | null> {
    const { editing } = ticket.state.latest();
    if (refusal === 'product_sold_out' || refusal === 'cafe_option_sold_out') void menu.reloadMenu();
    if (!editing) return null;
    if (refusal === 'cafe_order_price_changed')
      ticket.state.change({ editing: { ...editing, unpayable: true } });
    return CHANGED_ELSEWHERE.has(refusal) ? ticket.catchUp(editing, memo.hasAsked).catch(() => null) : null;
  }

  function content(): Pick<ReviseRequest, 'lines' | 'mode' | 'label'> {
    const lines = orderLines(basket);
    if (table) return { lines, mode: 'sur_place', label: table.label };
    const withoutCourses = lines.map(({ course: _course, ...line }) => line);
    return { lines: withoutCourses, mode: ticket.mode, label: ticket.label.trim() || null };
  }

  function written(answer: SentOrder): SentOrder {
    memo.forget();
    announce('kavru:print-jobs');
    return answer;
  }

  /** After a lost answer the very same request is sent again, whatever has become of the ticket. */
  async function sendNew(): Promise<SentOrder> {
    const restaurant = table && { tableId: table.tableId, covers: table.covers };
    const order = ticket.unansweredSend ?? {
      ...content(),
      draftId,
      ...(restaurant && { restaurant }),
      requestId: newUuid(),
    };
    if (!ticket.unansweredSend) ticket.state.change({ unansweredSend: order, sentBasket: basket });
    try {
      return written(await cafeApi.send(order));
    } catch (failure) {
      if (isRefusal(failure)) ticket.state.change({ unansweredSend: null });
      throw failure;
    }
  }

  async function revise({ orderId, baseRevision }: EditedOrder, reason?: string, voidReason?: VoidReason) {
    const revision = {
      ...content(),
      baseRevision,
      ...(reason && { reason }),
      ...(voidReason && { voidReason }),
    };
    return written(
      await cafeApi.revise(orderId, { ...revision, requestId: memo.idFor([orderId, revision]) }),
    );
  }

  return { busy, error, setError, run, sendNew, revise, forget: memo.forget };
}
