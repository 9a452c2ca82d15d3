/*
 * Checks how texts and names are chosen for each language, and how a shop's list of languages
 * narrows the choice. The language is state of the `translate.ts` module, so the cases share it
 * and it is put back after each one.
 */
import { afterEach, beforeAll, describe, expect, it } from 'vitest';
import { applyBrand } from '../base/brand.ts';
import { loadTranslations } from './catalogues.ts';
import {
  applyDeviceLanguages,
  bilingualLabel,
  chooseLanguage,
  currentLanguage,
  intlLocale,
  localizedName,
  offeredLanguages,
  translate,
  translateWithBrand,
} from './translate.ts';

const files = import.meta.glob<Record<string, string>>('./{english,arabic}/*.json', {
  eager: true,
  import: 'default',
});

// `chooseLanguage` loads nothing by itself: without these catalogues the English lookups would
// fall back to the French text.
beforeAll(async () => {
  await Promise.all([loadTranslations('en'), loadTranslations('ar')]);
});

afterEach(() => {
  // The store is emptied first because `applyDeviceLanguages` prefers a stored choice: a leftover
  // "ar" would win over "fr".
  localStorage.clear();
  applyDeviceLanguages(['fr', 'ar', 'en'], 'fr');
});

describe('texts', () => {
  it('tells equal French words apart without showing how', () => {
    expect(translate('receipt::Reçu')).toBe('Reçu');
    chooseLanguage('en');
    expect(translate('receipt::Reçu')).toBe('Receipt');
    expect(translate('kitchen::Annulé')).toBe('Cancelled');
    // A prefix holds only small letters and hyphens, so "Big::" counts as part of the text.
    expect(translate('Big::Reçu')).toBe('Big::Reçu');
    expect(translate('Aucune traduction')).toBe('Aucune traduction');
  });

  it('fills every place, and never reads places out of a customer’s name', () => {
    // Places are filled in a single pass, so the "{b}" put in for `a` is not read again. The real
    // `{b}` has no value and stays as written.
    expect(translate('{a} et {a}, {b}', { a: '{b}', c: 1 })).toBe('{b} et {b}, {b}');
    expect(translate('il y a {n} min', { n: 5 })).toBe('il y a 5 min');
    expect(translate('il y a {n} min')).toBe('il y a {n} min');
  });

  it('names the product of the current brand', () => {
    applyBrand({ brand: { id: 'dunmo' } });
    expect(translateWithBrand('Contactez {brand}.')).toBe('Contactez Dunmo.');
    applyBrand({ brand: { id: 'unknown' } });
    expect(translateWithBrand('Contactez {brand}.', { brand: 'moi' })).toBe('Contactez moi.');
    expect(translateWithBrand('{appHost}')).not.toContain('/');
  });

  it('keeps every place in every translation: a lost one would be a lost amount', () => {
    // The set and the sorting let a translation repeat or reorder its places; only a missing or an
    // additional name counts as wrong.
    const places = (text: string) => [...new Set(text.match(/\{[^}]+\}/g))].sort().join();
    const wrong = Object.values(files).flatMap((texts) =>
      Object.entries(texts).filter(([french, translated]) => places(french) !== places(translated)),
    );
    // Had the glob matched no files, the list of wrong texts would be empty too and prove nothing.
    expect(Object.keys(files).length).toBeGreaterThan(20);
    expect(wrong).toEqual([]);
  });
});

describe('the shop’s languages', () => {
  it('holds a stored choice only where the shop offers it', () => {
    localStorage.setItem('kavru.lang', 'ar');
    // Arabic is passed over here but stays in the store, so the next call, which offers it, finds
    // it again.
    applyDeviceLanguages(['fr', 'en'], 'en');
    expect(currentLanguage()).toBe('en');
    applyDeviceLanguages(['fr', 'ar'], 'fr');
    expect(currentLanguage()).toBe('ar');
    expect(document.documentElement.dir).toBe('rtl');
    expect(intlLocale()).toBe('ar-MA-u-nu-latn');
  });

  it('changes nothing for unknown codes and falls back to the first one offered', () => {
    applyDeviceLanguages(['de'], 'de');
    expect(offeredLanguages()).toEqual(['fr', 'ar', 'en']);
    // "xx" is dropped and the default "ar" is not on offer, so the first one kept, "en", wins.
    applyDeviceLanguages(['en', 'xx', 'fr'], 'ar');
    expect(currentLanguage()).toBe('en');
    expect(bilingualLabel('DUPLICATA', 'نسخة')).toBe('DUPLICATA');
  });

  it('shows a product’s Arabic name only to Arabic readers, and only when it has one', () => {
    const tea = { nameFr: 'Thé', nameAr: 'شاي' };
    expect(localizedName(tea)).toBe('Thé');
    chooseLanguage('ar');
    expect([localizedName(tea), localizedName({ nameFr: 'Thé', nameAr: '' })]).toEqual(['شاي', 'Thé']);
  });
});
