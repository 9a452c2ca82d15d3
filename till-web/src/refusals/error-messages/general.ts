import { markTranslatable } from '../../language/translate.ts';

/** The connection, the cloud, the disk, and what any request may be answered. */
export const GENERAL_MESSAGES = markTranslatable({
  server_unreachable: "Le logiciel de caisse ne répond pas. Vérifiez qu'il est lancé sur ce poste.",
  rate_limited:
    "Trop de demandes depuis cette connexion : rien n'a été enregistré. Patientez quelques secondes puis réessayez.",
  invalid_time_zone: 'Fuseau horaire inconnu.',
  currency_immutable:
    'La devise ne peut plus être modifiée : des ventes ont déjà été enregistrées dans cette devise.',
  invalid_value: 'Valeur invalide. Vérifiez les montants et quantités.',
  missing_field: 'Un champ obligatoire est vide.',
  json_required: 'Requête refusée.',
  invalid_range: 'Période invalide : la date de début doit précéder la date de fin.',
  unknown_export: 'Export inconnu.',
  consent_required: "Cochez la case de consentement avant d'envoyer le diagnostic.",
  diagnostic_expired: 'Ce diagnostic a expiré : préparez-le à nouveau.',
  diagnostic_changed: 'Le contenu approuvé ne correspond plus : préparez le diagnostic à nouveau.',
  cloud_unreachable: 'Le serveur {brand} est injoignable. Réessayez quand la connexion revient.',
  cloud_error: 'Le serveur {brand} a répondu par une erreur. Réessayez plus tard.',
  storage_full:
    "Disque plein sur ce poste : l'opération n'a PAS été enregistrée. Libérez de l'espace puis recommencez.",
  idempotency_key_reused:
    'Cette opération a déjà été enregistrée avec un autre contenu : rechargez puis recommencez.',
  not_found: 'Introuvable.',
  too_many_requests: 'Trop de demandes — réessayez dans un instant.',
});
