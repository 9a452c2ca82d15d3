/*
 * Turns whatever was thrown into one sentence for the user, going from the most exact text to the
 * vaguest. A reason listed in ERROR_REASONS comes first, then a text built around a number, time
 * or till from the answer, then the general text of the code, and last a sentence that merely
 * names the code. The answer's data is untyped, so each value is checked before use, and one that
 * does not fit leads to the next step instead of an error. Currency and decimals are read from the
 * session at the moment of the message.
 */
import { TIP_FLOOR } from '@kavru/domain/payment-methods';
import { ApiError } from '../api/request.ts';
import { formatDayAndTime, formatTime } from '../format/dates.ts';
import { currencyUnit, currentLocale } from '../format/locale.ts';
import { formatDecimal, fromMinorUnits } from '../format/money.ts';
import { type TextValues, translate, translateWithBrand } from '../language/translate.ts';
import { ERROR_MESSAGES } from './error-messages.ts';
import { ERROR_REASONS } from './error-reasons.ts';

type ErrorData = Readonly<Record<string, unknown>>;

/** One sentence for whatever went wrong, in the user's language. Never fails. */
export function errorMessage(error: unknown): string {
  if (!(error instanceof ApiError)) return translate('Erreur inattendue.');
  const { code, status, data = {} } = error;
  // Both helpers return undefined for "nothing more exact to say". { why: 'unknown' } on
  // approval_invalid passes through both and ends at the general text below.
  const precise = reasonText(code, data) ?? detailText(code, data);
  if (precise !== undefined) return precise;
  // The code's own text wins over the status: 'too_many_requests' with 429 keeps its wording,
  // while the unlisted 'something' with 429 gets the one of rate_limited.
  const text = ERROR_MESSAGES.get(code) ?? (status === 429 ? ERROR_MESSAGES.get('rate_limited') : undefined);
  if (text === undefined) return translate('Erreur inattendue ({code}).', { code });
  // The one of perhaps many units or articles that was refused.
  const subject = data.serial ?? data.productName;
  return (typeof subject === 'string' ? `${subject} — ` : '') + translateWithBrand(text);
}

function reasonText(code: string, data: ErrorData): string | undefined {
  const reasons = ERROR_REASONS.get(code);
  const reason = reasons && data[reasons.field];
  const text = typeof reason === 'string' ? reasons?.texts.get(reason) : undefined;
  // The values for {cap} and {currency} are worked out for tip_invalid alone; a new text with
  // other places needs its values added here, or they stay open.
  return text === undefined
    ? undefined
    : translateWithBrand(text, code === 'tip_invalid' ? tipCeiling() : {});
}

function tipCeiling(): TextValues {
  return { cap: tipFloorText(currentLocale().scale), currency: currencyUnit() };
}

/** The floor as the message about too large a tip names it. */
export function tipFloorText(scale: number): string {
  // The floor is held in minor units, so the scale decides how it reads: the same number gives
  // 20,00 at scale 2 and 2 000 at scale 0.
  return formatDecimal(fromMinorUnits(TIP_FLOOR, scale), scale);
}

/** Texts that name a number, a time or a till of the answer. */
function detailText(code: string, data: ErrorData): string | undefined {
  // A case whose value is missing or of the wrong type returns undefined, so no sentence appears
  // with an empty place in it.
  const { attemptsRemaining: n, trustedAt, lockedUntil, holderPrefix: p } = data;
  switch (code) {
    case 'wrong_pin':
      if (typeof n !== 'number') return undefined;
      return translate('Code PIN incorrect — encore {n} essai(s) avant verrouillage.', { n });
    case 'invalid_mfa_code':
      if (typeof n !== 'number') return undefined;
      return translate("Code d'authentification incorrect — encore {n} essai(s) avant verrouillage.", { n });
    case 'account_locked':
      if (!isInstant(lockedUntil)) return undefined;
      return translate("Compte verrouillé jusqu'à {time} après trop d'essais.", {
        time: formatTime(lockedUntil),
      });
    case 'owner_factor_pending':
      if (!isInstant(trustedAt)) return undefined;
      return translate(
        'La double authentification de ce propriétaire vient de changer : par sécurité, elle servira à obtenir ce code à partir du {date}.',
        { date: formatDayAndTime(trustedAt) },
      );
    case 'device_key_pending':
      if (!isInstant(trustedAt)) return undefined;
      return translate(
        "La clé de sécurité de cette caisse vient d'être enregistrée : par sécurité, elle servira à obtenir ce code à partir du {date}.",
        { date: formatDayAndTime(trustedAt) },
      );
    case 'cafe_order_other_till':
      if (typeof p !== 'string') return undefined;
      return translate(
        'Cette commande est tenue par la caisse {p} : utilisez « Reprendre ici » ou encaissez sur la caisse {p}.',
        { p },
      );
    case 'cafe_handover_timeout':
      if (typeof p !== 'string') return undefined;
      return translate('La caisse {p} ne répond pas — encaissez sur {p}.', { p });
    default:
      return undefined;
  }
}

/** A text that is no date would make the browser's formatting fail, and with it the message. */
function isInstant(value: unknown): value is string {
  return typeof value === 'string' && !Number.isNaN(Date.parse(value));
}
