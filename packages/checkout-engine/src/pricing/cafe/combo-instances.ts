/*
 * Turns the formule lines of a basket into sold instances, and into a snapshot for each line of
 * its place in the formule. Lines are grouped by instance id, and each group must name one known
 * formule, carry no price changes of its own, share one whole quantity and fill each slot once.
 * Those rules hold for lines ordered earlier too; whether the formule is still on sale is asked
 * only when a line of it is newly ordered. The first fault found is thrown, so nothing is returned
 * for a basket with a bad formule. A separate path turns the remains of a partly refunded formule
 * back into ordinary lines.
 */
import { Fixed } from '@kavru/decimal/fixed';
import { groupBy } from '@kavru/domain/group-by';
import { isFilledText } from '@kavru/domain/json-values';
import { storedAmount } from '@kavru/domain/money';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import type { ComboPlace, SaleLineRequest } from '../../basket/requests.ts';
import { type Combo, type ComboChoice, type ComboSlot, listCombos } from '../../cafe-menu/combos.ts';
import type { ComboSnapshot } from '../../cafe-menu/line-snapshot.ts';
import type { Db } from '../../store/db.ts';
import { type BasketLine, lineName } from './candidates.ts';

export type ComboSelectionFault =
  | 'mixed_instance'
  | 'unknown_combo'
  | 'money_fields'
  | 'quantity'
  | 'unknown_slot'
  | 'duplicate_slot'
  | 'missing_slot'
  | 'inactive'
  | 'wrong_choice'
  | 'tax_exclusive'
  | 'not_piece';

export class ComboSelectionError extends Error {
  readonly reason: ComboSelectionFault;
  readonly instanceId: string;
  /** Null when a line is missing. */
  readonly lineIndex: number | null;

  constructor(reason: ComboSelectionFault, instanceId: string, lineIndex: number | null, message: string) {
    super(message);
    this.reason = reason;
    this.instanceId = instanceId;
    this.lineIndex = lineIndex;
  }
}

/** One sold formule. */
export interface ComboInstance {
  instanceId: string;
  comboPrice: string;
  /**
   * A whole number ≥ 1, held at the quantity scale.
   */
  quantity: Fixed;
  /**
   * Indexes into the whole basket, not into the lines of this formule.
   */
  lineIndexes: number[];
}

interface ComboLine extends BasketLine, ComboPlace {}

interface PlacedLine extends ComboLine {
  slot: ComboSlot;
  /** Missing when the slot does not offer the line's product, or no longer. */
  choice: ComboChoice | undefined;
}

/**
 * The declared `never` lets the compiler treat the code after a call as unreachable, which is how
 * `slot` in fillSlots is known to be set after its check.
 */
function refuse(line: ComboLine, reason: ComboSelectionFault, what: string): never {
  throw new ComboSelectionError(reason, line.instanceId, line.index, `${lineName(line)}: ${what}`);
}

/** Checks the formules of a basket against the menu. `places` has each line's place in its formule, by line index. */
export function chooseCombos(
  db: Db,
  p: { tenantId: string; lines: readonly BasketLine[]; scale: number },
): { instances: ComboInstance[]; places: Map<number, ComboSnapshot> } {
  const instances: ComboInstance[] = [];
  const places = new Map<number, ComboSnapshot>();
  // Ordinary lines drop out here, and a malformed formule line throws before the menu is read.
  const comboLines = p.lines.flatMap(asComboLine);
  if (comboLines.length === 0) return { instances, places };

  const comboIds = comboLines.map((line) => line.comboId);
  const combos = new Map(listCombos(db, p.tenantId, comboIds).map((combo) => [combo.comboId, combo]));
  const linesByInstance = groupBy(comboLines, (line) => line.instanceId);
  for (const [instanceId, lines] of linesByInstance) {
    const combo = comboOf(lines, combos);
    for (const line of lines) assertNoMoneyFields(line);
    const quantity = sharedQuantity(lines);
    const placed = fillSlots(combo, lines);
    // One newly ordered line is enough to check them all: when a guest swaps the juice, the cake
    // ordered earlier must be on sale too, as the formule is sold as one thing.
    if (lines.some((line) => line.checked)) assertOnSale(combo, placed);

    const comboPrice = storedAmount(combo.price, p.scale).toString();
    instances.push({ instanceId, comboPrice, quantity, lineIndexes: lines.map((line) => line.index) });
    // Snapshots are compared and hashed as text, so the order of their fields counts.
    for (const { index, slot, choice } of placed) {
      // A choice can be missing here only when no line of the formule was checked, and its
      // upcharge then counts as 0. Dropping the decimals of the quantity loses nothing, as
      // sharedQuantity has refused anything that is not whole.
      places.set(index, {
        comboId: combo.comboId,
        instanceId,
        nameFr: combo.nameFr,
        nameAr: combo.nameAr,
        slotId: slot.slotId,
        slotNameFr: slot.nameFr,
        comboPrice,
        upcharge: storedAmount(choice?.upcharge ?? '0', p.scale).toString(),
        quantity: quantity.rescale(0).toString(),
      });
    }
  }
  return { instances, places };
}

/**
 * A refund may take part of a formule off a paid order, and half a formule has no price. Its lines come back as lines
 * of their own, so that the order can still be checked against the menu.
 */
export function withoutBrokenCombos<Line extends SaleLineRequest>(
  db: Db,
  tenantId: string,
  lines: readonly Line[],
): Line[] {
  // Ordinary lines add no id to this list.
  const combos = listCombos(
    db,
    tenantId,
    lines.flatMap((line) => line.combo?.comboId ?? []),
  );
  return lines.map((line) => {
    const { combo } = line;
    if (!combo) return line;
    // A formule is whole when it has as many lines as the menu now gives it slots, all with the
    // same quantity. If a formule of two slots was sold twice and one juice is refunded, 1 and 2
    // remain, so both lines lose their formule. A formule that the menu does not know has no slot
    // count to match, and is split up as well.
    const together = lines.filter((other) => other.combo?.instanceId === combo.instanceId);
    const slots = combos.find(({ comboId }) => comboId === combo.comboId)?.slots;
    const quantity = Fixed.fromString(line.quantity, QUANTITY_SCALE);
    const isWhole =
      together.length === slots?.length &&
      together.every((other) => Fixed.fromString(other.quantity, QUANTITY_SCALE).eq(quantity));
    // A changed line is a copy, so the caller's lines stay as they were.
    return isWhole ? line : { ...line, combo: null };
  });
}

function asComboLine(line: BasketLine): ComboLine[] {
  // The result is a list of none or one, so that flatMap can filter and convert in one pass.
  if (!line.input.combo) return [];
  const { comboId, instanceId, slotId } = line.input.combo;
  if (isFilledText(instanceId) && typeof comboId === 'string' && typeof slotId === 'string') {
    return [{ ...line, comboId, instanceId, slotId }];
  }
  // A malformed request gets a plain RangeError; ComboSelectionError is for a well-formed line
  // that breaks a rule of its formule.
  throw new RangeError(`${lineName(line)}: a formule line needs comboId, instanceId and slotId`);
}

function comboOf(lines: readonly ComboLine[], combos: ReadonlyMap<string, Combo>): Combo {
  const { comboId, instanceId, index } = lines[0]!;
  // The first line sets the formule, and the first one that differs is blamed. This comes before
  // the lookup, so a mix is reported as such even when one of the ids is unknown.
  const stray = lines.find((line) => line.comboId !== comboId);
  if (stray) refuse(stray, 'mixed_instance', 'one formule instance mixes two formules');
  const combo = combos.get(comboId);
  if (!combo) throw new ComboSelectionError('unknown_combo', instanceId, index, `unknown formule ${comboId}`);
  return combo;
}

function assertNoMoneyFields(line: ComboLine): void {
  const { unitPriceOverride, discount, labelPrice, cartonBreakdown, lotId } = line.input;
  // The override is compared with null, so that even a falsy one counts as an override.
  if (unitPriceOverride != null || discount || labelPrice || cartonBreakdown || lotId) {
    refuse(
      line,
      'money_fields',
      'a formule line cannot carry a price override, discount, label price, carton breakdown or lot',
    );
  }
}

/** How many times the formule is sold. */
function sharedQuantity(lines: readonly ComboLine[]): Fixed {
  const quantityOf = (line: ComboLine): Fixed => Fixed.fromString(line.input.quantity, QUANTITY_SCALE);
  const quantity = quantityOf(lines[0]!);
  // A quantity is whole when it survives the trip to no decimals and back: 2.000 does, 1.5 does
  // not.
  const sellable = quantity.units > 0n && quantity.rescale(0).rescale(QUANTITY_SCALE).eq(quantity);
  // If the first quantity cannot be sold, the search stops at the first line. Otherwise it finds
  // the first that differs: with 1 and 2, the second line is blamed.
  const odd = lines.find((line) => !sellable || !quantityOf(line).eq(quantity));
  if (odd) refuse(odd, 'quantity', 'every line of a formule needs the same whole quantity ≥ 1');
  return quantity;
}

/** One line for each slot. That holds for lines that were ordered earlier too: half a formule has no price. */
function fillSlots(combo: Combo, lines: readonly ComboLine[]): PlacedLine[] {
  const filled = new Map<string, PlacedLine>();
  for (const line of lines) {
    const { slotId } = line;
    const slot = combo.slots.find((known) => known.slotId === slotId);
    if (!slot) refuse(line, 'unknown_slot', `slot ${slotId} is not part of « ${combo.nameFr} »`);
    // Must come before the `set`, which would silently replace the earlier line of that slot.
    if (filled.has(slotId)) refuse(line, 'duplicate_slot', `slot ${slotId} is filled twice`);
    // A product that the slot does not offer is no fault yet: assertOnSale refuses it for a new
    // order, and an earlier order keeps it.
    const choice = slot.choices.find(({ productId }) => productId === line.input.productId);
    filled.set(slotId, { ...line, slot, choice });
  }
  // Reports the first empty slot in the order of the menu. There is no line to blame, hence the
  // null index.
  const empty = combo.slots.find((slot) => !filled.has(slot.slotId));
  if (empty) {
    const message = `« ${combo.nameFr} » is missing a choice for « ${empty.nameFr} »`;
    throw new ComboSelectionError('missing_slot', lines[0]!.instanceId, null, message);
  }
  return [...filled.values()];
}

function assertOnSale(combo: Combo, lines: readonly PlacedLine[]): void {
  if (!combo.active) {
    // The whole formule is at fault here, so its first line stands for it.
    const { instanceId, index } = lines[0]!;
    throw new ComboSelectionError('inactive', instanceId, index, `« ${combo.nameFr} » is no longer offered`);
  }
  for (const line of lines) {
    const { product, slot } = line;
    if (!line.choice) refuse(line, 'wrong_choice', `${product.nameFr} is not a choice of « ${slot.nameFr} »`);
    if (!line.taxCategory.inclusive) {
      refuse(line, 'tax_exclusive', 'formule components must be in a tax-inclusive category');
    }
    if (product.unit !== 'piece') refuse(line, 'not_piece', 'formule components must be sold by the piece');
  }
}
