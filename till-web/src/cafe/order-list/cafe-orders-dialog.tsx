/*
 * Shows open and paid orders under tabs, with the kitchen panel as a third. Both lists are loaded
 * together and reloaded together after a change, before the caller is told. The rows receive the
 * caller's own actions with onChanged, onCancel and onRefund replaced, so that cancelling and
 * refunding open dialogs beside the main one. Closing either of these reloads the lists as well.
 * Within a list, all rows share one action runner and one place for its refusal.
 */
import { useState } from 'react';
import { useApiData } from '../../api/api-data.ts';
import { cafeApi } from '../../api/calls/cafe-api.ts';
import type { ListedOrder } from '../../api/records/cafe.ts';
import { useSession } from '../../api/session.ts';
import { currencyUnit } from '../../format/locale.ts';
import { formatDecimal, fromMinorUnits, toMinorUnits } from '../../format/money.ts';
import { translate } from '../../language/translate.ts';
import { Modal } from '../../ui/dialogs/dialogs.tsx';
import { LoadState } from '../../ui/load-state.tsx';
import { Alert, EmptyState } from '../../ui/notices.tsx';
import { useActions } from '../../ui/sending/use-actions.ts';
import { Tabs } from '../../ui/tabs.tsx';
import { isStillWaitedFor, PAID_ORDERS_LISTED } from '../kitchen/kitchen-orders.ts';
import { KitchenPanel } from '../kitchen/kitchen-panel.tsx';
import { amountToPay } from '../order/order-payment.ts';
import { CancelOrderDialog } from './cancel-order-dialog.tsx';
import { type OrderActions, OrderRow, type TicketActions } from './order-row.tsx';
import { RefundOrderDialog } from './refund-order-dialog.tsx';

/** The tabs stay in their place however long their lists are. */
const HEIGHT = 740;

/**
 * The names 'open' and 'paid' are also the keys of the loaded lists, which are indexed with the
 * tab directly.
 */
type Tab = 'open' | 'paid' | 'kitchen';

export interface CafeOrdersDialogProps extends TicketActions {
  /**
   * Read only when the dialog mounts; later the tab follows the user.
   */
  initialTab?: Tab;
  /** A paid order of any day, whose refund opens at once. */
  focusOrderId?: string;
  onChanged?: () => void;
  onCancelled?: (orderId: string) => void;
  onClose: () => void;
}

/**
 * Both requests run side by side, and if one fails the whole load fails, so neither list is ever
 * shown without the other being current.
 */
async function loadOrders(businessDate: string, focusOrderId: string | undefined) {
  const [open, paid] = await Promise.all([
    cafeApi.orders('open'),
    cafeApi.orders('paid', PAID_ORDERS_LISTED),
  ]);
  // The focused order stays listed even when it is no longer waited for, provided it is among the
  // paid orders that the server returned.
  const isListed = (order: ListedOrder) =>
    isStillWaitedFor(order, businessDate) || order.orderId === focusOrderId;
  return { open: open.orders, paid: paid.orders.filter(isListed) };
}

/** The orders that wait for their payment, those that were paid today, and the kitchen. */
export function CafeOrdersDialog(props: CafeOrdersDialogProps) {
  const { initialTab = 'open', focusOrderId, onChanged, onCancelled, onClose } = props;
  const { businessDate } = useSession().me;
  const [tab, setTab] = useState(initialTab);
  const lists = useApiData(() => loadOrders(businessDate, focusOrderId), [businessDate, focusOrderId]);
  // A copy from the moment of the touch. The cancel dialog prefers the order with the same id from
  // the reloaded open list and falls back on this copy once the order has left that list.
  const [cancelling, setCancelling] = useState<ListedOrder | null>(null);
  // Holds only an id, so the refund can open before the lists have loaded and for an order that
  // they do not contain. A later change of focusOrderId does not open it again.
  const [refunding, setRefunding] = useState(focusOrderId ?? null);

  // The reload is awaited first, so the caller hears of the change when the lists here are already
  // up to date.
  async function changed(): Promise<void> {
    await lists.reload();
    onChanged?.();
  }
  // Also when it was given up: its answer may have got lost.
  function closeUndoing(): void {
    // One handler closes both dialogs, so it clears both states; the one that was not open is null
    // already.
    setCancelling(null);
    setRefunding(null);
    void changed();
  }

  // Without loaded orders the tab shows its bare name, so a count of 0 appears only for a list
  // known to be empty.
  const counted = (name: string, orders?: readonly ListedOrder[]) =>
    orders ? `${name} (${orders.length})` : name;
  return (
    <>
      <Modal title={translate('Commandes')} width={640} height={HEIGHT} onClose={onClose}>
        <Tabs<Tab>
          label={translate('Commandes')}
          value={tab}
          onChange={setTab}
          tabs={[
            { value: 'open', label: counted(translate('Ouvertes'), lists.data?.open) },
            { value: 'paid', label: counted(translate('Payées'), lists.data?.paid) },
            { value: 'kitchen', label: translate('Cuisine') },
          ]}
        >
          {tab === 'kitchen' ? (
            <KitchenPanel onChanged={changed} />
          ) : (
            <>
              <LoadState data={lists.data} error={lists.error} />
              {lists.data && (
                <OrderList
                  tab={tab}
                  orders={lists.data[tab]}
                  actions={{ ...props, onChanged: changed, onCancel: setCancelling, onRefund: setRefunding }}
                />
              )}
            </>
          )}
        </Tabs>
      </Modal>
      {cancelling && (
        <CancelOrderDialog
          order={lists.data?.open.find(({ orderId }) => orderId === cancelling.orderId) ?? cancelling}
          onStale={lists.reload}
          onCancelled={() => onCancelled?.(cancelling.orderId)}
          onClose={closeUndoing}
        />
      )}
      {refunding && <RefundOrderDialog orderId={refunding} onClose={closeUndoing} />}
    </>
  );
}

function OrderList({
  tab,
  orders,
  actions,
}: {
  tab: Tab;
  orders: readonly ListedOrder[];
  actions: OrderActions;
}) {
  // The refusal is taken out and shown once above the list; the rows get the rest of the runner.
  // Because they share it, each row can tell that an action is running on another.
  const { refusal, ...runner } = useActions();
  // A single order with a prefix or a replica mark is enough to bring the total below the open
  // list.
  const severalTills = orders.some((order) => order.orderPrefix || order.replicaOf);
  return (
    <>
      {refusal && <Alert className="sticky top-0 z-10 mb-2">{refusal}</Alert>}
      {orders.length === 0 && (
        <EmptyState
          title={
            tab === 'open'
              ? translate('Aucune commande ouverte')
              : translate("Aucune commande payée aujourd'hui")
          }
        />
      )}
      <ul className="-mt-2 divide-y divide-line">
        {orders.map((order) => (
          <OrderRow key={order.orderId} order={order} actions={actions} runner={runner} />
        ))}
      </ul>
      {tab === 'open' && severalTills && (
        <p className="border-line border-t pt-3 text-end font-semibold">
          {translate("En attente d'encaissement : {amount} {currency}", {
            amount: formatDecimal(openChecksTotal(orders)),
            currency: currencyUnit(),
          })}
        </p>
      )}
    </>
  );
}

/** What the open orders will bring. An amount that another till wrote in a strange form is left out. */
function openChecksTotal(orders: readonly Pick<ListedOrder, 'status' | 'payable' | 'total'>[]): string {
  // Orders with another status are skipped, so the sum stays right even if the list holds more
  // than open ones.
  const amounts = orders.filter((order) => order.status === 'open').map(amountToPay);
  // Accepts an optional minus, digits and at most two decimals after a point: "12.50" and "7"
  // pass, "12,50", "1e3" and "12.505" do not. What fails is left out before toMinorUnits sees it.
  const readable = amounts.filter((amount) => /^-?[0-9]+(?:\.[0-9]{1,2})?$/.test(amount));
  // Adds whole minor units as bigint, so no rounding error builds up over many orders. The
  // starting 0n also makes an empty list give zero instead of an exception from reduce.
  return fromMinorUnits(readable.reduce((sum, amount) => sum + toMinorUnits(amount), 0n));
}
