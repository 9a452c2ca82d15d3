import type { Fixed } from '@kavru/decimal/fixed';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { smallerOf } from '../../amounts.ts';
import type { EngineContext } from '../../context-types.ts';
import type { CostedQuantity } from '../unit-costs.ts';
import { insertWasteDocument, type WasteOccasion, type WasteSource } from './waste-document.ts';

const RETURN_WASTE_NOTE = 'Article préparé retourné';

/** A returned line that had consumed a recipe. */
export interface ReturnedDish {
  productId: string;
  originalLineId: string;
  cafeLineId: string | null;
  returned: Fixed;
  /** How much of it was made already and is lost. */
  prepared: Fixed;
  /** What the return has put back into stock, at the costs of the sale. */
  restored: readonly CostedQuantity[];
}

export interface ReturnWaste extends WasteOccasion {
  returnId: string;
  orderId: string | null;
  dishes: readonly ReturnedDish[];
}

/** Inside the return's transaction: what was made for nothing leaves the stock again, this time as waste. */
export function writeReturnWaste(
  ctx: Pick<EngineContext, 'db' | 'audit'>,
  { dishes, ...document }: ReturnWaste,
): void {
  const sources = dishes
    .filter((dish) => dish.prepared.units > 0n && dish.restored.length > 0)
    .map(preparedPart);
  if (sources.length === 0) return;
  insertWasteDocument(ctx, {
    ...document,
    wasteId: `kr:${document.returnId}`,
    kind: 'return',
    code: 'retour',
    note: RETURN_WASTE_NOTE,
    sources,
  });
}

function preparedPart({ returned, prepared, restored, ...line }: ReturnedDish): WasteSource {
  const quantity = smallerOf(prepared, returned);
  const rows = restored
    .map((row) => ({ ...row, quantity: row.quantity.mulExact(quantity).div(returned, QUANTITY_SCALE) }))
    .filter((row) => row.quantity.units > 0n);
  return { ...line, quantity, rows };
}
