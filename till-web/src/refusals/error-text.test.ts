/*
 * Checks the sentences that errorMessage makes from refusals, first by single examples and then
 * over the whole stock of texts. Most checks go through the refusal helper, which wraps a code,
 * its data and a status in an ApiError, so lookup, fallback and the filling of places are tested
 * together. The last but one test walks through ERROR_MESSAGES and ERROR_REASONS themselves, so a
 * newly added text is checked without a new example. The session's currency is shared state and is
 * put back after each test.
 */
import { afterEach, describe, expect, it } from 'vitest';
import { ApiError } from '../api/request.ts';
import { applyBrand } from '../base/brand.ts';
import { setSessionLocale } from '../format/locale.ts';
import { ERROR_MESSAGES, MESSAGES_BY_AREA } from './error-messages.ts';
import { ERROR_REASONS } from './error-reasons.ts';
import { errorMessage } from './error-text.ts';

const refusal = (code: string, data: Record<string, unknown> = {}, status = 409) =>
  errorMessage(new ApiError(status, code, 'in English', data));

const localeOf = (currency: string) => ({ locale: { currency } }) as Parameters<typeof setSessionLocale>[0];

// One test below switches to XOF; without this the tests after it would word amounts in that
// currency.
afterEach(() => setSessionLocale(localeOf('MAD')));

describe('the cashier reads why', () => {
  // Several rows test the way back to the general text: an unlisted `why`, a missing
  // attemptsRemaining, and a lockedUntil that is no date. 'constructor' is a name plain objects
  // inherit, so it shows that the lookups find listed codes alone.
  it.each<[string, Record<string, unknown>, string]>([
    [
      'approval_invalid',
      { why: 'expired' },
      'La validation du gérant a expiré (5 minutes). Demandez-la à nouveau.',
    ],
    [
      'approval_invalid',
      { why: 'unknown' },
      "La validation du gérant n'est plus valable. Demandez-la à nouveau.",
    ],
    ['wrong_pin', { attemptsRemaining: 2 }, 'Code PIN incorrect — encore 2 essai(s) avant verrouillage.'],
    ['wrong_pin', {}, 'Code PIN incorrect.'],
    ['cafe_handover_timeout', { holderPrefix: 'T2' }, 'La caisse T2 ne répond pas — encaissez sur T2.'],
    ['cafe_handover_timeout', {}, "L'autre caisse ne répond pas : encaissez sur cette caisse-là."],
    [
      'cafe_handover_refused',
      { reason: 'stale' },
      "L'autre caisse ne répond pas : encaissez sur cette caisse-là.",
    ],
    [
      'account_locked',
      { lockedUntil: 'soon' },
      "Compte verrouillé après trop d'essais. Réessayez plus tard.",
    ],
    [
      'product_sold_out',
      { productId: 'p', reason: 'more_than_sent' },
      'Produit épuisé : remettez la quantité déjà envoyée.',
    ],
    ['serial_duplicate', { serial: 'CH25-0001' }, 'CH25-0001 — Le même numéro de série est saisi deux fois.'],
    ['constructor', {}, 'Erreur inattendue (constructor).'],
  ])('%s %o', (code, data, text) => {
    expect(refusal(code, data)).toBe(text);
  });

  it('speaks of 24 hours only while the date is unknown', () => {
    expect(refusal('owner_factor_pending')).toContain('dans 24 heures');
    expect(refusal('owner_factor_pending', { trustedAt: '2025-03-30T10:00:00Z' })).toMatch(
      /à partir du 30 mars/,
    );
  });

  it('knows a flood by its status unless the code says more', () => {
    expect(refusal('something', {}, 429)).toBe(ERROR_MESSAGES.get('rate_limited'));
    expect(refusal('too_many_requests', {}, 429)).toBe('Trop de demandes — réessayez dans un instant.');
  });

  it('names the largest tip in the shop’s currency', () => {
    expect(refusal('tip_invalid', { reason: 'too_large' })).toContain('(ou 20,00 MAD sur un petit ticket)');
    setSessionLocale(localeOf('XOF'));
    expect(refusal('tip_invalid', { reason: 'too_large' })).toContain('(ou 2\u202f000 F CFA sur');
  });

  it('words no code in two areas', () => {
    // A Map holds a key once, so a code worded in two areas makes the left list longer than the
    // right one and the test fails.
    expect(MESSAGES_BY_AREA.flatMap(Object.keys)).toEqual([...ERROR_MESSAGES.keys()]);
  });

  it('says each refusal in a French sentence, with no place left open and nothing of the programmer’s', () => {
    // The field comes from the entry, so that reasons under `why` are reached as well as those
    // under `reason`.
    const reasons = [...ERROR_REASONS].flatMap(([code, { field, texts }]) =>
      [...texts.keys()].map((reason) => refusal(code, { [field]: reason })),
    );
    const said = [...[...ERROR_MESSAGES.keys()].map((code) => refusal(code)), ...reasons];
    const faults = {
      'no sentence': /^[^\p{Lu}]|\s$/u,
      'a place or a code': /[{}]|[a-z]_[a-z]|undefined|in English|Erreur inattendue/,
      'not French typography': /\S[;?!]|\S: |«\S|\S»|["’\u00a0]|\.\.\.| {2}/,
    };
    // The patterns carry no g flag: with it, test() would remember its position from one text to
    // the next and could miss a fault. Each filter lists the offending sentences, so a failure
    // shows them beside the name of the fault.
    for (const [fault, pattern] of Object.entries(faults)) {
      expect(
        said.filter((text) => pattern.test(text)),
        fault,
      ).toEqual([]);
    }
  });

  it('has words for everything else', () => {
    expect(errorMessage(new TypeError('bug'))).toBe('Erreur inattendue.');
    expect(errorMessage(undefined)).toBe('Erreur inattendue.');
    applyBrand({ brand: { id: 'dunmo' } });
    expect(refusal('cloud_error')).toBe('Le serveur Dunmo a répondu par une erreur. Réessayez plus tard.');
    expect(refusal('cafe_menu_file_invalid', { reason: 'shape' })).toBe(
      "Ce fichier n'est pas un menu Dunmo.",
    );
  });
});
