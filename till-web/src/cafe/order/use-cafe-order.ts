/*
 * Joins the menu, the choices, the ticket, the requests, the sending and the payment of a café
 * order into one controller for the selling screen. The hooks are called in the order in which
 * they need each other: sending and payment work on the ticket and the requests made before them.
 * The order itself lives in the ticket's `state`, which the setters here change or replace.
 */
import { ORDER_LABEL_MAX } from '@kavru/domain/input-limits';
import { useRef, useState } from 'react';
import { useApiData } from '../../api/api-data.ts';
import { cafeApi } from '../../api/calls/cafe-api.ts';
import type { Product } from '../../api/records/catalogue.ts';
import type { OrderMode, ParkedBasket } from '../../api/records/sales.ts';
import { translate } from '../../language/translate.ts';
import type { CafeOrderInputs } from '../../selling/cafe/cafe-controller.ts';
import type { SessionTable } from '../../selling/cafe/order-session.ts';
import { FRESH_ORDER } from '../../selling/cafe/stored-order.ts';
import { usePoll } from '../../ui/use-poll.ts';
import { canServeSessionCheck } from './check-rules.ts';
import { orderPayment } from './order-payment.ts';
import { useChoices } from './use-choices.ts';
import { useMenuLease } from './use-menu-lease.ts';
import { useOrderMenu } from './use-order-menu.ts';
import { useOrderRequests } from './use-order-requests.ts';
import { useOrderTicket } from './use-order-ticket.ts';
import { useSending } from './use-sending.ts';

const OPEN_ORDERS_POLL_MS = 20_000;

/**
 * Taken from what the hook returns, so a field added there reaches the components without a second
 * declaration.
 */
export type OrderController = ReturnType<typeof useCafeOrder>;

/** The café's half of the selling screen. The components of the café and of table service only draw it. */
export function useCafeOrder(inputs: CafeOrderInputs) {
  const { me, basket, setBasket, resetTicket, toast, paying } = inputs;
  const open = useApiData(() => cafeApi.orders('open'));
  usePoll(open.reload, OPEN_ORDERS_POLL_MS);
  const [ordersDialog, setOrdersDialog] = useState(false);

  const menu = useOrderMenu(inputs);
  const choices = useChoices(inputs, menu);
  const ticket = useOrderTicket(inputs, menu);
  const requests = useOrderRequests(inputs, ticket, menu);
  // Written on each drawing, so that `useSending` can look up whether a picker is open now, not
  // when its callback was made.
  const choosing = useRef(false);
  choosing.current = choices.picker !== null || choices.comboPicker !== null;
  const sending = useSending(inputs, ticket, requests, { choosing, reloadOrders: open.reload });
  // The three named parts stay inside: `order` is spread into the result, and components are to
  // change it through the setters below.
  const { state, latestBasket: _latestBasket, putOnTicket: _putOnTicket, ...order } = ticket;
  const { busy, error, setError } = requests;
  const mayServeTable = canServeSessionCheck(order, me);
  // Wanted while a ticket or order is under way, also with an empty basket, as during a payment or
  // a running request.
  useMenuLease(inputs, menu, basket.length > 0 || Boolean(order.editing || order.adding || paying || busy));

  return {
    enabled: true,
    me,
    basket,
    setBasket,
    resetTicket,
    ...menu,
    ...choices,
    /** Every tile of a colleague's check is disabled, but a scanner needs none. */
    onTap(product: Product): boolean {
      // Stands after `...choices` and so replaces its `onTap`; moved above that spread, the check
      // would be lost.
      if (mayServeTable) return choices.onTap(product);
      const name = order.table?.serverName?.trim() || '—';
      toast(translate('Table servie par {name} : lecture seule.', { name }), 'bad');
      return true;
    },
    ...order,
    ...sending,
    sendable: sending.somethingToSend && !sending.moneyFields && mayServeTable && busy === null,
    ...orderPayment(inputs, ticket, requests),
    busy,
    error,
    setError,
    setMode: (mode: OrderMode) => state.change({ mode }),
    // Cut here to the longest label allowed, whatever the field lets through.
    setLabel: (label: string) => state.change({ label: label.slice(0, ORDER_LABEL_MAX) }),
    setTable: (table: SessionTable) => state.change({ table }),
    returnToTable(parked: NonNullable<ParkedBasket['table']>): void {
      const { staffId, displayName } = me.staff;
      const table = { ...parked, serverStaffId: staffId, serverName: displayName };
      // Starts from `FRESH_ORDER`, so nothing of an earlier order clings to the table. With the
      // present waiter as its server, `setLeftTableAside` will not park it again for the same
      // person.
      state.replace({ ...FRESH_ORDER, label: parked.label, table });
    },
    chosenDraftId: state.session.openDraftId ?? null,
    mayServeTable,
    openOrders: open.data?.orders ?? [],
    reloadOrders: open.reload,
    ordersDialog,
    setOrdersDialog,
    reset(): void {
      state.replace(FRESH_ORDER);
      choices.forgetAwaitedDishes();
      requests.forget();
      // Otherwise the last customer's refusal would stand under the next order.
      setError(null);
    },
    // Only hides what is open: the order, the basket and a request under way are left as they are.
    closeDialogs(): void {
      choices.setPicker(null);
      choices.setComboPicker(null);
      sending.setReasonPrompt(false);
      sending.setVoidPrompt(false);
      setOrdersDialog(false);
    },
  };
}
