import type { CheckoutEngine } from '../checkout-engine.ts';
import { reads, writes } from '../contexts.ts';
import { promotionOutletChoices } from './outlet-choices.ts';
import { listPromotions, savePromotion } from './promotion-editor.ts';
import {
  hydratePromotion,
  livePromotions,
  type Promotion,
  type PromotionRow,
  promotionNameOf,
} from './promotion-record.ts';

export const promotionMethods = {
  listPromotions: reads(listPromotions),
  savePromotion: writes(savePromotion),
  promotionOutletChoices: reads(promotionOutletChoices),

  livePromotions(
    this: CheckoutEngine,
    tenantId: string,
    at: number,
    outletId: string | null | undefined,
  ): Promotion[] {
    return livePromotions(this.db, tenantId, at, outletId ?? null);
  },
  hydratePromotion(this: CheckoutEngine, row: PromotionRow): Promotion {
    return hydratePromotion(row);
  },
  promotionNameOf: reads(promotionNameOf),
};
