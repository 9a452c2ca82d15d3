/*
 * Chooses the words for a failed request for an owner's code. Codes in the table get a text fitted
 * to this card, a few others keep the application's usual words, and whatever remains ends in one
 * general sentence.
 */
import { ApiError } from '../api/request.ts';
import { markTranslatable, translate, translateWithBrand } from '../language/translate.ts';
import { errorMessage } from '../refusals/error-text.ts';

/**
 * Holds the source texts; translation and the brand's name are applied at lookup, so the language
 * in use at that moment counts. In a `Map`, a code that happens to be named like a built-in object
 * property finds nothing.
 */
const MESSAGES: ReadonlyMap<string, string> = new Map(
  Object.entries(
    markTranslatable({
      invalid_mfa_code:
        "Code de l'application incorrect ou déjà utilisé. Attendez le code suivant puis réessayez.",
      owner_not_found: 'Aucun compte du tableau de bord avec cet e-mail pour ce magasin.',
      owner_not_synced:
        'Le serveur ne connaît pas encore votre compte. Vérifiez la connexion internet, attendez la synchronisation puis réessayez.',
      owner_factor_required: 'Seul un propriétaire avec la double authentification peut obtenir ce code.',
      owner_factor_unavailable:
        'Le serveur ne peut pas vérifier votre code pour le moment. Contactez le support {brand}.',
      cloud_unreachable: 'Le serveur {brand} est injoignable. Vérifiez la connexion internet puis réessayez.',
      rate_limited: 'Trop de codes demandés. Réessayez dans quelques minutes.',
      device_rejected: 'Le serveur ne reconnaît pas ce poste. Contactez le support {brand}.',
    }),
  ),
);

/** Why the cloud gave the owner no code. */
export function ownerCodeErrorMessage(error: unknown): string {
  // Only an `ApiError` carries a code. Other failures have nothing to look up and get the general
  // sentence.
  const code = error instanceof ApiError ? error.code : '';
  // The usual words name the day from which it will work.
  if (code === 'owner_factor_pending' || code.startsWith('device_key_')) return errorMessage(error);
  const text = MESSAGES.get(code);
  return text ? translateWithBrand(text) : translate("Impossible d'obtenir un code pour le moment.");
}
