import { useState } from 'react';
import { cafeApi } from '../../api/calls/cafe-api.ts';
import type { OrderDetail } from '../../api/records/cafe.ts';
import { ApiError } from '../../api/request.ts';
import { translate } from '../../language/translate.ts';
import type { CafeOrderInputs } from '../../selling/cafe/cafe-controller.ts';
import type { EditedOrder, SessionState } from '../../selling/cafe/order-session.ts';
import { FRESH_ORDER } from '../../selling/cafe/stored-order.ts';
import { currentRevisionOf, ticketOfOrder, withTypedDishes } from './order-to-basket.ts';
import type { OrderMenu } from './use-order-menu.ts';

/** Which courses of a check the kitchen was asked for, and which still wait. */
export type CheckCourses = Omit<NonNullable<OrderDetail['restaurant']>, 'serverName'>;

type TypedOver = Pick<EditedOrder, 'loadedQty'>;

/** Puts what the engine has of an order on the ticket, and keeps up with it. */
export function useShownOrder(
  { me, setBasket }: CafeOrderInputs,
  state: SessionState,
  { productById }: OrderMenu,
) {
  const [courses, setCourses] = useState<CheckCourses | null>(null);

  function putOnTicket(
    sent: Parameters<typeof ticketOfOrder>[0],
    serverName?: string | null,
    typedOver?: TypedOver,
  ): void {
    const loaded = ticketOfOrder(sent, productById, serverName);
    // Nothing can be added to a paid order by changing it.
    const sentBefore = loaded.session.editing?.status === 'open' ? typedOver?.loadedQty : undefined;
    setBasket((typed) => (sentBefore ? withTypedDishes(loaded.basket, typed, sentBefore) : loaded.basket));
    state.replace(loaded.session);
  }

  /** What was typed over an earlier state of the order, `typedOver`, stays. */
  function showOrder(detail: OrderDetail, typedOver?: TypedOver): void {
    const { order, restaurant = null } = detail;
    if (order.status === 'cancelled')
      throw new ApiError(409, 'cafe_order_not_open', 'the order is cancelled');
    putOnTicket({ order, revision: currentRevisionOf(detail) }, restaurant?.serverName, typedOver);
    setCourses(restaurant);
  }

  /**
   * The order is no longer what it was when it came onto the ticket. What was typed here stays, unless the change is this
   * till's own, whose answer got lost: it may hold the same dishes. Answers with what there is to say.
   */
  async function catchUp(edited: EditedOrder, isOwn: (requestId: string) => boolean): Promise<string | null> {
    const detail = await cafeApi.order(edited.orderId);
    const { currentRevision, status } = detail.order;
    const isUnheard = detail.revisions.some(
      ({ revision, requestId }) => revision > edited.baseRevision && isOwn(requestId),
    );
    const { table } = state.latest();
    if (!table || edited.status === 'paid' || status === 'open') {
      if (currentRevision !== edited.baseRevision) showOrder(detail, isUnheard ? undefined : edited);
      if (!table || !detail.holderPrefix) return null;
      return translate(
        "L'addition est passée à la caisse {till}. Touchez la table dans la salle pour la reprendre : votre saisie reste sur le ticket.",
        { till: detail.holderPrefix },
      );
    }
    // The table has paid, or joined another one.
    const { staffId, displayName } = me.staff;
    setBasket((typed) => (isUnheard ? [] : withTypedDishes([], typed, edited.loadedQty ?? {})));
    state.replace({
      ...FRESH_ORDER,
      label: table.label,
      table: { ...table, serverStaffId: staffId, serverName: displayName },
    });
    return translate("L'addition N° {n} est close : ce qui n'était pas envoyé en commence une nouvelle.", {
      n: edited.orderNumber,
    });
  }

  return { courses, setCourses, putOnTicket, showOrder, catchUp };
}
