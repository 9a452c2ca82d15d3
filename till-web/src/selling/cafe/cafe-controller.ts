import { type ReactNode, useEffect, useEffectEvent } from 'react';
import type { Category, Product } from '../../api/records/catalogue.ts';
import type {
  CheckoutAnswer,
  Discount,
  OrderMode,
  ParkedBasket,
  PricedLine,
  SaleLineRequest,
} from '../../api/records/sales.ts';
import type { SessionSummary } from '../../api/records/session.ts';
import type { BasketLine } from '../../basket/basket.ts';
import type { TicketEntry } from '../../basket/combos.ts';
import { hasCafeFields, type OptionGroup, type OptionMenu } from '../../basket/options.ts';
import type { CafePayment, PaymentDialogProps } from '../../checkout/payment-props.ts';
import { translate } from '../../language/translate.ts';
import type { ButtonProps } from '../../ui/buttons/button.tsx';
import type { ShowToast } from '../../ui/toasts.tsx';
import type { Ticket } from '../ticket/use-ticket.ts';
import { forgetOrderSession, readOrderSession } from './stored-order.ts';

/** A payment that the café opens by itself, for an order that the kitchen already has. */
export interface PickupPayment {
  total: string;
  payment: Extract<CafePayment, { kind: 'pickup' }>;
}

interface CafeMenu extends OptionMenu {
  /** Products that are only cooked with: the till does not sell them. */
  ingredientIds?: readonly string[];
}

/** Options, note and combo of a line that comes back from a parked basket. */
export type FieldsFromInput = (
  request: SaleLineRequest,
) => Pick<BasketLine, 'modifiers' | 'kitchenNote' | 'combo'>;

/** What the selling screen hands to the café. */
export interface CafeOrderInputs {
  me: SessionSummary;
  basket: readonly BasketLine[];
  setBasket: Ticket['setBasket'];
  /** Absent until the catalogue is loaded. */
  products: readonly Product[] | undefined;
  categories: readonly Category[] | undefined;
  basketDiscount: Discount | null;
  draftId: string | null;
  resetTicket: () => void;
  /** Asked before the ticket goes to the kitchen as a new order. */
  turnsOutPaid: () => Promise<boolean>;
  openPickupPayment: (payment: PickupPayment) => void;
  toast: ShowToast;
  /** Whether a payment dialog is open. */
  paying: boolean;
  /** Leaves the selling screen after a table's order went to the kitchen. */
  onCheckSent: () => void;
}

/** For the button that sends the ticket: pressed before the last article is on it, it waits for that. */
export type SendButtonProps = Pick<ButtonProps, 'disabled' | 'loading' | 'onClick'>;

/** What the café shows on the selling screen, place by place. An absent one leaves its place to the screen. */
export interface CafeSlots {
  /** Above the catalogue: what ran out, what does not reach the kitchen. */
  banners?: ReactNode;
  /** Beside the search field: sold-out mode, losses, production. */
  tools?: ReactNode;
  /** Among the category chips. */
  combosChip?: ReactNode;
  /** In place of the products while combos are shown. */
  combos?: (disabled: boolean) => ReactNode;
  /** Around a product's tile. */
  tile?: (product: Product, tile: ReactNode) => ReactNode;
  /** In the ticket's head, on a telephone: gives it more or less of the screen. */
  ticketSize?: ReactNode;
  /** Above the lines of the ticket: what the ticket is, with the café's dialogs. */
  order?: ReactNode;
  /** A combo on the ticket, with what the engine said about each of its lines. */
  combo?: (
    entry: Extract<TicketEntry, { kind: 'combo' }>,
    priced: (line: BasketLine) => PricedLine | undefined,
  ) => ReactNode;
  /** The chosen options and the note of a line. */
  lineOptions?: (line: BasketLine) => ReactNode;
  /** When the line is served, at a table. */
  course?: (line: BasketLine) => ReactNode;
  /** Above the payment: sends the ticket to the kitchen. */
  send?: (sendButton: SendButtonProps) => ReactNode;
  /** Takes the money for an order from the list, where customers collect points. */
  listedOrderPayment?: (order: PaymentDialogProps) => ReactNode;
  /** On the screen after the sale. */
  orderDone?: (order: NonNullable<CheckoutAnswer['order']>) => ReactNode;
}

/** The café's part in the selling screen: it may take over a touch or a payment, and says what the ticket is. */
export interface CafeController {
  enabled: boolean;
  menu: CafeMenu | null;
  reloadMenu: () => void;
  showCombos: boolean;
  setShowCombos: (shown: boolean) => void;
  groupsFor: (productId: string) => readonly OptionGroup[];
  /** Opens the dialog with the options and the note of a line. */
  openOptions: (line: BasketLine) => void;
  /** Fails when the menu cannot be had: without it every option would look like one that has left the menu. */
  parkedLineReader: () => Promise<FieldsFromInput>;
  /** True when the café dealt with the touch of a product. */
  onTap: (product: Product) => boolean;
  /** The dishes that were touched and come onto the ticket with the menu. */
  awaitedDishes: number;
  /** How many dishes were touched or scanned that cannot be had. */
  refusedDishes: number;
  /** Whether the kitchen can be sent the ticket as it is. */
  sendable: boolean;
  send: () => void;
  /** True when the café dealt with the wish to pay. */
  interceptPay: () => boolean;
  payNow: CafePayment | null;
  /** Gives the open payment of an order its present total. */
  quoteAgain: (payment: PickupPayment['payment']) => void;
  table: { tableId: string; covers: number | null } | null;
  /** Puts a parked order back on its table. */
  returnToTable: (table: NonNullable<ParkedBasket['table']>) => void;
  /** The parked order of a table that was touched on the floor, until it is on the ticket. */
  chosenDraftId: string | null;
  /** Whether the signed-in person may serve the open table; true without one. */
  mayServeTable: boolean;
  /** The name of the order on the ticket; empty when it has none. */
  label: string;
  setLabel: (label: string) => void;
  /** Absent outside a café. */
  mode?: OrderMode;
  setMode: (mode: OrderMode) => void;
  /** The order that the ticket changes, or adds to. */
  editing: { orderId: string; baseRevision: number; status: 'open' | 'paid' } | null;
  /** Whether the ticket has something that the kitchen has not been told. */
  changed: boolean;
  adding: { orderId: string } | null;
  busy: 'send' | 'pay' | null;
  reloadOrders: () => void;
  reset: () => void;
  /** Whatever was being asked when the ticket was paid. */
  closeDialogs: () => void;
  slots: CafeSlots;
}

/** A till without the café pack. */
const CAFE_OFF: CafeController = {
  enabled: false,
  menu: null,
  reloadMenu() {},
  showCombos: false,
  setShowCombos() {},
  groupsFor: () => [],
  openOptions() {},
  parkedLineReader: async () => () => ({}),
  onTap: () => false,
  awaitedDishes: 0,
  refusedDishes: 0,
  sendable: false,
  send() {},
  interceptPay: () => false,
  payNow: null,
  quoteAgain() {},
  table: null,
  returnToTable() {},
  chosenDraftId: null,
  mayServeTable: true,
  label: '',
  setLabel() {},
  setMode() {},
  editing: null,
  changed: false,
  adding: null,
  busy: null,
  reloadOrders() {},
  reset() {},
  closeDialogs() {},
  slots: {},
};

/** A selling screen keeps the one that it began with. */
export type UseCafe = (inputs: CafeOrderInputs) => CafeController;

/** Without the pack, what the café left on the ticket can be neither shown nor sold. */
export function useNoCafe({ basket, resetTicket, toast }: CafeOrderInputs): CafeController {
  const dropCafeTicket = useEffectEvent(() => {
    const { editing, adding, unansweredSend } = readOrderSession();
    if (!basket.some(hasCafeFields) && !editing && !adding && !unansweredSend) return;
    forgetOrderSession();
    resetTicket();
    toast(translate('Le panier café a été vidé (pack café désactivé)'), 'bad');
  });
  useEffect(() => dropCafeTicket(), []);
  return CAFE_OFF;
}
