import { approvalRefusals } from './approvals/refusals.ts';
import { cafeRefusals } from './cafe/refusals.ts';
import { cafeMenuRefusals } from './cafe-menu/refusals.ts';
import { cafeSetupRefusals } from './cafe-setup/refusals.ts';
import { cafeTillRefusals } from './cafe-tills/refusals.ts';
import { catalogueRefusals } from './catalogue/refusals.ts';
import { customerRefusals } from './customers/refusals.ts';
import { deviceRefusals } from './devices/refusals.ts';
import { documentRefusals } from './documents/refusals.ts';
import { expenseRefusals } from './expenses/refusals.ts';
import type { ErrorAnswer } from './http/refusal-rows.ts';
import { generalRefusals } from './http/refusals.ts';
import { importRefusals } from './imports/refusals.ts';
import { kitchenRefusals } from './kitchen/refusals.ts';
import { localeRefusals } from './locale/refusals.ts';
import { loyaltyRefusals } from './loyalty/refusals.ts';
import { moneyAccountRefusals } from './money-accounts/refusals.ts';
import { orderBookRefusals } from './order-book/refusals.ts';
import { pricingRefusals } from './pricing/refusals.ts';
import { privacyRefusals } from './privacy/refusals.ts';
import { promotionRefusals } from './promotions/refusals.ts';
import { purchasingRefusals } from './purchasing/refusals.ts';
import { recipeRefusals } from './recipes/refusals.ts';
import { restaurantRefusals } from './restaurant/refusals.ts';
import { returnRefusals } from './returns/refusals.ts';
import { saleRefusals } from './sales/refusals.ts';
import { serialRefusals } from './serials/refusals.ts';
import { sharedTillRefusals } from './shared-tills/refusals.ts';
import { shiftRefusals } from './shifts/refusals.ts';
import { staffRefusals } from './staff/refusals.ts';
import { stockRefusals } from './stock/refusals.ts';
import { tableRefusals } from './tables/refusals.ts';
import { transferRefusals } from './transfers/refusals.ts';

/**
 * The answer to every refusal of the engine, found by the error's class. A class without a row is answered like the
 * one that it derives from, so rows stand in any order. An area that brings refusals adds its list here.
 */
export const ERROR_ANSWERS: ReadonlyMap<unknown, ErrorAnswer> = new Map([
  ...approvalRefusals,
  ...cafeMenuRefusals,
  ...cafeRefusals,
  ...cafeSetupRefusals,
  ...cafeTillRefusals,
  ...catalogueRefusals,
  ...customerRefusals,
  ...deviceRefusals,
  ...documentRefusals,
  ...expenseRefusals,
  ...generalRefusals,
  ...importRefusals,
  ...kitchenRefusals,
  ...localeRefusals,
  ...loyaltyRefusals,
  ...moneyAccountRefusals,
  ...orderBookRefusals,
  ...pricingRefusals,
  ...privacyRefusals,
  ...promotionRefusals,
  ...purchasingRefusals,
  ...recipeRefusals,
  ...restaurantRefusals,
  ...returnRefusals,
  ...saleRefusals,
  ...serialRefusals,
  ...sharedTillRefusals,
  ...shiftRefusals,
  ...staffRefusals,
  ...stockRefusals,
  ...tableRefusals,
  ...transferRefusals,
]);
