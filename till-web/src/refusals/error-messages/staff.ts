import { markTranslatable } from '../../language/translate.ts';

/** Signing in, the second factor, roles and approvals. */
export const STAFF_MESSAGES = markTranslatable({
  session_invalid: 'Votre session a expiré. Reconnectez-vous.',
  wrong_pin: 'Code PIN incorrect.',
  account_locked: "Compte verrouillé après trop d'essais. Réessayez plus tard.",
  mfa_required: "Saisissez le code de votre application d'authentification.",
  invalid_mfa_code: "Code d'authentification incorrect.",
  owner_not_synced:
    'Le serveur ne connaît pas encore votre compte. Vérifiez la connexion internet, attendez la synchronisation puis réessayez.',
  owner_factor_required: 'Seul un propriétaire avec la double authentification peut obtenir ce code.',
  owner_factor_unavailable:
    'Le serveur ne peut pas vérifier votre code pour le moment. Contactez le support {brand}.',
  owner_factor_pending:
    'La double authentification de ce propriétaire vient de changer : par sécurité, elle servira à obtenir ce code dans 24 heures.',
  device_key_invalid:
    "Le serveur n'a pas reconnu la clé de sécurité de cette caisse. Vérifiez la date et l'heure de la caisse puis réessayez ; si cela continue, contactez le support {brand}.",
  device_key_conflict:
    "Une autre clé de sécurité est enregistrée pour cette caisse sur le serveur. Contactez immédiatement le support {brand} : l'accès de cette caisse a peut-être été détourné (ou une ancienne sauvegarde a été restaurée).",
  device_key_pending:
    "La clé de sécurité de cette caisse vient d'être enregistrée : par sécurité, elle servira à obtenir ce code dans 24 heures.",
  staff_secrets_elsewhere:
    'Ce compte appartient à un autre magasin : modifiez-le depuis une caisse de ce magasin ou depuis le tableau de bord en ligne.',
  mfa_enrollment_required: "Activez d'abord la double authentification.",
  permission_denied: 'Votre rôle ne permet pas cette action : demandez à un gérant ou au propriétaire.',
  staff_inactive: 'Ce compte est désactivé.',
  step_up_required: "Confirmez avec votre code PIN et votre code d'authentification.",
  invalid_pin_format: 'Le code PIN doit comporter 4 à 8 chiffres.',
  last_active_owner: 'Le magasin doit garder au moins un propriétaire actif.',
  self_staff_change:
    'Vous ne pouvez pas désactiver votre propre compte ni changer votre rôle. Pour votre code PIN, utilisez « Changer mon code PIN ».',
  staff_role_beyond_yours:
    'Votre rôle ne vous permet pas de donner plus de droits que les vôtres, ni de gérer un gérant ou un propriétaire.',
  unknown_till_role:
    "Ce rôle n'existe plus sur cette caisse : il a peut-être été supprimé sur le tableau de bord. Actualisez la page.",
  custom_role_needs_cashier:
    'Un rôle personnalisé se donne à un compte de niveau caissier : le gérant et le propriétaire gardent leurs droits.',
  mfa_mandatory: 'La double authentification est obligatoire pour ce rôle.',
  demo_owner_locked: 'Compte de démonstration public : cette action y est bloquée.',
  approval_required: 'Un gérant doit valider cette opération.',
  approval_invalid: "La validation du gérant n'est plus valable. Demandez-la à nouveau.",
});
