import { markTranslatable } from '../../language/translate.ts';

/** Customers: their credit, their points and their data. */
export const CUSTOMERS_MESSAGES = markTranslatable({
  customer_required_for_credit: 'Choisissez un client pour une vente à crédit.',
  no_credit_ceiling: "Ce client n'a pas de plafond de crédit. Le gérant doit en définir un.",
  credit_ceiling_exceeded: 'Plafond de crédit du client dépassé.',
  customer_inactive: 'Ce client est désactivé.',
  contact_consent_required: "Cochez l'accord du client avant d'enregistrer son téléphone.",
  anonymization_reason_required: "Ce client a un solde : indiquez le motif de l'anonymisation.",
  customer_anonymized: 'Ce client a été anonymisé : sa fiche ne peut plus être modifiée.',
  privacy_policy_invalid:
    'Politique de conservation invalide : les pièces comptables doivent être gardées au moins 10 ans.',
  confirmation_required: 'Tapez ANONYMISER pour confirmer cette action irréversible.',
  credit_allowance_insufficient:
    'La part du plafond de crédit de ce client réservée à cette caisse est épuisée. Connectez-vous à internet pour en obtenir davantage.',
  credit_ceiling_exhausted: "Le plafond de crédit de ce client est atteint sur l'ensemble des caisses.",
  loyalty_redeem_disabled:
    "Le paiement en points n'est pas activé sur cette caisse (Promotions et fidélité).",
  loyalty_customer_required:
    "Choisissez d'abord le client fidélité du ticket : ce sont ses points qui paient.",
  customer_group_pricing:
    'Un seul client par ticket : le client du tarif, du crédit et des points doit être le même. Les commandes café et restaurant gardent les prix du menu.',
  unknown_customer_group: "Ce groupe de clients n'est plus sur cette caisse : synchronisez, puis réessayez.",
  loyalty_points_insufficient:
    'Pas assez de points pour ce montant : réduisez la part payée en points. Avec plusieurs caisses, la caisse doit être en ligne pour obtenir les points du client.',
  loyalty_redeem_below_minimum: 'Trop peu de points pour un paiement : le gérant a fixé un minimum.',
  loyalty_redeem_cap_exceeded:
    "Ce montant dépasse ce qu'un ticket peut payer en points (plafond fixé par le gérant).",
  loyalty_tills_not_synced:
    "Une autre caisse du magasin n'est pas encore synchronisée : les points de ce client ne peuvent pas être utilisés ici tant qu'elle ne l'est pas. Connectez-la à internet, puis réessayez.",
  loyalty_sales_quarantined:
    "Une vente payée avec des points est en attente de vérification sur le serveur : les points ne peuvent pas être utilisés tant qu'elle n'est pas réglée. Contactez le support {brand}.",
  loyalty_points_exhausted:
    'Les points de ce client sont épuisés, ou une autre caisse les utilise en ce moment. Réessayez dans quelques minutes.',
});
