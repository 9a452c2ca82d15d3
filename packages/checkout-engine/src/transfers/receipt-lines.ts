/*
 * Checks the goods declared as arrived against the lines that were sent, taking earlier receipts
 * into account. checkArrivedLines matches the two lists and hands each named line to checkLine,
 * which compares quantities with what is still expected and settles the lot or the serial numbers.
 * The results feed both the decision to complete the transfer and the posting of stock. It relies
 * on the totals stored on the sent lines, so they must be up to date before a further receipt is
 * checked.
 */
import type { Fixed } from '@kavru/decimal/fixed';
import { assertQuantityInBounds, quantityOf } from '../amounts.ts';
import { productInTheWay } from '../catalogue/cloud/cloud-catalogue.ts';
import { getProduct, type Product, productExists, type SerialTracking } from '../catalogue/product-record.ts';
import { serialTrackingOf } from '../catalogue/serial-tracking.ts';
import { valueIfCosted } from '../purchasing/amounts.ts';
import { nonBlank, type OptionalText } from '../purchasing/request-rules.ts';
import { serialsIn } from '../purchasing/stored-serials.ts';
import { SerialInvalidError, SerialNotOnSaleError, SerialRequiredError } from '../serials/errors.ts';
import { assertNoDuplicates, serialList, wholeUnits } from '../serials/line-check.ts';
import { normaliseSerial } from '../serials/serial-text.ts';
import { LotRequiredError } from '../stock/errors.ts';
import type { Db } from '../store/db.ts';
import { TransferProductClashError } from './errors.ts';
import { lineState } from './line-state.ts';
import { type ReceiptLineRecord, receiptLinesOf, serialsArrived } from './receipt-records.ts';
import { type TransferLineRecord, transferLines } from './transfer-records.ts';

/** What arrived of one sent line, this time. */
export interface ArrivedGoods {
  lineId: string;
  /** In good condition. */
  quantityReceived: string;
  quantityDamaged?: OptionalText;
  /** Without it, the sender's lot. */
  lotNumber?: OptionalText;
  expiryDate?: OptionalText;
  serials?: readonly string[] | undefined;
  damagedSerials?: readonly string[] | undefined;
}

export interface CheckedLine {
  sent: TransferLineRecord;
  good: Fixed;
  damaged: Fixed;
  /**
   * Null when nothing was damaged; a damaged quantity is valued at the sender's unit cost.
   */
  damagedValue: Fixed | null;
  /** Null for goods that this till does not track by lot. */
  lot: { lotNumber: string; expiryDate: string | null } | null;
  serials: string[];
  damagedSerials: string[];
  /** Something came damaged, or more than before is beyond what was sent. */
  discrepancy: boolean;
  /**
   * Less has come than was still expected, whether or not the receipt is final.
   */
  staysOpen: boolean;
}

/** Gives the named lines in the order in which they were sent, and whether anything is still expected after them. */
export function checkArrivedLines(
  db: Db,
  receipt: { tenantId: string; transferId: string; final: boolean; lines: readonly ArrivedGoods[] },
): { lines: CheckedLine[]; staysOpen: boolean } {
  const sentLines = transferLines(db, receipt.transferId);
  const named = new Map(receipt.lines.map((line) => [line.lineId, line]));
  // The map keeps one entry per line id, so a smaller size reveals a line named twice.
  if (named.size < receipt.lines.length) throw new RangeError('each line is received once');
  const sentIds = new Set(sentLines.map((line) => line.lineId));
  const stranger = receipt.lines.find((line) => !sentIds.has(line.lineId));
  if (stranger) throw new RangeError(`line ${stranger.lineId} is not on this transfer`);

  const earlier = receiptLinesOf(db, receipt.transferId);
  const lines: CheckedLine[] = [];
  let leavesOut = false;
  for (const sent of sentLines) {
    const arrived = named.get(sent.lineId);
    if (arrived) lines.push(checkLine(db, receipt.tenantId, sent, arrived, earlier));
    else if (!lineState(sent, false).remaining.isZero()) {
      // A final receipt turns the rest into a shortfall, so a forgotten line must not pass
      // silently. A line that has already arrived in full may be left out.
      if (receipt.final) throw new RangeError(`${nameOf(sent)}: say what arrived (0 if nothing)`);
      leavesOut = true;
    }
  }
  return { lines, staysOpen: leavesOut || lines.some((line) => line.staysOpen) };
}

function checkLine(
  db: Db,
  tenantId: string,
  sent: TransferLineRecord,
  arrived: ArrivedGoods,
  earlier: readonly ReceiptLineRecord[],
): CheckedLine {
  const good = quantityOf(arrived.quantityReceived);
  const damaged = quantityOf(arrived.quantityDamaged ?? '0');
  if (good.isNegative() || damaged.isNegative()) {
    throw new RangeError('received and damaged quantities cannot be negative');
  }
  // Bounds good and damaged goods together, for this receipt alone and not for the running total.
  assertQuantityInBounds(good.add(damaged));
  const hasUnits = sent.serialsJson !== null;
  // The product is looked up only when good goods enter the stock, so a line that came wholly
  // damaged or not at all skips the clash check. Serial numbers take precedence over lots, but the
  // lookup still runs for such lines because it stands before hasUnits.
  const isLotTracked = !good.isZero() && receivedProduct(db, tenantId, sent).trackLots && !hasUnits;
  const units = hasUnits
    ? receiptSerials(db, sent, { ...arrived, good, damaged }, serialsArrived(earlier, sent.lineId))
    : { serials: [], damagedSerials: [] };
  // The stored totals do not yet include this receipt. With 10 sent and 7 already here, 3 are
  // expected: 2 good and 1 damaged compare as equal and close the line, 4 good are an excess, and
  // 2 good leave it open. Once the line is full, anything more is an excess again.
  const againstExpected = good.add(damaged).cmp(lineState(sent, false).remaining);
  return {
    sent,
    good,
    damaged,
    ...units,
    damagedValue: damaged.isZero() ? null : valueIfCosted(damaged, sent.unitCost),
    lot: isLotTracked ? lotOf(sent, arrived) : null,
    discrepancy: !damaged.isZero() || againstExpected > 0,
    staysOpen: againstExpected < 0,
  };
}

function receivedProduct(db: Db, tenantId: string, sent: TransferLineRecord): Product {
  const { productId } = sent;
  // Another product can be in the way only while this one is absent here, hence the order of the
  // two lookups.
  const holder = productExists(db, tenantId, productId) ? null : productInTheWay(db, tenantId, productId);
  if (holder) throw new TransferProductClashError(nameOf(sent), holder);
  return getProduct(db, productId, tenantId);
}

/** The sender's expiry belongs to the sender's lot number, and to no other. */
function lotOf(sent: TransferLineRecord, arrived: ArrivedGoods): CheckedLine['lot'] {
  const given = nonBlank(arrived.lotNumber);
  const lotNumber = given ?? sent.lotNumber;
  if (lotNumber === null) {
    throw new LotRequiredError(
      `product ${sent.sku ?? sent.productId} is lot-tracked here: give the lot number received`,
    );
  }
  // If the sender's lot is kept, its expiry comes along unless another is given. If a lot number
  // is entered without an expiry, the expiry is null, not borrowed from the sender.
  return { lotNumber, expiryDate: nonBlank(arrived.expiryDate) ?? (given === null ? sent.expiryDate : null) };
}

function receiptSerials(
  db: Db,
  sent: TransferLineRecord,
  arrived: ArrivedGoods & { good: Fixed; damaged: Fixed },
  alreadyHere: ReadonlySet<string>,
): Pick<CheckedLine, 'serials' | 'damagedSerials'> {
  // The sender's serials decide that units are named, even where this till has no serial tracking
  // for the product; they are then read as plain serials.
  const tracking = serialTrackingOf(db, sent.productId) ?? 'serial';
  const serials = serialList(arrived.serials).map((serial) => leniently(serial, tracking));
  const damagedSerials = serialList(arrived.damagedSerials).map((serial) => leniently(serial, tracking));
  // With 2 good and 1 damaged, two serials and one damaged serial are required; the lists cannot
  // make up for each other.
  assertOneEach(sent, 'received', arrived.good, serials);
  assertOneEach(sent, 'damaged', arrived.damaged, damagedSerials);
  const all = [...serials, ...damagedSerials];
  // Checked over both lists, so that one unit cannot be good and damaged at once.
  assertNoDuplicates(all);
  const underWay = new Set(serialsIn(sent.serialsJson));
  // Each serial must be among those sent and not yet arrived, whole or damaged. With one serial
  // for each unit, such a line cannot take in more units than were named by the sender.
  for (const serial of all) {
    if (alreadyHere.has(serial))
      throw new SerialNotOnSaleError(`serial number ${serial} was already received`);
    if (!underWay.has(serial)) {
      throw new SerialNotOnSaleError(`serial number ${serial} was not sent on this transfer line`);
    }
  }
  return { serials, damagedSerials };
}

/** The sender may follow by plain serial number what this till follows by IMEI. */
function leniently(serial: unknown, tracking: SerialTracking): string {
  try {
    return normaliseSerial(serial, tracking);
  } catch (error) {
    // Only an invalid format earns the second try. Any other error goes up unchanged, as does a
    // failure of the plain form.
    if (error instanceof SerialInvalidError) return normaliseSerial(serial, 'serial');
    throw error;
  }
}

function assertOneEach(
  sent: TransferLineRecord,
  kind: string,
  quantity: Fixed,
  serials: readonly string[],
): void {
  // Where wholeUnits gives no count, no list length can match, and the message shows the quantity
  // as declared.
  const units = wholeUnits(quantity);
  if (units === serials.length) return;
  throw new SerialRequiredError(
    `${nameOf(sent)} was sent by serial number: name the ${kind} unit(s) — ` +
      `${units ?? quantity} declared, ${serials.length} serial(s) given`,
  );
}

function nameOf({ lineNo, sku, productId }: TransferLineRecord): string {
  return `line ${lineNo} (${sku ?? productId})`;
}
