import { approvalMethods } from './approvals/engine-methods.ts';
import { cafeMethods } from './cafe/engine-methods.ts';
import { cafeMenuMethods } from './cafe-menu/engine-methods.ts';
import { cafeOrderMethods } from './cafe-orders/engine-methods.ts';
import { cafeSetupMethods } from './cafe-setup/engine-methods.ts';
import { travellingMenuMethods } from './cafe-setup/travelling-menus/engine-methods.ts';
import { cafeTillMethods } from './cafe-tills/engine-methods.ts';
import { catalogueMethods } from './catalogue/engine-methods.ts';
import { checkoutMethods } from './checkout/engine-methods.ts';
import type { KitchenPrinterProbe } from './context-types.ts';
import { customerMethods } from './customers/engine-methods.ts';
import { deviceMethods } from './devices/engine-methods.ts';
import { documentMethods } from './documents/engine-methods.ts';
import { recordMethods } from './engine-methods.ts';
import { expenseMethods } from './expenses/engine-methods.ts';
import { importMethods } from './imports/engine-methods.ts';
import { kitchenCardMethods } from './kitchen/cards/engine-methods.ts';
import { kitchenMethods } from './kitchen/engine-methods.ts';
import { kitchenScreenMethods } from './kitchen/screens/engine-methods.ts';
import { localeMethods } from './locale/engine-methods.ts';
import { loyaltyMethods } from './loyalty/engine-methods.ts';
import { moneyAccountMethods } from './money-accounts/engine-methods.ts';
import { pricingMethods } from './pricing/engine-methods.ts';
import { privacyMethods } from './privacy/engine-methods.ts';
import { promotionMethods } from './promotions/engine-methods.ts';
import { purchasingMethods } from './purchasing/engine-methods.ts';
import { recipeMethods } from './recipes/engine-methods.ts';
import { reportMethods } from './reports/engine-methods.ts';
import { restaurantMethods } from './restaurant/engine-methods.ts';
import { returnMethods } from './returns/engine-methods.ts';
import { saleMethods } from './sales/engine-methods.ts';
import { serialMethods } from './serials/engine-methods.ts';
import { sharedTillMethods } from './shared-tills/engine-methods.ts';
import { shiftMethods } from './shifts/engine-methods.ts';
import { staffMethods } from './staff/engine-methods.ts';
import { stockMethods } from './stock/engine-methods.ts';
import type { Db } from './store/db.ts';
import { moneyScaleIn } from './store/money-scale.ts';
import { tableMethods } from './tables/engine-methods.ts';
import { transferMethods } from './transfers/engine-methods.ts';

/**
 * The methods of every area. An area keeps its own in its `engine-methods.ts`, and writes one out, typed
 * `this: CheckoutEngine`, only where it does more than pass on; what all use stands beside this file.
 */
export const areas = {
  approvalMethods,
  cafeMenuMethods,
  cafeMethods,
  cafeOrderMethods,
  cafeSetupMethods,
  cafeTillMethods,
  catalogueMethods,
  checkoutMethods,
  customerMethods,
  deviceMethods,
  documentMethods,
  expenseMethods,
  importMethods,
  kitchenCardMethods,
  kitchenMethods,
  kitchenScreenMethods,
  localeMethods,
  loyaltyMethods,
  moneyAccountMethods,
  pricingMethods,
  privacyMethods,
  promotionMethods,
  purchasingMethods,
  recipeMethods,
  recordMethods,
  reportMethods,
  restaurantMethods,
  returnMethods,
  saleMethods,
  serialMethods,
  sharedTillMethods,
  shiftMethods,
  staffMethods,
  stockMethods,
  tableMethods,
  travellingMenuMethods,
  transferMethods,
};

type Areas = typeof areas;
type Joined<Union> = (Union extends unknown ? (area: Union) => void : never) extends (area: infer All) => void
  ? All
  : never;
type AreaMethods = Joined<Areas[keyof Areas]>;

/**
 * The one way to the till's data: built on an open database and nothing else, every till operation is one of
 * its methods. The methods are thin; the rules stand in the functions of their area.
 */
// biome-ignore lint/suspicious/noUnsafeDeclarationMerging: the areas' methods are put on the prototype right below.
export class CheckoutEngine {
  readonly db: Db;
  /** Money scale by tenant, filled on demand and dropped when the tenant's currency may change. */
  readonly moneyScales = new Map<string, number>();
  kitchenPrinterProbe: KitchenPrinterProbe | undefined;

  constructor(db: Db) {
    this.db = db;
  }

  /** Decimal places of the tenant's money: every amount is parsed, rounded and summed at this scale. */
  moneyScaleOf(tenantId: string): number {
    let scale = this.moneyScales.get(tenantId);
    if (scale === undefined) {
      scale = moneyScaleIn(this.db, tenantId);
      this.moneyScales.set(tenantId, scale);
    }
    return scale;
  }

  /** Installed once by the till's server, which knows the printers. */
  setKitchenPrinterProbe(probe: KitchenPrinterProbe | undefined): void {
    this.kitchenPrinterProbe = probe;
  }
}

export interface CheckoutEngine extends AreaMethods {}

for (const methods of Object.values(areas)) Object.assign(CheckoutEngine.prototype, methods);
