import type { Fixed } from '@kavru/decimal/fixed';
import {
  isFilledText,
  isWholeNumber,
  type JsonRecord,
  jsonOrNull,
  membersOf,
  stringOrNull,
} from '@kavru/domain/json-values';
import { MAD_SCALE } from '@kavru/domain/money';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { wholeQuantity } from '../../amounts.ts';
import { decimalOrNull, storedList } from '../stored-json.ts';
import { withTax } from './figures.ts';
import type { Name } from './product-names.ts';

// What sale lines, revisions and tickets keep as JSON. Each reader gives null for a text that it cannot read.

export interface ChosenOption extends Name {
  optionId: string;
  groupId: string;
  groupNameFr: string;
  groupNameAr: string | null;
  priceDelta: Fixed;
  /** How often it was chosen for one unit. */
  times: number;
}

export function readOptions(json: string): ChosenOption[] | null {
  const list = jsonOrNull(json);
  return Array.isArray(list) ? allOrNone(list.map((entry) => readOption(membersOf(entry)))) : null;
}

function readOption(option: JsonRecord): ChosenOption | null {
  const { optionId, groupId, groupNameFr, nameFr, quantity: times = 1 } = option;
  const priceDelta = decimalOrNull(option.priceDelta, MAD_SCALE);
  if (typeof optionId !== 'string' || typeof groupId !== 'string') return null;
  if (typeof groupNameFr !== 'string' || typeof nameFr !== 'string') return null;
  if (priceDelta === null || !isCount(times)) return null;
  const [groupNameAr, nameAr] = [stringOrNull(option.groupNameAr), stringOrNull(option.nameAr)];
  return { optionId, groupId, groupNameFr, groupNameAr, nameFr, nameAr, priceDelta, times };
}

/** The formule that a line was sold in. All lines of one serving have the same `instanceId`. */
export interface Serving extends Name {
  comboId: string;
  instanceId: string;
  quantity: Fixed | null;
}

export function readServing(json: string): Serving | null {
  const { comboId, instanceId, nameFr, nameAr, quantity } = membersOf(jsonOrNull(json));
  if (!isFilledText(comboId) || !isFilledText(instanceId) || typeof nameFr !== 'string') return null;
  return {
    comboId,
    instanceId,
    nameFr,
    nameAr: stringOrNull(nameAr),
    quantity: isCount(quantity) ? wholeQuantity(quantity) : decimalOrNull(quantity, QUANTITY_SCALE),
  };
}

/** Each line of a revision with its station. */
export function readStations(json: string): [cafeLineId: string, station: string][] {
  return (storedList(json, 'lines') ?? []).flatMap(({ input, station }): [string, string][] => {
    const { cafeLineId } = membersOf(input);
    return typeof cafeLineId === 'string' && typeof station === 'string' ? [[cafeLineId, station]] : [];
  });
}

export interface LinePrice {
  quantity: Fixed;
  /** With tax. */
  total: Fixed;
}

/** The lines of a revision that have a price, by their id. */
export function readPrices(json: string, currencyScale: number): Map<string, LinePrice> {
  const prices = new Map<string, LinePrice>();
  for (const line of storedList(json, 'lines') ?? []) {
    const input = membersOf(line.input);
    const quantity = decimalOrNull(input.quantity, QUANTITY_SCALE);
    const priced = membersOf(line.priced);
    const gross = decimalOrNull(priced.lineGross, MAD_SCALE);
    if (typeof input.cafeLineId !== 'string' || !quantity || !gross) continue;
    if (quantity.isZero() || gross.isNegative()) continue;
    prices.set(input.cafeLineId, { quantity, total: withTax(gross, priced, currencyScale) });
  }
  return prices;
}

/** A dish that a ticket adds to its station or takes away. */
export interface Change extends Name {
  sign: '+' | '-';
  cafeLineId: string;
  productId: string;
  quantity: Fixed;
}

/** Options that are prepared apart from their dish are no dishes, and are left out. */
export function readChanges(json: string | null): Change[] | null {
  const dishes = storedList(json, 'diff')?.filter(({ line }) => membersOf(line).optionsOnly !== true);
  return dishes ? allOrNone(dishes.map(readChange)) : null;
}

function readChange(entry: JsonRecord): Change | null {
  const { sign } = entry;
  const { cafeLineId, productId, nameFr, nameAr } = membersOf(entry.line);
  const quantity = decimalOrNull(entry.quantity, QUANTITY_SCALE);
  if ((sign !== '+' && sign !== '-') || quantity === null) return null;
  if (typeof cafeLineId !== 'string' || typeof productId !== 'string' || typeof nameFr !== 'string')
    return null;
  return { sign, cafeLineId, productId, nameFr, nameAr: stringOrNull(nameAr), quantity };
}

function isCount(value: unknown): value is number {
  return isWholeNumber(value, 1, Number.MAX_SAFE_INTEGER);
}

function allOrNone<Entry>(entries: (Entry | null)[]): Entry[] | null {
  return entries.every((entry): entry is Entry => entry !== null) ? entries : null;
}
