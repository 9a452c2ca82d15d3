import { luhnValid } from '@kavru/domain/check-digits';
import { IMEI_FORMAT, SERIAL_FORMAT, serialForm } from '@kavru/domain/serial-numbers';
import type { SerialKind } from '../api/records/catalogue.ts';
import { markTranslatable, translate } from '../language/translate.ts';
import type { BasketLine } from './basket.ts';

/** A phone has an IMEI, every other tracked article a serial number of its maker. */
export type SerialProblem = 'blank' | 'length' | 'checksum' | 'chars';

export type SerialInput =
  /** `unchecked` marks an IMEI whose check digit is wrong: some genuine phones have one. */
  { ok: true; serial: string; unchecked?: true } | { ok: false; reason: SerialProblem };

type Tracking = SerialKind | null | undefined;

/** Brings a typed or scanned number into the form in which the engine keeps it. */
export function normalizeSerialInput(text: string, kind: Tracking, lenient = false): SerialInput {
  const tracking = kind ?? 'serial';
  const serial = serialForm(text, tracking);
  if (serial === '') return { ok: false, reason: 'blank' };
  if (tracking === 'serial') {
    return SERIAL_FORMAT.test(serial) ? { ok: true, serial } : { ok: false, reason: 'chars' };
  }
  if (!IMEI_FORMAT.test(serial)) return { ok: false, reason: 'length' };
  if (luhnValid(serial)) return { ok: true, serial };
  return lenient ? { ok: true, serial, unchecked: true } : { ok: false, reason: 'checksum' };
}

const PROBLEMS = markTranslatable({
  blankImei: "Scannez ou tapez l'IMEI.",
  blankSerial: 'Scannez ou tapez le numéro de série.',
  length: 'Un IMEI a 15 chiffres.',
  checksum: 'Le dernier chiffre de cet IMEI ne correspond pas : un chiffre est mal saisi.',
  chars: 'Numéro de série : lettres, chiffres et - / . _ uniquement (64 au plus).',
});

export function serialProblemText(reason: SerialProblem, kind: Tracking): string {
  if (reason === 'blank') return translate(kind === 'imei' ? PROBLEMS.blankImei : PROBLEMS.blankSerial);
  return translate(PROBLEMS[reason]);
}

/** What the number of a unit is called. */
export function serialWord(kind: Tracking): string {
  return kind === 'imei' ? translate('IMEI') : translate('N° de série');
}

// Lists pasted from a delivery note

export function splitSerialList(text: string): string[] {
  return text
    .split(/[\n\r,;\t]+/)
    .map((piece) => piece.trim())
    .filter((piece) => piece !== '');
}

export interface SerialListCheck {
  /** Everything accepted before the first fault. */
  serials: string[];
  bad: { raw: string; reason: SerialProblem } | null;
  duplicate: string | null;
  /** IMEIs with a wrong check digit among the accepted ones. */
  unchecked: string[];
}

/** Stops at the first number that is wrong or repeated: one fault at a time can be mended. */
export function checkSerialList(list: readonly string[], kind: Tracking): SerialListCheck {
  const accepted = new Set<string>();
  const unchecked: string[] = [];
  const result = (fault: Partial<SerialListCheck> = {}): SerialListCheck => ({
    serials: [...accepted],
    bad: null,
    duplicate: null,
    unchecked,
    ...fault,
  });
  for (const raw of list) {
    const input = normalizeSerialInput(raw, kind, true);
    if (!input.ok) return result({ bad: { raw, reason: input.reason } });
    if (accepted.has(input.serial)) return result({ duplicate: input.serial });
    accepted.add(input.serial);
    if (input.unchecked) unchecked.push(input.serial);
  }
  return result();
}

// Units on the ticket

export function serialsOnTicket(basket: readonly BasketLine[], productId: string): Set<string> {
  return new Set(
    basket.flatMap((line) => (line.product.productId === productId ? (line.serials ?? []) : [])),
  );
}

/** Adds one unit to the product's line, or with the given line; `null` when that unit is on the ticket already. */
export function addSerialLine(
  basket: readonly BasketLine[],
  line: BasketLine,
  serial: string,
): BasketLine[] | null {
  const { productId } = line.product;
  if (serialsOnTicket(basket, productId).has(serial)) return null;
  const place = basket.findIndex(
    (existing) =>
      existing.product.productId === productId &&
      existing.serials !== undefined &&
      !existing.discount &&
      !existing.override,
  );
  const existing = basket[place];
  if (!existing) return [...basket, withSerials(line, [serial])];
  return basket.with(place, withSerials(existing, [...(existing.serials ?? []), serial]));
}

export function removeSerialFromLine(
  basket: readonly BasketLine[],
  key: string,
  serial: string,
): BasketLine[] {
  return basket.flatMap((line) => {
    if (line.key !== key) return [line];
    const left = (line.serials ?? []).filter((other) => other !== serial);
    return left.length === 0 ? [] : [withSerials(line, left)];
  });
}

function withSerials(line: BasketLine, serials: readonly string[]): BasketLine {
  return { ...line, serials, quantity: String(serials.length) };
}
