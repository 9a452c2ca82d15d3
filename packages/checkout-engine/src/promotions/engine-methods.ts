/*
 * Binds the promotion functions for the engine: both reads get the database, saving gets the whole
 * engine context.
 */
import { withContext, withDb } from '../contexts.ts';
import { promotionOutletChoices } from './outlet-choices.ts';
import { listPromotions, savePromotion } from './promotion-editor.ts';

export const promotionMethods = {
  listPromotions: withDb(listPromotions),
  savePromotion: withContext(savePromotion),
  promotionOutletChoices: withDb(promotionOutletChoices),
};
