import { QUANTITY_SCALE } from '@kavru/domain/scales';
import type { CafeOrder, OrderDetail, OrderRevision, RevisionLine } from '../../api/records/cafe.ts';
import type { Product } from '../../api/records/catalogue.ts';
import { type BasketLine, newLine } from '../../basket/basket.ts';
import { formatScaled, parseScaled, trimDecimal } from '../../format/exact-numbers.ts';
import { orderNumberText } from '../../kitchen-ticket/kitchen-labels.ts';
import { type KnownOrder, type OrderSession, orderContentKey } from '../../selling/cafe/order-session.ts';

export function currentRevisionOf({ order, revisions }: OrderDetail): OrderRevision {
  return revisions.find(({ revision }) => revision === order.currentRevision) ?? revisions.at(-1)!;
}

export function knownOrder(order: CafeOrder): KnownOrder {
  const { orderId, currentRevision, businessDate } = order;
  return { orderId, orderNumber: orderNumberText(order), baseRevision: currentRevision, businessDate };
}

/** The ticket that changes a sent order. */
export function ticketOfOrder(
  { order, revision }: { order: CafeOrder; revision: OrderRevision },
  productById: ReadonlyMap<string, Product>,
  serverName: string | null = null,
): { basket: BasketLine[]; session: OrderSession } {
  const { tableId, covers = null, serverStaffId = null } = order;
  const table = tableId ? { tableId, label: order.label ?? '', covers, serverStaffId, serverName } : null;
  const basket = revision.lines.map((line) =>
    revisionLineToBasketLine(line, productById.get(line.input.productId)),
  );
  const { mode } = revision;
  const label = revision.label ?? '';
  const sent = revision.lines.map(({ input }) => [input.cafeLineId, input.quantity]);
  const editing = {
    ...knownOrder(order),
    status: order.status === 'paid' ? ('paid' as const) : ('open' as const),
    loadedKey: orderContentKey(basket, mode, label),
    loadedQty: Object.fromEntries(sent),
    ...(revision.payable === null && { unpayable: true as const }),
  };
  return { basket, session: { mode, label, table, editing, adding: null } };
}

/**
 * What was typed over an order and not sent yet, on top of what a colleague has made of that order meanwhile. Only more
 * dishes are kept: whoever took some back or changed them decides again by what the order is now.
 */
export function withTypedDishes(
  order: readonly BasketLine[],
  typed: readonly BasketLine[],
  sentBefore: Readonly<Record<string, string>>,
): BasketLine[] {
  const units = (quantity: string) => parseScaled(quantity, QUANTITY_SCALE);
  const text = (quantity: bigint) => trimDecimal(formatScaled(quantity, QUANTITY_SCALE));
  const moreOf = ({ cafeLineId = '', quantity }: BasketLine) =>
    units(quantity) - units(sentBefore[cafeLineId] ?? quantity);
  const more = new Map(typed.map((line) => [line.cafeLineId, moreOf(line)]));

  const grown = order.map((line) => {
    const added = more.get(line.cafeLineId) ?? 0n;
    return added > 0n ? { ...line, quantity: text(units(line.quantity) + added) } : line;
  });
  const remaining = new Set(order.map((line) => line.cafeLineId));
  const apart = typed.flatMap((line) => {
    const { cafeLineId, comp: _comp, ...dish } = line;
    if (!cafeLineId) return [line];
    // The line that it was added to has been paid, or has left the order.
    const added = remaining.has(cafeLineId) ? 0n : moreOf(line);
    return added > 0n ? [{ ...dish, quantity: text(added) }] : [];
  });
  return [...grown, ...apart];
}

/** The dishes of the ticket that were touched while the engine was being told of those that were `sent`. */
export function touchedSince(sent: readonly BasketLine[], ticket: readonly BasketLine[]): BasketLine[] {
  const quantities = Object.fromEntries(sent.map(({ key, quantity }) => [key, quantity]));
  const lines = ticket.map(({ cafeLineId: _id, ...line }) =>
    line.key in quantities ? { ...line, cafeLineId: line.key } : line,
  );
  return withTypedDishes([], lines, quantities);
}

function revisionLineToBasketLine(line: RevisionLine, product: Product | undefined): BasketLine {
  const { input, combo, comp } = line;
  return {
    ...newLine(product ?? productOfLine(line), trimDecimal(input.quantity)),
    cafeLineId: input.cafeLineId,
    modifiers: line.modifiers.map(({ station: _station, ...modifier }) => modifier),
    kitchenNote: input.kitchenNote ?? null,
    ...(typeof input.course === 'number' && { course: input.course }),
    ...(input.serials?.length && { serials: input.serials }),
    ...(comp && { comp: { reason: comp.reason } }),
    ...(combo && {
      combo: {
        comboId: combo.comboId,
        instanceId: combo.instanceId,
        slotId: combo.slotId,
        nameFr: combo.nameFr,
        nameAr: combo.nameAr,
        slotNameFr: combo.slotNameFr,
      },
    }),
  };
}

/** Stands in for a product that has left the catalogue since it was ordered, with all that a ticket reads of one. */
function productOfLine({ input, nameFr, nameAr, priced }: RevisionLine): Product {
  const known: Partial<Product> = {
    productId: input.productId,
    sku: '',
    barcode: null,
    nameFr,
    nameAr,
    unit: 'piece',
    unitPrice: priced.baseUnitPrice,
    taxCategoryId: '',
    active: false,
    cartonSize: null,
    reorderThreshold: null,
    costBasis: null,
  };
  return known as Product;
}
