import { markTranslatable } from '../../language/translate.ts';

/** Table service: the floor and its checks. */
export const RESTAURANT_MESSAGES = markTranslatable({
  restaurant_needs_cafe: "Activez d'abord le pack café : le service à table s'appuie sur lui.",
  restaurant_pack_on: "Désactivez d'abord le service à table : il s'appuie sur le pack café.",
  restaurant_pack_busy:
    'Impossible de désactiver le service à table : des additions sont encore ouvertes sur des tables.',
  restaurant_pack_disabled: "Le service à table n'est pas activé sur cette caisse.",
  restaurant_area_not_found: "Cette zone n'existe plus : rechargez le plan.",
  restaurant_table_not_found: "Cette table n'existe plus : rechargez le plan.",
  restaurant_table_label_taken: 'Une autre table porte déjà ce nom.',
  restaurant_table_busy: "Cette table a une addition ouverte : encaissez-la ou déplacez-la d'abord.",
  restaurant_area_not_empty: "Cette zone a encore des tables : supprimez-les ou déplacez-les d'abord.",
  restaurant_floor_invalid: 'Ces valeurs ne sont pas valables pour le plan de salle.',
  restaurant_check_not_yours:
    'Cette table est servie par un autre serveur : demandez-lui, ou à un gérant de changer de serveur.',
  restaurant_course_locked:
    'Ce plat est déjà parti en cuisine : sa suite (entrée, plat, dessert) ne peut plus changer.',
  restaurant_void_reason_required: 'Retirer un article déjà envoyé en cuisine demande un motif.',
  restaurant_covers_invalid: 'Indiquez le nombre de couverts (de 1 à 99).',
  restaurant_course_invalid: "Cette suite n'existe pas sur cette addition.",
  restaurant_not_a_check: "Cette commande n'est pas une addition de table.",
  restaurant_nothing_to_fire: 'Toutes les suites de cette table sont déjà réclamées.',
  restaurant_server_not_found: "Ce serveur n'existe plus ou est désactivé.",
  restaurant_transfer_refused: 'Ces articles ne peuvent pas être déplacés ainsi.',
  restaurant_comp_refused: 'Cet article ne peut pas être offert ainsi.',
  restaurant_line_comped:
    "Cet article est offert : annulez l'offert avant de le modifier (le retirer reste possible).",
  restaurant_floor_managed_by_hub:
    'Le plan de salle est géré par la caisse principale (T1) : modifiez-le sur cette caisse.',
  restaurant_join_open_checks:
    'Encaissez ou clôturez les additions ouvertes avant de rejoindre la caisse principale.',
});
