import type { ReturnReasonCode } from '@kavru/domain/payment-methods';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import type { Product } from '../../api/records/catalogue.ts';
import type { ExchangeAmounts, ExchangeRequest, ReturnLineRequest } from '../../api/records/returns.ts';
import type { SaleDetail, SaleLineRequest, TenderRequest } from '../../api/records/sales.ts';
import type { LineModifier } from '../../basket/basket.ts';
import { toRequestLine } from '../../basket/options.ts';
import {
  decimalToSend,
  fromMinorUnits,
  isDecimalInput,
  isZeroDecimal,
  toMinorUnits,
} from '../../format/money.ts';
import { unpreparedLineIds } from '../return-reasons.tsx';

/** Everything that was typed and chosen for one exchange. Quantities and amounts are texts until they are sent. */
export interface ExchangeDraft {
  /** By line of the sale, in the order in which the lines were first touched. */
  returned: ReadonlyMap<string, ReturnedLine>;
  notPrepared: ReadonlyMap<string, boolean>;
  reasonCode: ReturnReasonCode | null;
  reason: string;
  articles: readonly NewArticle[];
  paidBy: 'cash' | 'external_terminal';
  /** The cash that was handed over; empty means exactly what is due. */
  received: string;
}

export interface ReturnedLine {
  quantity: string;
  serials: readonly string[];
}

/** What the customer leaves with. */
export interface NewArticle {
  key: string;
  product: Product;
  quantity: string;
  serials?: readonly string[];
  modifiers?: readonly LineModifier[];
  /** What a scale's label asks for just this quantity. */
  labelPrice?: string;
}

export function newExchange(): ExchangeDraft {
  return {
    returned: new Map(),
    notPrepared: new Map(),
    reasonCode: null,
    reason: '',
    articles: [],
    paidBy: 'cash',
    received: '',
  };
}

export function isReturnQuantity(text: string): boolean {
  return isDecimalInput(text, QUANTITY_SCALE) && !isZeroDecimal(decimalToSend(text));
}

export interface ExchangeLines {
  returnLines: readonly ReturnLineRequest[];
  newLines: readonly SaleLineRequest[];
}

/** Both sides of the exchange as they are priced and posted; `null` while one of them is missing or wrong. */
export function exchangeLines(draft: ExchangeDraft): ExchangeLines | null {
  const returned = [...draft.returned].filter(([, { quantity }]) => quantity.trim() !== '');
  const quantities = [...returned.map(([, { quantity }]) => quantity), ...draft.articles.map(quantityOf)];
  if (returned.length === 0 || draft.articles.length === 0 || !quantities.every(isReturnQuantity))
    return null;
  return {
    returnLines: returned.map(([originalLineId, { quantity, serials }]) => ({
      originalLineId,
      quantity: decimalToSend(quantity),
      ...(serials.length > 0 && { serials }),
    })),
    newLines: draft.articles.map((article) =>
      toRequestLine({ ...article, quantity: decimalToSend(article.quantity) }),
    ),
  };
}

const quantityOf = ({ quantity }: { quantity: string }) => quantity;

/** "Autre" says nothing by itself. */
export function hasReason({ reasonCode, reason }: ExchangeDraft): boolean {
  return reasonCode !== null && (reasonCode !== 'other' || reason.trim() !== '');
}

export interface Settlement {
  /** What the customer still pays, in minor units. */
  due: bigint;
  /** What was handed over in cash; `null` for a text that is no amount. */
  received: bigint | null;
  /** What to give back of it; `null` while it does not cover what is due. */
  change: bigint | null;
}

export function settle(
  { received: typed }: Pick<ExchangeDraft, 'received'>,
  quote: Pick<ExchangeAmounts, 'netDue'> | null,
  scale: number,
): Settlement {
  const due = quote ? toMinorUnits(quote.netDue, scale) : 0n;
  const readable = typed.trim() === '' || isDecimalInput(typed, scale);
  const received = readable ? (typed.trim() === '' ? due : toMinorUnits(typed, scale)) : null;
  return { due, received, change: received !== null && received >= due ? received - due : null };
}

export const EXCHANGE_IDS = ['exchangeId', 'returnId', 'saleCheckoutId'] as const;

export function exchangeRequest(
  sale: Pick<SaleDetail['sale'], 'saleId' | 'lines'>,
  draft: ExchangeDraft,
  lines: ExchangeLines,
  tenders: readonly TenderRequest[],
): Omit<ExchangeRequest, (typeof EXCHANGE_IDS)[number]> {
  const returnedLineIds = lines.returnLines.map((line) => line.originalLineId);
  const notPreparedLineIds = unpreparedLineIds(sale.lines, returnedLineIds, draft.notPrepared);
  return {
    originalSaleId: sale.saleId,
    reason: draft.reason.trim(),
    reasonCode: draft.reasonCode,
    ...lines,
    tenders,
    ...(notPreparedLineIds && { notPreparedLineIds }),
  };
}

/** Nothing is tendered when nothing is due: what the customer gets back leaves the drawer with the return. */
export function exchangeTenders(
  { paidBy }: Pick<ExchangeDraft, 'paidBy'>,
  { due, received }: Settlement,
  scale: number,
): TenderRequest[] {
  if (due === 0n) return [];
  const amount = fromMinorUnits(paidBy === 'cash' ? (received ?? 0n) : due, scale);
  return [{ method: paidBy, amount }];
}
