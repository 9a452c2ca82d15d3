import type { Fixed } from '@kavru/decimal/fixed';
import { NO_QUANTITY } from '../../amounts.ts';
import type { EngineContext } from '../../context-types.ts';
import type { Db } from '../../store/db.ts';
import { explode } from '../dishes/explode.ts';
import { loadRecipePlan, usableRecipe } from '../dishes/recipe-plan.ts';
import { storedQuantity } from '../stock-items.ts';
import { atCosts, unitCostsFor } from '../unit-costs.ts';
import { insertWasteDocument, type WasteOccasion } from './waste-document.ts';

export interface KitchenWaste extends WasteOccasion {
  /** "kc:", the order's id, a colon and the revision. */
  wasteId: string;
  orderId: string;
  orderNumber: number | string;
  /** What the kitchen had got and nobody wants any more. */
  lines: readonly { cafeLineId: string; productId: string; optionIds: readonly string[]; quantity: Fixed }[];
}

/**
 * Inside the transaction that revises or cancels an open order. Nothing was consumed for it, since it was not paid: this
 * is the only movement of these ingredients. What has no usable recipe goes back on its shelf and is left out.
 */
export function writeKitchenWaste(ctx: Pick<EngineContext, 'db' | 'audit'>, waste: KitchenWaste): void {
  const { lines, orderNumber, ...document } = waste;
  if (lines.length === 0) return;
  const plan = loadRecipePlan(
    ctx.db,
    waste.tenantId,
    lines.map((line) => line.productId),
    {
      optionIds: lines.flatMap((line) => line.optionIds),
    },
  );
  const costs = unitCostsFor(ctx.db, waste.tenantId, plan.ingredients.keys());
  const sources = lines
    .filter((line) => usableRecipe(plan, line.productId))
    .map(({ cafeLineId, productId, optionIds, quantity }) => ({
      cafeLineId,
      productId,
      quantity,
      rows: atCosts(explode(plan, productId, optionIds, quantity), costs),
    }))
    .filter((source) => source.rows.length > 0);
  if (sources.length === 0) return;
  insertWasteDocument(ctx, {
    ...document,
    kind: 'kitchen',
    code: 'annule_cuisine',
    note: `Annulé après envoi en cuisine — commande n° ${orderNumber}`,
    sources,
  });
}

const WRITTEN_OFF = `SELECT s.cafe_line_id AS cafeLineId, s.quantity
  FROM ingredient_waste w CROSS JOIN ingredient_waste_source s ON s.waste_id = w.waste_id
  WHERE w.order_id = ? AND s.cafe_line_id IS NOT NULL`;

/** By line of the order, before payment and at refunds: what was made once is written off once. */
export function alreadyWrittenOff(db: Db, orderId: string): Map<string, Fixed> {
  const sums = new Map<string, Fixed>();
  for (const { cafeLineId, quantity } of db.all<{ cafeLineId: string; quantity: string }>(
    WRITTEN_OFF,
    orderId,
  )) {
    sums.set(cafeLineId, storedQuantity(quantity).add(sums.get(cafeLineId) ?? NO_QUANTITY));
  }
  return sums;
}
