import type { SaleLineRequest } from '@kavru/checkout-engine/basket/requests';
import type { OrderWrite } from '@kavru/checkout-engine/cafe-orders/order-write';
import type { ReviseOrder } from '@kavru/checkout-engine/cafe-orders/revise-request';
import type { KitchenRoute } from '@kavru/checkout-engine/kitchen/routing/station-routes';
import { currentRevisionOf, loadOrder } from '@kavru/checkout-engine/order-book/order-records';
import { newId } from '@kavru/domain/ids-and-hashes';
import { addProduct } from './catalogue.ts';
import { insertRow } from './rows.ts';
import { cash, openSellingShop } from './selling-shop.ts';

/** Price and course of each dish. Every dish has a category of its own name. */
const MENU = {
  coffee: ['12.00', 0],
  salad: ['35.00', 1],
  tajine: ['85.50', 2],
  fish: ['3.33', 2],
  cake: ['30.00', 3],
} as const;

export type RestaurantShop = ReturnType<typeof openRestaurant>;

/** A restaurant with an open shift, the tables "T1" and "T2" in its one area, and the menu above. The owner serves. */
export function openRestaurant(currency?: string) {
  const shop = openSellingShop({}, currency);
  const { engine, db, tenantId, owner } = shop;
  engine.setCafeSetting({ ...owner, enabled: true });
  engine.setRestaurantSetting({ ...owner, enabled: true, coversPrompt: 'optional' });
  for (const [dish, [price, course]] of Object.entries(MENU)) {
    insertRow(db, 'category', { category_id: dish, tenant_id: tenantId, name_fr: dish });
    addProduct(shop, dish, { unitPrice: currency ? price.replace('.', '') : price, category_id: dish });
    engine.setCategoryCourse({ ...owner, categoryId: dish, course });
  }
  const { areaId } = engine.listFloor(tenantId).areas[0]!;
  const table = { ...owner, areaId, seats: 4, shape: 'square', x: 0, y: 0, w: 1, h: 1 } as const;
  const [t1, t2] = ['T1', 'T2'].map((label, x) => engine.saveTable({ ...table, label, x }).tableId) as [
    string,
    string,
  ];

  /** The start of a new request about a check. */
  const on = (orderId: string, staff = owner) => ({
    ...staff,
    deviceEpoch: shop.device.deviceEpoch,
    orderId,
    requestId: newId(),
  });
  const check = (orderId: string) => loadOrder(db, tenantId, orderId);
  const current = (orderId: string) => currentRevisionOf(db, check(orderId));
  const revise = (orderId: string, lines: SaleLineRequest[], more: Partial<ReviseOrder> = {}) =>
    engine.reviseCafeOrder({
      ...on(orderId),
      mode: 'sur_place',
      baseRevision: check(orderId).currentRevision,
      lines,
      ...more,
    });
  /** The first line of that dish, or so much of it. */
  const item = (orderId: string, dish: string, quantity?: string) => {
    const { input } = current(orderId).lines.find((line) => line.input.productId === dish)!;
    return { cafeLineId: input.cafeLineId, quantity: quantity ?? input.quantity };
  };

  return {
    ...shop,
    areaId,
    t1,
    t2,
    /** All that a new table needs but its label. */
    table,
    on,
    check,
    current,
    revise,
    item,
    /** Opens a check and gives its id. */
    seat(
      lines: SaleLineRequest[],
      { tableId = t1, covers = 2 as number | null, staff = owner } = {},
    ): string {
      const request = {
        ...on('', staff),
        mode: 'sur_place',
        lines,
        restaurant: { tableId, covers },
      } as const;
      return engine.sendCafeOrder(request).order.orderId;
    },
    orderMore: (orderId: string, ...more: SaleLineRequest[]): OrderWrite =>
      revise(orderId, [...current(orderId).lines.map((line) => line.input), ...more]),
    /** Splits a dish off, and gives the new check's id. */
    splitOff: (orderId: string, dish: string, quantity?: string): string =>
      engine.splitCheck({ ...on(orderId), items: [item(orderId, dish, quantity)] }).to.order.orderId,
    pay(cafeOrderId: string) {
      const { total } = engine.quoteCafeOrder(tenantId, cafeOrderId);
      const tenders = Number(total) === 0 ? [] : [cash(total)];
      return shop.sell([], tenders, { cafeOrderId, cafeOrderRevision: check(cafeOrderId).currentRevision });
    },
    routeKitchen(route: KitchenRoute): void {
      engine.setKdsSetting({ ...on(''), enabled: true });
      engine.setKdsStationRoute({ ...on(''), station: 'cuisine', route });
    },
    /** Pairs a tablet of the kitchen, and gives what each of its requests begins with. */
    pairTablet(stations: string[]) {
      const manager = on('');
      const { code } = engine.issueKdsPairingCode({ ...manager, kind: 'kitchen', stations, label: 'Chaud' });
      const { screenId } = engine.pairKdsScreen({ ...manager, code });
      engine.confirmKdsScreen({ ...manager, screenId, addresses: [] });
      return { ...manager, screen: { tenantId, screenId } };
    },
    /** The details of the audit events of one action, oldest first. */
    audited: (action: string): unknown[] =>
      db
        .all<{ detail: string }>('SELECT detail FROM audit_event WHERE action = ? ORDER BY seq', action)
        .map(({ detail }) => JSON.parse(detail)),
  };
}
