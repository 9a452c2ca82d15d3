import type { TenderMethod } from '@kavru/domain/payment-methods';
import type { ReactNode } from 'react';
import type { DisplayMethod } from '../api/records/customer-display.ts';
import type { CheckoutAnswer, Discount, OrderMode, SaleLineRequest } from '../api/records/sales.ts';

// What the payment dialog and the screens that open it agree on.

/** How the way to pay is named to a customer who looks on. */
export const SHOWN_METHODS: Record<TenderMethod, DisplayMethod> = {
  cash: 'cash',
  external_terminal: 'card',
  credit: 'credit',
  cheque: 'cheque',
  bank_transfer: 'transfer',
  mobile_money: 'mobile',
  loyalty: 'mixed',
};

/** The sale, as the screen after it shows it. */
export interface PaidTicket extends CheckoutAnswer {
  /** The guests who shared the bill have their change already. */
  changeHandedOver?: boolean;
}

/** What a payment is for, when it is for a café order. */
export type CafePayment =
  | { kind: 'now'; mode: OrderMode; label: string | null }
  | { kind: 'pickup'; orderId: string; revision: number; orderNumber: string | number }
  | { kind: 'addition'; orderId: string; baseRevision: number; orderNumber?: string | number };

export interface PaymentDialogProps {
  /** Stays the same while the same ticket or order is to be paid, over closed dialogs and reloaded pages. */
  ticketKey: string;
  /** The amount to pay: the engine's total of exactly these lines. */
  total: string;
  /** Empty when an order is paid that the kitchen already has. */
  lines: readonly SaleLineRequest[];
  basketDiscount: Discount | null;
  draftId: string | null;
  loyaltyCustomerId: string | null;
  priceCustomerId: string | null;
  /** Whose account is meant when nobody says otherwise. */
  ticketCustomerId?: string | undefined;
  cafe: CafePayment | null;
  /** Offers to divide the bill of a table. */
  divide?: { covers: number | null };
  /** Who collects the points, where no ticket shows it. */
  customerRow?: ReactNode;
  onClose: () => void;
  onPaid: (answer: PaidTicket) => void;
  /** The engine refused the payment of `total`: a price may have changed since the quote. */
  onTotalOutdated?: () => void;
  /** `null` during a payment of several parts. */
  onMethodChange?: (method: DisplayMethod | null) => void;
}
