import type { CheckoutEngine } from '../checkout-engine.ts';
import { engineContext } from '../contexts.ts';
import type { Promotion } from '../pricing/promotion-record.ts';
import { type OutletChoices, promotionOutletChoices } from './outlet-choices.ts';
import { listPromotions, type SavePromotion, savePromotion } from './promotion-editor.ts';

export const promotionMethods = {
  listPromotions(this: CheckoutEngine, tenantId: string, opts?: { includeHistory?: boolean }): Promotion[] {
    return listPromotions(this.db, tenantId, opts);
  },
  savePromotion(this: CheckoutEngine, params: SavePromotion): Promotion {
    return savePromotion(engineContext(this), params);
  },
  promotionOutletChoices(this: CheckoutEngine, tenantId: string): OutletChoices {
    return promotionOutletChoices(this.db, tenantId);
  },
};
