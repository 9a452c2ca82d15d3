import type { Answer, Body, Item } from '../routes.ts';

/** One article as the till asks for it; prices are the engine's business. */
export type SaleLineRequest = Item<Body<'POST /api/quote'>['lines']>;
export type Discount = NonNullable<SaleLineRequest['discount']>;

/** Has one line for each line asked, in the same order. */
export type Quote = Answer<'POST /api/quote'>;
export type PricedLine = Item<Quote['lines']>;

/** Its `checkoutId` is minted once for each payment and kept on every retry, so that no sale is booked twice. */
export type CheckoutRequest = Body<'POST /api/checkout'>;
export type TenderRequest = Item<CheckoutRequest['tenders']>;
export type CheckoutAnswer = Answer<'POST /api/checkout'>;

export type Sale = CheckoutAnswer['sale'];
export type Tender = Item<Sale['tenders']>;
export type Tip = NonNullable<Sale['tip']>;
export type OrderMode = NonNullable<Sale['orderMode']>;

export type SaleSummary = Item<Answer<'GET /api/sales'>>;
export type SaleDetail = Answer<'GET /api/sales/:saleId'>;
/** A sold line with what its product is called today. */
export type SaleDetailLine = Item<SaleDetail['sale']['lines']>;
/** A sale of another till of the shop, as the cloud knows it. */
export type RemoteSale = Item<Answer<'GET /api/multi/remote-sales'>['sales']>;

export type ParkBasketRequest = Body<'POST /api/drafts'>;
export type ParkedBasket = Item<Answer<'GET /api/drafts'>['drafts']>;
