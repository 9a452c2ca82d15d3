import { markTranslatable } from '../../language/translate.ts';

/** Returns and exchanges, also of what another till sold. */
export const RETURNS_MESSAGES = markTranslatable({
  return_line_not_found: 'Cette ligne ne fait pas partie de la vente.',
  return_allowance_exceeded: 'Quantité supérieure à ce qui reste retournable.',
  return_reason_invalid: 'Motif de retour invalide ou incomplet.',
  exchange_id_conflict: "Ces identifiants ont déjà servi pour une autre opération. Recommencez l'échange.",
  return_not_found: 'Retour introuvable.',
  cross_till_return_requires_cloud:
    "Ce ticket vient d'une autre caisse : le retour demande une connexion internet. Faites-le sur la caisse d'origine ou réessayez une fois en ligne.",
  cross_till_return_not_allowed:
    "Ce ticket vient d'une autre caisse : retour possible, mais pas d'échange ici, ni de remboursement sur le carnet ou en points fidélité.",
  return_exceeds_remaining: 'Ces articles ont déjà été rendus (sur cette caisse ou une autre).',
  origin_till_not_synced:
    "La caisse qui a fait cette vente n'est pas synchronisée : faites le retour sur cette caisse-là.",
  same_till: 'Cette vente a été faite sur cette caisse : retrouvez-la dans « Ventes et retours ».',
});
