import {
  IngredientLotTrackedError,
  LotExpiredError,
  LotExpiryMismatchError,
  LotNotFoundError,
  LotRecalledError,
  LotRequiredError,
} from '@kavru/checkout-engine/stock/errors';
import { type RefusalRow, row, rows } from '../http/refusal-rows.ts';

export const stockRefusals: readonly RefusalRow[] = [
  row(409, 'ingredient_lot_tracked', IngredientLotTrackedError, 'productId'),
  ...rows(404, LotNotFoundError),
  row(409, 'lot_recalled', LotRecalledError, 'productName'),
  ...rows(409, LotExpiredError, LotExpiryMismatchError),
  ...rows(422, LotRequiredError),
];
