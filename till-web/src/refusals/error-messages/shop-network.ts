import { markTranslatable } from '../../language/translate.ts';

/** The tills and screens that are paired on the shop's own network. */
export const SHOP_NETWORK_MESSAGES = markTranslatable({
  kds_disabled: "L'écran cuisine n'est pas activé sur cette caisse.",
  customer_display_lan_off: "Activez d'abord « Écran client sur tablette ».",
  pairing_code_invalid: "Code d'association invalide ou expiré.",
  cafe_order_other_till:
    'Cette commande est tenue par une autre caisse : utilisez « Reprendre ici » ou encaissez sur cette caisse-là.',
  cafe_handover_refused: "L'autre caisse n'a pas cédé la commande.",
  cafe_handover_timeout: "L'autre caisse ne répond pas : encaissez sur cette caisse-là.",
  cafe_till_limit: 'Nombre maximal de caisses atteint (4).',
  cafe_till_is_secondary:
    "Cette caisse est reliée à la caisse principale : l'écran cuisine se règle sur la caisse principale.",
  cafe_till_is_hub:
    "Cette caisse fait tourner l'écran cuisine : elle est la caisse principale et ne peut pas rejoindre une autre caisse.",
  cafe_hub_has_secondaries:
    "Des caisses sont associées à cette caisse principale : dissociez-les avant de désactiver l'écran cuisine.",
  till_refused: 'La caisse principale a refusé cette caisse.',
  hub_unreachable: "Aucune caisse principale ne répond à cette adresse. Vérifiez l'adresse et le Wi-Fi.",
  not_a_till_code:
    'Ce code associe un écran, pas une caisse : demandez « Associer une caisse » sur la caisse principale.',
  hub_mismatch:
    "La caisse qui répond à cette adresse n'a pas prouvé être la caisse principale : liaison refusée. Vérifiez l'adresse, ou associez de nouveau.",
  secure_refused:
    'Chiffrement refusé : « Exiger le chiffrement » est activé sur la caisse principale. Associez cette caisse de nouveau.',
  kds_screen_not_found: 'Écran introuvable : il a peut-être été révoqué.',
  kds_screen_not_pending: "Cet écran n'attend plus de confirmation (déjà associé, refusé ou expiré).",
  screen_unauthorized: 'Écran non associé ou révoqué — associez-le de nouveau depuis la caisse.',
  screen_pending: 'Écran en attente de confirmation sur la caisse.',
});
