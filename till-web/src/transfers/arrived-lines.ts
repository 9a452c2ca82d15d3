import { QUANTITY_SCALE } from '@kavru/domain/scales';
import type { ReceiptBody, TransferLine } from '../api/calls/transfers-api.ts';
import { parseScaled } from '../format/exact-numbers.ts';
import { decimalForField, decimalToSend, isDecimalInput, toMinorUnits } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { InputProblem } from '../ui/sending/input-problem.ts';

/** What is typed about one line of a transfer when its goods arrive. */
export interface ArrivedLine {
  sent: TransferLine;
  received: string;
  damaged: string;
  lot: string;
  expiry: string;
  goodSerials: readonly string[];
  damagedSerials: readonly string[];
}

export interface Arrival {
  lines: readonly ArrivedLine[];
  /** What is missing stays in transit. */
  restComesLater: boolean;
  reason: string;
  note: string;
}

export const expectedOf = (sent: TransferLine) => sent.quantityRemaining ?? sent.quantity;

/** All that is still expected, in good condition and from the sender's lots. */
export function proposedArrival(lines: readonly TransferLine[]): Arrival {
  return {
    lines: lines.map((sent) => ({
      sent,
      received: decimalForField(expectedOf(sent)),
      damaged: '',
      lot: sent.lotNumber ?? '',
      expiry: sent.expiryDate ?? '',
      goodSerials: sent.serialsRemaining ?? [],
      damagedSerials: [],
    })),
    restComesLater: false,
    reason: '',
    note: '',
  };
}

/** The quantities of a line with serial numbers follow its two lists. */
export function countedSerials(
  goodSerials: readonly string[],
  damagedSerials: readonly string[],
): Partial<ArrivedLine> {
  return {
    goodSerials,
    damagedSerials,
    received: String(goodSerials.length),
    damaged: String(damagedSerials.length || ''),
  };
}

/** In thousandths. Blank is 0, and what cannot be read `null`. */
function milliOf(typed: string): bigint | null {
  if (typed.trim() === '') return 0n;
  return isDecimalInput(typed, QUANTITY_SCALE) ? toMinorUnits(typed, QUANTITY_SCALE) : null;
}

/** How much more came than was expected, in thousandths; `null` while a quantity cannot be read. */
export function differenceMilli(line: ArrivedLine): bigint | null {
  const received = milliOf(line.received);
  const damaged = milliOf(line.damaged);
  if (received === null || damaged === null) return null;
  return received + damaged - parseScaled(expectedOf(line.sent), QUANTITY_SCALE);
}

/** Damage and excess always count; a shortage only when the rest will not come. */
export function hasDiscrepancy({ lines, restComesLater }: Arrival): boolean {
  return lines.some((line) => {
    const difference = differenceMilli(line) ?? 0n;
    return milliOf(line.damaged) !== 0n || difference > 0n || (difference < 0n && !restComesLater);
  });
}

/** Throws an `InputProblem` for the first thing that is wrong. Lines with nothing left are sent too. */
export function arrivalToSend(arrival: Arrival, tracksLots: (line: ArrivedLine) => boolean): ReceiptBody {
  const lines = arrival.lines.map((line) => lineToSend(line, tracksLots(line)));
  const reason = arrival.reason.trim() || null;
  if (
    arrival.restComesLater &&
    arrival.lines.every((line) => !milliOf(line.received) && !milliOf(line.damaged))
  ) {
    throw new InputProblem(translate('Saisissez ce qui est arrivé maintenant.'));
  }
  if (reason === null && hasDiscrepancy(arrival)) {
    throw new InputProblem(translate("Des quantités diffèrent de l'envoi : indiquez le motif."));
  }
  return { final: !arrival.restComesLater, lines, reason, note: arrival.note.trim() || null };
}

function lineToSend(line: ArrivedLine, tracksLots: boolean) {
  const lotNumber = (tracksLots && line.lot.trim()) || null;
  if (line.received.trim() === '' || differenceMilli(line) === null) {
    throw new InputProblem(translate("Quantité invalide (jusqu'à 3 décimales)."));
  }
  if (tracksLots && lotNumber === null && milliOf(line.received) !== 0n) {
    throw new InputProblem(translate('Indiquez le numéro de lot des produits suivis par lot.'));
  }
  return {
    lineId: line.sent.lineId,
    quantityReceived: decimalToSend(line.received),
    quantityDamaged: decimalToSend(line.damaged) || null,
    lotNumber,
    expiryDate: (tracksLots && line.expiry) || null,
    ...(line.goodSerials.length > 0 && { serials: line.goodSerials }),
    ...(line.damagedSerials.length > 0 && { damagedSerials: line.damagedSerials }),
  };
}
