import { markTranslatable } from '../../language/translate.ts';

/** Kitchen stations, their tickets and the cards on their screens. */
export const KITCHEN_MESSAGES = markTranslatable({
  kitchen_ticket_use_cafe_actions:
    "Ticket cuisine : utilisez l'alerte cuisine (Afficher, Déjà reçu en cuisine, Imprimer à la caisse).",
  kitchen_ticket_not_found: 'Ticket cuisine introuvable.',
  kitchen_ticket_superseded: 'Ce ticket cuisine a été remplacé par une version plus récente de la commande.',
  kitchen_station_not_configured: "Aucune imprimante n'est configurée pour ce poste (cuisine ou bar).",
  kds_card_changed: "La commande a changé entre-temps à l'écran — rechargée.",
  kds_card_cancelled: 'Commande annulée — ne pas préparer.',
  kds_card_not_ready: "Cette commande n'est pas prête ou date de plus d'une heure.",
  kitchen_station_on_screen:
    "Ce poste envoie ses tickets à l'écran cuisine : « Reçu » et « Prêt » se touchent sur l'écran.",
  kitchen_station_invalid: "Ce poste n'est pas valable.",
  kitchen_station_label_taken: 'Un autre poste porte déjà ce nom.',
  kitchen_station_in_use:
    "Ce poste est encore utilisé : retirez-le des produits, catégories, options et écrans d'abord.",
  kitchen_station_cancelled: 'Commande annulée à ce poste : rien à préparer.',
  kitchen_ticket_undelivered:
    "Le ticket n'est pas encore parti en cuisine : utilisez « Déjà reçu en cuisine » ou « Imprimer à la caisse ».",
  kitchen_station_changed: 'La commande a changé : vérifiez la nouvelle version avant de la marquer prête.',
  kitchen_station_not_found: 'Aucun ticket cuisine pour ce poste.',
});
