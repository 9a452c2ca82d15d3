import type { OutletKind } from '@kavru/checkout-engine/locale/outlet-kind';

// What the cloud says about the shop's outlets. The till passes it on to the screens as it came.

export interface CloudOutlet {
  outletId: string;
  name: string;
  kind?: OutletKind;
}

export interface OutletWithTills extends CloudOutlet {
  registers: {
    registerId: string;
    deviceId: string;
    lastSeenAt: string | null;
    pending: number | null;
    revoked: boolean;
  }[];
}

export interface JoinCode {
  code: string;
  expiresAt: string;
}

export interface OutletOverride {
  outletId: string;
  productId: string;
  /** Null for the shop's price. */
  unitPrice: string | null;
  listed: boolean;
  updatedBy: string | null;
  updatedAt: string;
}

/** A sale of another till. */
export interface RemoteSale {
  saleId: string;
  receiptNumber: string | null;
  postedAt?: string | null;
  businessDate: string;
  registerId: string;
  total: string;
  receivableAmount: string;
  lines: {
    lineId: string;
    productId: string;
    quantity: string;
    unitPrice: string;
    lineTotal: string;
    /** On whichever till it came back. */
    returnedQuantity: string;
  }[];
}

/** Says what an answer of the cloud holds, and checks nothing. Only for what the till does not act on itself. */
export function passedOn<Answer>(answer: unknown): Answer {
  return answer as Answer;
}
