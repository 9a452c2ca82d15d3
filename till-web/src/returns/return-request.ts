import { MOBILE_MONEY_LABEL } from '@kavru/domain/mobile-money-statement';
import {
  isMobileMoneyProvider,
  type MobileMoneyProvider,
  type ReturnReasonCode,
} from '@kavru/domain/payment-methods';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import type { PostedReturn, ReturnLineRequest, ReturnRequest } from '../api/records/returns.ts';
import type { SaleDetail, Tender } from '../api/records/sales.ts';
import { isMobileMoneyEntryComplete, normalizeMobileMoneyEntry } from '../checkout/tenders/mobile-money.ts';
import { parseScaled } from '../format/exact-numbers.ts';
import { amountWithUnit, currencyUnit } from '../format/locale.ts';
import { decimalToSend, formatDecimal, isZeroDecimal } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { recordedEarlier } from '../ui/sending/recorded-earlier.ts';
import { isReturnQuantity } from './exchange/exchange-request.ts';
import { unpreparedLineIds } from './return-reasons.tsx';

/** A sale as far as taking its goods back needs it. */
export interface ReturnableSale {
  saleId: string;
  lines: readonly { lineId: string; hasRecipe?: boolean }[];
  tenders?: readonly Tender[];
}

/** The part of a sale's detail that tells what the customer still has. */
type ReturnedSoFar = Pick<SaleDetail, 'sale' | 'returnedByLine'>;

/** Whether more of an article is to come back than the customer still has. */
export function isMoreThanLeft(detail: ReturnedSoFar, lines: readonly ReturnLineRequest[]): boolean {
  return lines.some((line) => quantityUnits(line) > unitsLeft(detail, line.originalLineId));
}

/** How much of a line came back earlier. */
export function returnedSoFar(detail: ReturnedSoFar, lineId: string): 'nothing' | 'part' | 'all' {
  if (!detail.returnedByLine.some((line) => line.line_id === lineId)) return 'nothing';
  return unitsLeft(detail, lineId) > 0n ? 'part' : 'all';
}

/** In thousandths, as quantities are written. */
function unitsLeft({ sale, returnedByLine }: ReturnedSoFar, lineId: string): bigint {
  const sold = sale.lines.filter((line) => line.lineId === lineId);
  const earlier = returnedByLine.filter((line) => line.line_id === lineId);
  const units = (lines: readonly { quantity: string }[]) =>
    lines.reduce((sum, line) => sum + quantityUnits(line), 0n);
  return units(sold) - units(earlier);
}

function quantityUnits({ quantity }: { quantity: string }): bigint {
  return parseScaled(quantity, QUANTITY_SCALE);
}

/** What was typed and ticked about a return, by the id of the sold line. */
export interface ReturnDraft {
  quantities: ReadonlyMap<string, string>;
  serials: ReadonlyMap<string, readonly string[]>;
  notPrepared: ReadonlyMap<string, boolean>;
  reasonCode: ReturnReasonCode | null;
  reason: string;
  /** Whether the part paid by telephone goes back the same way, and under which reference it went. */
  byTelephone: boolean;
  telephoneReference: string;
}

export const EMPTY_RETURN: ReturnDraft = {
  quantities: new Map(),
  serials: new Map(),
  notPrepared: new Map(),
  reasonCode: null,
  reason: '',
  byTelephone: false,
  telephoneReference: '',
};

/** With whom the customer paid by telephone, if so. */
export function telephoneProvider(sale: ReturnableSale): MobileMoneyProvider | null {
  return sale.tenders?.map((tender) => tender.provider).find(isMobileMoneyProvider) ?? null;
}

/** What the engine is asked, without the id; `null` while something is missing or wrong. */
export function returnRequest(
  sale: ReturnableSale,
  draft: ReturnDraft,
): Omit<ReturnRequest, 'returnId'> | null {
  const { reasonCode } = draft;
  const reason = draft.reason.trim();
  const lines = returnedLines(sale, draft);
  const refund = telephoneRefund(sale, draft);
  const explained = reason !== '' || (reasonCode !== null && reasonCode !== 'other');
  if (!lines || !explained || refund === null) return null;

  const notPreparedLineIds = unpreparedLineIds(
    sale.lines,
    lines.map((line) => line.originalLineId),
    draft.notPrepared,
  );
  return {
    originalSaleId: sale.saleId,
    reason,
    ...(reasonCode && { reasonCode }),
    lines,
    ...(notPreparedLineIds && { notPreparedLineIds }),
    ...(refund && { refundMobileMoney: refund }),
  };
}

/** A line with any text counts: a "0" must be mended, not passed over. */
function returnedLines(sale: ReturnableSale, draft: ReturnDraft): ReturnLineRequest[] | null {
  const lines = sale.lines.flatMap(({ lineId }) => {
    const typed = draft.quantities.get(lineId)?.trim();
    const serials = draft.serials.get(lineId);
    return typed ? [{ originalLineId: lineId, quantity: typed, ...(serials?.length && { serials }) }] : [];
  });
  if (lines.length === 0 || !lines.every((line) => isReturnQuantity(line.quantity))) return null;
  return lines.map((line) => ({ ...line, quantity: decimalToSend(line.quantity) }));
}

/** `undefined` when nothing goes back by telephone, `null` while its reference is missing. */
function telephoneRefund(
  sale: ReturnableSale,
  { byTelephone, telephoneReference }: ReturnDraft,
): ReturnRequest['refundMobileMoney'] | null {
  const provider = telephoneProvider(sale);
  if (!byTelephone || !provider) return undefined;
  const entry = { provider, reference: telephoneReference };
  return isMobileMoneyEntryComplete(entry)
    ? { provider, reference: normalizeMobileMoneyEntry(entry).reference }
    : null;
}

/** Tells the cashier what to hand out. What goes back to an account, a telephone or as points is not cash. */
export function returnToast(posted: PostedReturn): string {
  const { refundTotal, refundCash, refundToCredit, refundToMobileMoney, mobileMoneyRefund } = posted;
  const currency = currencyUnit();
  const cash = formatDecimal(refundCash ?? '0');
  if (isSomething(refundToMobileMoney) && mobileMoneyRefund) {
    return translate(
      'Retour enregistré — {mobile} {currency} remboursés par {provider}, {cash} {currency} à rendre en espèces',
      {
        mobile: formatDecimal(refundToMobileMoney),
        provider: MOBILE_MONEY_LABEL[mobileMoneyRefund.provider],
        cash,
        currency,
      },
    );
  }
  if (isSomething(refundToCredit)) {
    return translate(
      'Retour enregistré — {cash} {currency} à rendre en espèces, {credit} {currency} déduits du carnet du client',
      { cash, credit: formatDecimal(refundToCredit), currency },
    );
  }
  return translate('Retour enregistré — {amount} {currency} à rembourser', {
    amount: formatDecimal(refundCash ?? refundTotal),
    currency,
  });
}

function isSomething(amount: string | undefined): amount is string {
  return amount !== undefined && !isZeroDecimal(amount);
}

/** An attempt whose answer got lost was booked; what was changed afterwards is not in it. */
export function earlierReturnText({ refundTotal }: PostedReturn): string {
  return `${recordedEarlier(amountWithUnit(refundTotal))} ${translate('Faites un autre retour pour le reste.')}`;
}
