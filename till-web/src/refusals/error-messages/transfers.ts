import { markTranslatable } from '../../language/translate.ts';

/** Goods on their way between stores. */
export const TRANSFERS_MESSAGES = markTranslatable({
  transfer_not_found: 'Transfert introuvable.',
  transfer_state:
    "Ce transfert n'est pas dans le bon état pour cette action (déjà envoyé, reçu, clôturé ou annulé ?).",
  transfer_id_conflict: 'Cet identifiant a déjà servi pour un autre transfert. Recommencez.',
  transfer_product_clash:
    "Ce produit porte déjà ici le code du produit reçu : changez l'un des deux codes, puis synchronisez.",
  transfer_destination:
    'Destination impossible : choisissez un autre magasin ou une autre caisse que celle-ci.',
  transfer_requires_cloud:
    'Ce transfert est adressé à tout le magasin : sa réception demande une connexion internet (une seule caisse peut le réceptionner).',
  transfer_discrepancy_reason_required:
    "Ce qui est arrivé diffère de l'envoi (manquant, en plus ou abîmé) : indiquez le motif.",
  transfer_already_received: 'Une autre caisse a déjà réceptionné ce transfert.',
  transfer_wrong_destination: 'Ce transfert est adressé à une autre caisse ou à un autre magasin.',
  transfer_request_not_found:
    'Demande de transfert introuvable sur cette caisse : touchez « Actualiser » (internet nécessaire) pour la recevoir.',
  transfer_request_state:
    "Cette demande de transfert ne permet plus cette action (déjà satisfaite, refusée, annulée, un brouillon est déjà préparé, ou elle n'est pas adressée à ce magasin).",
  transfer_request_source: 'Choisissez un autre magasin que celui-ci pour la demande.',
  transfer_request_not_claimed:
    'Une autre caisse de ce magasin prépare déjà un transfert pour cette demande (ou la réservation a expiré) : touchez « Actualiser » et réessayez.',
  transfer_request_already_claimed:
    'Une autre caisse de ce magasin prépare déjà un transfert pour cette demande.',
  transfer_request_claim_required:
    'Préparer un transfert pour cette demande nécessite une connexion internet (la réservation se fait sur le serveur).',
  transfer_claim_released:
    "Le propriétaire a libéré la réception de ce transfert par cette caisse : connectez la caisse à internet puis réessayez (si une autre caisse l'a pris entre-temps, rien n'est à faire ici).",
});
