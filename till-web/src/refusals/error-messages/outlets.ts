import { markTranslatable } from '../../language/translate.ts';

/** Several stores and their tills. */
export const OUTLETS_MESSAGES = markTranslatable({
  staff_outlet_not_allowed: "Ce compte n'est pas autorisé dans ce magasin.",
  outlet_not_found: 'Magasin introuvable.',
  staff_not_synced:
    "Le compte du propriétaire n'est pas encore arrivé dans le cloud. Réessayez dans un instant.",
  staff_sync_disabled:
    "Le cloud n'accepte pas encore plusieurs caisses (clé de chiffrement des comptes non configurée).",
  join_code_invalid: 'Code inconnu. Vérifiez-le.',
  join_code_used: 'Ce code a déjà servi. Demandez-en un nouveau.',
  join_code_expired: 'Ce code a expiré (15 minutes). Demandez-en un nouveau.',
  join_code_wrong_outlet: 'Ce code inscrit la caisse dans un autre magasin.',
  product_not_listed: "Ce produit n'est pas vendu dans ce magasin (assortiment du magasin).",
  outlet_product_not_found: 'Magasin ou produit inconnu du cloud : synchronisez le catalogue puis réessayez.',
  promotion_outlets_invalid: "Une promotion s'applique à tous les magasins ou à au moins un magasin choisi.",
  promotion_central_read_only:
    "Cette promotion est gérée par le propriétaire depuis l'espace propriétaire : elle ne se modifie pas sur la caisse.",
});
