import { markTranslatable } from '../../language/translate.ts';

/** The basket, its payment, tips and the cash drawer. */
export const SALES_MESSAGES = markTranslatable({
  shift_close_not_allowed: 'Seule la personne qui a ouvert la caisse, ou un gérant, peut la clôturer.',
  no_open_shift: 'Aucune caisse ouverte. Ouvrez la caisse avant de vendre.',
  shift_already_open: 'Une caisse est déjà ouverte sur ce poste.',
  tender_mismatch: 'Le paiement ne couvre pas le total.',
  override_reason_required: 'Indiquez le motif du changement de prix.',
  discount_reason_required: 'Indiquez le motif de la remise.',
  basket_discount_reason_required: 'Indiquez le motif de la remise sur le ticket.',
  carton_conversion: 'Quantité en cartons incohérente.',
  sale_not_found: 'Vente introuvable.',
  empty_basket: 'Le panier est vide.',
  draft_not_found: 'Ce panier en attente est introuvable sur cette caisse.',
  draft_closed: 'Ce panier en attente a déjà été encaissé ou annulé.',
  tip_invalid: 'Pourboire invalide : vérifiez le montant et le moyen de paiement.',
  tips_disabled: 'Les pourboires sont désactivés : activez-les dans Reçus et impression.',
  tip_reversal_refused: 'Ce pourboire ne peut pas être annulé.',
});
