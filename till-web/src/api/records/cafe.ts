import type { Answer, Body, Item } from '../routes.ts';

export type CafeMenuAnswer = Answer<'GET /api/cafe/menu'>;
export type MenuGroup = Item<CafeMenuAnswer['groups']>;
export type Combo = Item<CafeMenuAnswer['combos']>;
export type ComboSlot = Item<Combo['slots']>;
/** What the café knows of a product beside the catalogue: allergens, station, options, whether it ran out. */
export type CafeProductSettings = Item<CafeMenuAnswer['products']>;
/** An ingredient that ran out, with what is made of it. */
export type Depletion = Item<CafeMenuAnswer['depletion']>;

export type ListedOrder = Item<Answer<'GET /api/cafe/orders'>['orders']>;
export type OrderDetail = Answer<'GET /api/cafe/orders/:orderId'>;
export type CafeOrder = OrderDetail['order'];
export type OrderRevision = Item<OrderDetail['revisions']>;
export type RevisionLine = Item<OrderRevision['lines']>;
export type OrderSale = Item<OrderDetail['sales']>;
/** What a send or a revision answers. Only the latter may tell of a changed price. */
export type SentOrder = Answer<'POST /api/cafe/orders'> & { readonly priceChanged?: boolean };
export type ReviseRequest = Body<'POST /api/cafe/orders/:orderId/revise'>;
export type CafeRefundRequest = Body<'POST /api/cafe/orders/:orderId/refund-approval'>['request'];
export type CafeRefundAnswer = Answer<'POST /api/cafe/orders/:orderId/refund'>;

export type KitchenTicket = Item<OrderDetail['tickets']>;
/** How far one station is with an order. */
export type StationStatus = Item<OrderDetail['kitchenStatus']>;
export type KitchenView = Answer<'GET /api/cafe/kitchen'>;
export type AttentionItem = Item<Answer<'GET /api/print-jobs'>['kitchenAttention']>;
export type KitchenScreensReport = NonNullable<Answer<'GET /api/print-jobs'>['kitchenScreens']>;

type StationsView = Answer<'GET /api/cafe/stations'>;
export type Station = Item<StationsView['stations']>;
