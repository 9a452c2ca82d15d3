import type { Fixed } from '@kavru/decimal/fixed';
import { type HeldCourse, presentCourses } from '@kavru/domain/cafe/table-service';
import { newId } from '@kavru/domain/ids-and-hashes';
import { isFilledText, membersOf } from '@kavru/domain/json-values';
import { storedAmount } from '@kavru/domain/money';
import { quantityOf } from '../amounts.ts';
import { qtyText } from '../kitchen/tickets/ticket-lines.ts';
import type { LineTransfer, OrderRevision, RevisionLine } from '../order-book/order-records.ts';
import { type CutRefusal, TransferRefusedError } from './errors.ts';

// Nothing that moves is priced again, and a line is cut only where its two pieces add up to it exactly. So no move
// gains or loses a centime of the lines; tax that is added on top of them is rounded by each check's own sale.
// Nothing here reads or writes the store.

/** How much of which line is to move. */
export interface MoveItem {
  cafeLineId: string;
  quantity: string;
}

const ITEMS_MAX = 200;

export function isQuantityText(value: unknown): value is string {
  return typeof value === 'string' && /^\d{1,6}(\.\d{1,3})?$/.test(value);
}

/** The quantities by line id. */
function parseItems(raw: unknown): Map<string, Fixed> {
  if (!Array.isArray(raw) || raw.length < 1 || raw.length > ITEMS_MAX) {
    throw new RangeError(`items lists 1..${ITEMS_MAX} lines`);
  }
  const items = new Map<string, Fixed>();
  for (const item of raw) {
    const { cafeLineId, quantity } = membersOf(item);
    if (!isFilledText(cafeLineId)) throw new RangeError('each item names a cafeLineId');
    if (items.has(cafeLineId)) throw new RangeError(`line ${cafeLineId} is listed twice`);
    if (!isQuantityText(quantity))
      throw new RangeError('each item gives a quantity (text, up to 3 decimals)');
    if (quantityOf(quantity).isZero()) throw new RangeError('a moved quantity is more than 0');
    items.set(cafeLineId, quantityOf(quantity));
  }
  return items;
}

export function lineOf({ lines }: Pick<OrderRevision, 'lines'>, cafeLineId: string): RevisionLine {
  const line = lines.find(({ input }) => input.cafeLineId === cafeLineId);
  if (!line) throw new RangeError(`line ${cafeLineId} is not on this check`);
  return line;
}

export function assertLineHas({ input }: RevisionLine, quantity: Fixed): void {
  if (quantity.isZero() || quantity.cmp(quantityOf(input.quantity)) > 0) {
    throw new RangeError(`line ${input.cafeLineId} has only ${input.quantity}`);
  }
}

export function isWholeLine(line: RevisionLine, quantity: Fixed | undefined): boolean {
  return quantity?.eq(quantityOf(line.input.quantity)) ?? false;
}

/** Cuts `quantity` off a line. The piece gets an id of its own; the rest keeps the line's. */
export function splitLine(
  line: RevisionLine,
  quantity: Fixed,
  refusal: (reason: CutRefusal) => Error,
  scale: number,
): { piece: RevisionLine; rest: RevisionLine } {
  const { input, priced } = line;
  if (line.combo) throw refusal('combo_partial');
  if (line.comp) throw refusal('comp_partial');
  if (input.labelPrice) throw refusal('not_divisible');

  const whole = quantityOf(input.quantity);
  const left = whole.sub(quantity);
  const gross = (part: Fixed) => part.mul(storedAmount(priced.effectiveUnitPrice, scale), scale);
  if (!gross(quantity).add(gross(left)).eq(gross(whole))) throw refusal('not_divisible');

  const discount = storedAmount(priced.promotion?.discount ?? '0', scale);
  const share = discount.mulExact(quantity).div(whole, scale);
  if (!share.mulExact(whole).eq(discount.mulExact(quantity))) throw refusal('promotion');
  if (!gross(whole).sub(discount).eq(storedAmount(priced.lineGross, scale))) throw refusal('not_divisible');

  const cut = (cafeLineId: string, part: Fixed, off: Fixed, serials?: string[]): RevisionLine => ({
    ...line,
    // Cartons and units counted the whole line, and would contradict the quantity of a piece.
    input: {
      ...input,
      cafeLineId,
      quantity: qtyText(part),
      ...(input.cartonBreakdown && { cartonBreakdown: null }),
      ...(serials && { serials }),
    },
    priced: {
      ...priced,
      promotion: priced.promotion && { ...priced.promotion, discount: off.toString() },
      lineGross: gross(part).sub(off).toString(),
    },
  });
  // Each unit takes its serial number along: the rest keeps the first ones.
  const kept = Number(qtyText(left));
  return {
    piece: cut(newId(), quantity, share, input.serials?.slice(kept)),
    rest: cut(input.cafeLineId, left, discount.sub(share), input.serials?.slice(0, kept)),
  };
}

/** One line, or a piece of it, on its way: as the audit trail tells it. */
export interface MovedLine {
  cafeLineId: string;
  toCafeLineId: string;
  productId: string;
  nameFr: string;
  quantity: string;
}

export function movedLine(from: RevisionLine, to: RevisionLine): MovedLine {
  const { cafeLineId, productId } = from.input;
  const quantity = qtyText(quantityOf(to.input.quantity));
  return { cafeLineId, toCafeLineId: to.input.cafeLineId, productId, nameFr: from.nameFr, quantity };
}

export function transferRecord(
  moves: readonly MovedLine[],
  fromOrderId: string,
  toOrderId: string,
): Required<LineTransfer> {
  return {
    out: moves.map(({ cafeLineId, quantity, toCafeLineId }) => ({
      cafeLineId,
      quantity,
      toOrderId,
      toCafeLineId,
    })),
    in: moves.map(({ cafeLineId, quantity, toCafeLineId }) => ({
      cafeLineId: toCafeLineId,
      quantity,
      fromOrderId,
      fromCafeLineId: cafeLineId,
    })),
  };
}

/** A check as a move finds it. */
export interface MoveSide extends Pick<OrderRevision, 'lines' | 'pricedBasket'> {
  fired: readonly HeldCourse[];
}

export interface MovePlan {
  rest: RevisionLine[];
  moved: RevisionLine[];
  moves: MovedLine[];
  /** Courses that are cooking, and that the target must take as fired. */
  carriedFires: HeldCourse[];
}

/** Only a merge, with `allowAll`, may leave the source without lines. */
export function planMove(
  source: MoveSide,
  target: MoveSide,
  rawItems: unknown,
  { scale, allowAll = false }: { scale: number; allowAll?: boolean },
): MovePlan {
  if (target.pricedBasket.promotion) throw new TransferRefusedError('basket_promotion');
  const items = parseItems(rawItems);
  for (const [cafeLineId, quantity] of items) assertLineHas(lineOf(source, cafeLineId), quantity);
  if (source.pricedBasket.promotion) throw new TransferRefusedError('basket_promotion');
  assertCombosWhole(source.lines, items);

  const rest: RevisionLine[] = [];
  const moved: RevisionLine[] = [];
  const moves: MovedLine[] = [];
  for (const line of source.lines) {
    const quantity = items.get(line.input.cafeLineId);
    if (!quantity) {
      rest.push(line);
      continue;
    }
    const cut = isWholeLine(line, quantity)
      ? null
      : splitLine(line, quantity, (reason) => new TransferRefusedError(reason), scale);
    const piece = cut?.piece ?? withFreeId(line, target);
    if (cut) rest.push(cut.rest);
    moved.push(piece);
    moves.push(movedLine(line, piece));
  }
  if (rest.length === 0 && !allowAll) throw new TransferRefusedError('all_lines');
  return { rest, moved, moves, carriedFires: carriedFires(source, target, moved) };
}

function assertCombosWhole(lines: readonly RevisionLine[], items: ReadonlyMap<string, Fixed>): void {
  const listed = lines.filter(({ input }) => items.has(input.cafeLineId));
  const moving = new Set(listed.map(({ combo }) => combo?.instanceId));
  const torn = lines.some(
    (line) =>
      line.combo && moving.has(line.combo.instanceId) && !isWholeLine(line, items.get(line.input.cafeLineId)),
  );
  if (torn) throw new TransferRefusedError('combo_partial');
}

/** A line that left a check may be ordered there again under its old id, and two of one id could not be paid. */
function withFreeId(line: RevisionLine, target: MoveSide): RevisionLine {
  const taken = target.lines.some(({ input }) => input.cafeLineId === line.input.cafeLineId);
  return taken ? { ...line, input: { ...line.input, cafeLineId: newId() } } : line;
}

/** A course is fired or held as a whole, so cooking and waiting dishes of one course cannot meet on a check. */
function carriedFires(source: MoveSide, target: MoveSide, moved: readonly RevisionLine[]): HeldCourse[] {
  const differing = presentCourses(moved).filter(
    (course) => source.fired.includes(course) !== target.fired.includes(course),
  );
  const onTarget = [...target.fired, ...presentCourses(target.lines)];
  if (differing.some((course) => onTarget.includes(course))) throw new TransferRefusedError('course_state');
  return differing;
}
