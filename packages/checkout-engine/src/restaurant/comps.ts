import { Fixed } from '@kavru/decimal/fixed';
import { COMP_REASON_MAX } from '@kavru/domain/cafe/table-service';
import { quantityOf } from '../amounts.ts';
import type { OrderWrite } from '../cafe-orders/order-write.ts';
import type { EngineContext } from '../context-types.ts';
import { currentRevisionOf, type RevisionLine } from '../order-book/order-records.ts';
import { withTransaction } from '../store/transaction.ts';
import { reasonText } from '../tables/void-reasons.ts';
import {
  announceInTx,
  assertCheckRequestId,
  type Operation,
  operationOf,
  type RevisingRequest,
  replayOf,
  writeRevisionInTx,
} from './check-revisions.ts';
import { CompRefusedError, type CutRefusal } from './errors.ts';
import {
  assertLineHas,
  isQuantityText,
  isWholeLine,
  lineOf,
  movedLine,
  splitLine,
  transferRecord,
} from './line-moves.ts';
import { auditCheck, begin, checkName, openCheck } from './open-check.ts';

// What is on the house stays on the check and is still cooked, but costs nothing.

export interface UncompLine extends RevisingRequest {
  cafeLineId: string;
}

export interface CompLine extends UncompLine {
  reason: string;
  /** The whole line unless given. */
  quantity?: string | null | undefined;
}

/** « Offrir un article ». The answer names the offered line, which is a new one when only a part is offered. */
export function compCheckLine(ctx: EngineContext, params: CompLine): OrderWrite & { cafeLineId: string } {
  const { db } = ctx;
  const { orderId, cafeLineId, quantity = null } = params;
  const acting = begin(ctx, params);
  ctx.requirePermission(acting.staffId, 'restaurant.comp', 'offer a line');
  assertCheckRequestId(params.requestId);
  const reason = reasonText(params.reason, COMP_REASON_MAX, 'an « offert » needs a reason');
  const op = operationOf(db, acting, params, 'comp', { kind: 'comp', cafeLineId, quantity, reason });
  const replay = replayOf(db, op);
  if (replay) return { ...replay, cafeLineId: replay.revision.transfer?.in?.[0]?.cafeLineId ?? cafeLineId };

  return withTransaction(db, () => {
    const check = openCheck(db, op, orderId);
    const current = currentRevisionOf(db, check);
    const line = lineOf(current, cafeLineId);
    if (line.comp) throw new CompRefusedError('already');
    if (line.combo) throw new CompRefusedError('combo');
    if (current.pricedBasket.promotion) throw new CompRefusedError('basket_promotion');
    const cut = quantity === null ? null : cutFor(line, quantity, op.scale);
    const offered = onTheHouse(cut?.piece ?? line, reason, op);
    const move = movedLine(line, offered);

    writeRevisionInTx(db, op, check, {
      lines: current.lines.toSpliced(current.lines.indexOf(line), 1, ...(cut ? [cut.rest] : []), offered),
      ...(cut && { transfer: transferRecord([move], orderId, orderId) }),
    });
    auditCheck(ctx, op, 'restaurant.line_comped', check, {
      ...checkName(check),
      revision: current.revision + 1,
      cafeLineId: move.toCafeLineId,
      ...(cut && { fromCafeLineId: cafeLineId }),
      productId: move.productId,
      nameFr: move.nameFr,
      quantity: move.quantity,
      reason,
      originalGross: offered.comp.originalGross,
    });
    return { ...announceInTx(ctx, op, orderId), cafeLineId: move.toCafeLineId };
  });
}

/** Null when the quantity is the whole line's. */
function cutFor(line: RevisionLine, text: string, scale: number) {
  if (!isQuantityText(text)) throw new RangeError('quantity is text, up to 3 decimals');
  const quantity = quantityOf(text);
  assertLineHas(line, quantity);
  const refusal = (reason: CutRefusal) =>
    new CompRefusedError(reason === 'promotion' ? reason : 'not_divisible');
  return isWholeLine(line, quantity) ? null : splitLine(line, quantity, refusal, scale);
}

function onTheHouse(line: RevisionLine, reason: string, { staffId, at, scale }: Operation) {
  return {
    ...line,
    priced: { ...line.priced, lineGross: Fixed.zero(scale).toString() },
    comp: { reason, staffId, at, originalGross: line.priced.lineGross },
  };
}

/** Gives an offered line the price back that it had. A piece that was cut off stays a line of its own. */
export function uncompCheckLine(ctx: EngineContext, params: UncompLine): OrderWrite {
  const { db } = ctx;
  const { orderId, cafeLineId } = params;
  const acting = begin(ctx, params);
  ctx.requirePermission(acting.staffId, 'restaurant.comp', 'cancel an offered line');
  const op = operationOf(db, acting, params, 'comp', { kind: 'uncomp', cafeLineId });
  const replay = replayOf(db, op);
  if (replay) return replay;

  return withTransaction(db, () => {
    const check = openCheck(db, op, orderId);
    const current = currentRevisionOf(db, check);
    const offered = lineOf(current, cafeLineId);
    const { comp, ...line } = offered;
    if (!comp) throw new CompRefusedError('not_comped');
    if (current.pricedBasket.promotion) throw new CompRefusedError('basket_promotion');
    const { reason, originalGross } = comp;
    const charged = { ...line, priced: { ...line.priced, lineGross: originalGross } };

    writeRevisionInTx(db, op, check, { lines: current.lines.with(current.lines.indexOf(offered), charged) });
    auditCheck(ctx, op, 'restaurant.line_uncomped', check, {
      ...checkName(check),
      revision: current.revision + 1,
      cafeLineId,
      productId: line.input.productId,
      nameFr: line.nameFr,
      quantity: line.input.quantity,
      reason,
      originalGross,
    });
    return announceInTx(ctx, op, orderId);
  });
}
