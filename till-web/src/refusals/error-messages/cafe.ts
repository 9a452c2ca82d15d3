import { markTranslatable } from '../../language/translate.ts';

/** The café's menu and orders, and the message to a waiting guest. */
export const CAFE_MESSAGES = markTranslatable({
  cafe_pack_disabled: "Le pack café n'est pas activé sur cette caisse.",
  cafe_pack_busy:
    'Impossible de désactiver le pack café : des commandes sont encore ouvertes ou des tickets cuisine ne sont pas arrivés.',
  product_sold_out: "Produit épuisé aujourd'hui : retirez-le du ticket.",
  modifier_selection_invalid:
    "Choix d'options incomplet ou invalide : rouvrez « Options / note » sur la ligne.",
  combo_selection_invalid: 'Formule incomplète ou invalide : retirez-la et composez-la à nouveau.',
  kitchen_note_too_long: 'La note pour la cuisine dépasse 140 caractères.',
  cafe_order_line_money_forbidden:
    'Une commande envoyée en cuisine ne peut pas porter de remise sur un article ni de prix modifié.',
  cafe_order_not_found: 'Commande introuvable sur cette caisse.',
  cafe_order_revision_conflict: 'La commande a été modifiée entre-temps — rechargée',
  cafe_order_lines_not_allowed:
    "Une commande ouverte s'encaisse telle qu'envoyée : modifiez-la d'abord pour changer ses articles.",
  cafe_order_price_changed:
    "Le prix a changé depuis l'envoi — modifiez la commande pour confirmer le nouveau total",
  cafe_order_guests_paying:
    "Des convives ont déjà payé leur part : ouvrez la table, puis « Encaisser » et « Diviser l'addition ». Annulez leurs parts, rendez l'argent, puis annulez la commande.",
  cafe_order_no_change: "Rien n'a changé dans la commande : rien n'est renvoyé en cuisine.",
  cafe_order_not_open: "Cette commande n'est plus ouverte (déjà payée ou annulée).",
  cafe_order_paid_change_needs_refund:
    'Commande déjà payée : seuls les choix et les notes peuvent changer. Pour retirer ou changer un article, remboursez-le.',
  cafe_order_reason_required: 'Indiquez le motif.',
  cafe_order_not_paid: "Cette commande n'est pas encore payée : annulez-la plutôt.",
  cafe_order_addition_refused: "On ne peut plus ajouter d'articles à cette commande.",
  cafe_refund_sale_required:
    'Cette commande a été payée en plusieurs fois : choisissez la vente à rembourser.',
  cafe_order_sale_unknown: 'Cette vente ne fait pas partie de la commande : rechargez la commande.',
  cafe_line_id_duplicate: 'Ligne de commande en double : rechargez la commande.',
  cafe_line_id_unknown: 'Cette ligne ne fait pas partie de la commande : rechargez la commande.',
  use_cafe_refund:
    "Vente d'une commande café : remboursez-la depuis la commande (Commandes › Payées › Rembourser).",
  cafe_open_orders: 'Des commandes envoyées en cuisine ne sont pas encore payées.',
  combo_invalid: 'Formule invalide : vérifiez le nom, le prix et les choix de chaque étape.',
  modifier_group_invalid:
    "Groupe d'options invalide : vérifiez le nom, le minimum, le maximum et les options par défaut.",
  cafe_menu_file_invalid: "Ce fichier de menu n'est pas valable.",
  cafe_menu_cloud_managed: 'Le menu café est géré depuis le tableau de bord web : modifiez-le là-bas.',
  cafe_order_closed: 'Commande annulée ou déjà remise.',
  invalid_phone: 'Numéro invalide : un mobile marocain commence par 06 ou 07 et compte 10 chiffres.',
  notify_consent_required: "Cochez l'accord du client pour enregistrer son numéro.",
  notify_unavailable: "Aucun envoi de SMS n'est configuré sur cette caisse.",
  cafe_option_sold_out: "Option épuisée aujourd'hui : choisissez-en une autre.",
  cafe_option_not_found: 'Option introuvable : rechargez le menu.',
});
