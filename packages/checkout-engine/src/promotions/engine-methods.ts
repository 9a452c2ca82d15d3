import { reads, writes } from '../contexts.ts';
import { promotionOutletChoices } from './outlet-choices.ts';
import { listPromotions, savePromotion } from './promotion-editor.ts';

export const promotionMethods = {
  listPromotions: reads(listPromotions),
  savePromotion: writes(savePromotion),
  promotionOutletChoices: reads(promotionOutletChoices),
};
