import { useEffect, useEffectEvent, useRef } from 'react';
import { cafeApi } from '../../api/calls/cafe-api.ts';
import type { CafeOrder } from '../../api/records/cafe.ts';
import { onAnnounced } from '../../base/window-events.ts';
import { translate } from '../../language/translate.ts';
import { errorMessage } from '../../refusals/error-text.ts';
import type { CafeOrderInputs } from '../../selling/cafe/cafe-controller.ts';
import { isChanged, type SessionState, useOrderSession } from '../../selling/cafe/order-session.ts';
import { FRESH_ORDER } from '../../selling/cafe/stored-order.ts';
import { assertMayServe } from './check-rules.ts';
import { setLeftTableAside } from './left-table.ts';
import { knownOrder } from './order-to-basket.ts';
import type { OrderMenu } from './use-order-menu.ts';
import { type CheckCourses, useShownOrder } from './use-shown-order.ts';

export type OrderTicket = ReturnType<typeof useOrderTicket>;

/** Which order the ticket stands for, and the ways in which one comes onto it. */
export function useOrderTicket(inputs: CafeOrderInputs, menu: OrderMenu) {
  const { me, basket, basketDiscount, resetTicket, toast } = inputs;
  // For whoever has waited for an answer meanwhile.
  const latestBasket = useRef(basket);
  latestBasket.current = basket;
  const state = useOrderSession();
  const { session } = state;
  const { editing, adding } = session;
  const changed = isChanged(session, basket);
  const table = me.restaurant?.enabled ? (session.table ?? null) : null;
  const { courses, setCourses, putOnTicket, showOrder, catchUp } = useShownOrder(inputs, state, menu);

  /** An order that was only looked at gives way to the next: the engine has all of it. */
  function freeTicket(): boolean {
    if (basket.length > 0 && (!editing || changed || basketDiscount)) {
      toast(translate("Videz ou mettez en attente le ticket en cours avant d'en reprendre un autre."), 'bad');
      return false;
    }
    if (editing || adding) resetTicket();
    return true;
  }

  function canTakeOrder(orderId: string): boolean {
    return editing?.orderId === orderId || freeTicket();
  }

  async function loadOrder(orderId: string, force = false): Promise<boolean> {
    if (!force && !canTakeOrder(orderId)) return false;
    // It is on the ticket already, with something that is not sent yet.
    if (!force && editing?.orderId === orderId && changed && basket.length > 0) return true;
    // A dish that was touched while the order was on its way stays.
    showOrder(await cafeApi.order(orderId), { loadedQty: {} });
    return true;
  }

  function startAddition(order: CafeOrder): boolean {
    assertMayServe(order, me);
    if (!freeTicket()) return false;
    state.replace({ ...FRESH_ORDER, mode: order.mode, label: order.label ?? '', adding: knownOrder(order) });
    return true;
  }

  useArrivalAtTable(inputs, state, { loadOrder, setCourses });
  useStaleAddition(inputs, state);

  return {
    state,
    latestBasket,
    mode: session.mode,
    label: session.label,
    editing,
    adding,
    table,
    unansweredSend: session.unansweredSend ?? null,
    changed,
    courses: table && editing ? courses : null,
    setCourses,
    canTakeOrder,
    putOnTicket,
    loadOrder,
    catchUp,
    startAddition,
  };
}

/** The screen opens on the check that the floor chose, or on the one that it showed before. */
function useArrivalAtTable(
  { me, products, resetTicket, toast }: CafeOrderInputs,
  { latest }: SessionState,
  check: {
    loadOrder: (orderId: string, force: true) => Promise<boolean>;
    setCourses: (courses: CheckCourses | null) => void;
  },
): void {
  const arrived = useRef(false);

  const arrive = useEffectEvent(async () => {
    const { table, editing, openOrderId } = latest();
    try {
      if (openOrderId) await check.loadOrder(openOrderId, true);
      else if (!editing) await makeRoom();
      else if (table) check.setCourses((await cafeApi.order(editing.orderId)).restaurant ?? null);
    } catch (error) {
      // Left on its table without its check, the next send would open a second one.
      if (openOrderId) resetTicket();
      toast(errorMessage(error), 'bad');
    }
  });

  async function makeRoom(): Promise<void> {
    const left = await setLeftTableAside(me.staff.staffId);
    if (!left) return;
    resetTicket();
    toast(
      translate(
        "La table {label}, commencée par un autre serveur, n'était pas envoyée : elle attend dans la salle.",
        { label: left.label },
      ),
    );
  }

  // The lines of a check take their products from the catalogue.
  const ready = products !== undefined;
  useEffect(() => {
    if (!ready || arrived.current) return;
    arrived.current = true;
    void arrive();
  }, [ready]);
}

/** The payment of an addition found the order changed: the next attempt builds on what it is now. */
function useStaleAddition({ resetTicket, toast }: CafeOrderInputs, { latest, change }: SessionState): void {
  const catchUp = useEffectEvent(async () => {
    const orderId = latest().adding?.orderId;
    if (!orderId) return;
    try {
      const { order } = await cafeApi.order(orderId);
      if (latest().adding?.orderId !== orderId) return;
      if (order.status === 'paid') return change({ adding: knownOrder(order) });
      resetTicket();
      toast(translate("On ne peut plus ajouter d'articles à cette commande."), 'bad');
    } catch (error) {
      toast(errorMessage(error), 'bad');
    }
  });
  useEffect(() => onAnnounced('kavru:cafe-addition-stale', () => void catchUp()), []);
}
