import type { Fixed } from '@kavru/decimal/fixed';
import type { EngineContext } from '../context-types.ts';
import type { RestoredIngredient } from './sale-recipes.ts';

/** A returned line that the kitchen had made, at least in part. */
export interface ReturnedDish {
  productId: string;
  originalLineId: string;
  cafeLineId: string | null;
  returned: Fixed;
  /** How much of it was made already and is lost. */
  prepared: Fixed;
  restored: readonly RestoredIngredient[];
}

export interface ReturnWaste {
  tenantId: string;
  outletId: string;
  deviceId: string;
  staffId: string;
  returnId: string;
  orderId: string | null;
  businessDate: string;
  at: string;
  dishes: readonly ReturnedDish[];
}

/** Writes off what was made for nothing, inside the return's transaction. No returned line has a recipe yet. */
export function writeReturnWaste(_ctx: Pick<EngineContext, 'db' | 'audit'>, { dishes }: ReturnWaste): void {
  if (dishes.length > 0) throw new Error('returned dishes cannot be written off: recipes are not kept yet');
}
