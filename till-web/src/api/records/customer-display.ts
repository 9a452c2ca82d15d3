// What the selling screen tells a customer display. Nothing in it says who the customer is.

export type DisplayMethod = 'cash' | 'card' | 'cheque' | 'transfer' | 'credit' | 'mobile' | 'mixed';
export type SecondLanguage = 'ar' | 'en';

export interface DisplayProduct {
  name: string;
  nameAr: string | null;
  unit: string;
  image: string | null;
}

export interface FeaturedProduct extends DisplayProduct {
  price: string;
}

/** Here and in the basket, an amount is the empty text while the engine has not said it. */
export interface DisplayLine extends DisplayProduct {
  key: string;
  quantity: string;
  unitLabel?: string;
  unitPrice: string;
  lineTotal: string;
  saving: string | null;
  promotionName: string | null;
}

export interface BasketState {
  phase: 'basket' | 'paying';
  lines: readonly DisplayLine[];
  itemCount: number;
  /** Some unit prices do not hold the tax that the totals do. */
  taxAdded?: boolean;
  subtotal: string;
  taxTotal: string;
  total: string;
  saving: string | null;
  /** Null too during a payment of several parts. */
  method: DisplayMethod | null;
}

export interface PaidState {
  phase: 'paid';
  total: string;
  paid: string;
  change: string;
  receiptNumber: string | null;
  method: DisplayMethod;
}

export type DisplayState = { phase: 'idle' } | BasketState | PaidState;

export const IDLE: DisplayState = { phase: 'idle' };

/** What a shop in Morocco would say is left out. */
export interface DisplayContext {
  storeName?: string;
  storeAddress?: string | null;
  accepts?: readonly DisplayMethod[];
  message?: string | null;
  featured?: readonly FeaturedProduct[];
  currency?: string;
  second?: SecondLanguage;
  /** What a buyer's registration number is called. */
  buyerId?: string;
}

export type DisplayListener = (state: DisplayState, context: DisplayContext) => void;

/** Tells the listener every state, until the returned function is called. */
export type DisplaySource = (listener: DisplayListener) => () => void;
