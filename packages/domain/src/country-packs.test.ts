import { describe, expect, it } from 'vitest';
import {
  COUNTRY_PACKS,
  countryPack,
  currencyNote,
  demoNoticeText,
  isValidIdentity,
  packDemoNotice,
  UnknownCountryError,
} from './country-packs.ts';
import { currencySymbol, moneyScale } from './money.ts';
import { isValidTimeZone } from './time/local-time.ts';

it.each(['ma', 'FR', '', 'constructor'])('the till does not trade by guessed rules in %j', (code) => {
  expect(() => countryPack(code)).toThrow(UnknownCountryError);
  expect(() => countryPack(code)).toThrow(`unknown country pack: ${JSON.stringify(code)}`);
});

it('every pack agrees with itself and with the money rules', () => {
  expect([...COUNTRY_PACKS.keys()]).toEqual(['MA', 'SN', 'CI', 'TG', 'ML', 'BF']);
  for (const pack of COUNTRY_PACKS.values()) {
    const { code, scale, symbol } = pack.currency;
    expect([scale, symbol]).toEqual([moneyScale(code), currencySymbol(code)]);
    expect(pack.vatRates).toContain(pack.defaultVatRate);
    expect(isValidTimeZone(pack.timeZone)).toBe(true);
    expect(pack.tenderMethods.includes('mobile_money')).toBe(pack.mobileMoneyProviders.length > 0);
  }
});

it('documents of a demo country say that they are not compliant', () => {
  const notice = 'Document de démonstration — non conforme / Demonstration document — not compliant';
  const notices = [...COUNTRY_PACKS.values()].map(packDemoNotice);
  expect(notices).toEqual([null, null, notice, notice, notice, notice]);
  expect(demoNoticeText(['fr', 'ar', 'en'])).toBe(notice);
  expect(demoNoticeText(['ar'])).toBe('');
});

it('the note under amounts names the currency', () => {
  expect(['MAD', 'XOF', 'XAF'].map(currencyNote)).toEqual([
    'Montants en MAD (dirhams)',
    'Montants en francs CFA (XOF)',
    'Montants en XAF',
  ]);
});

describe('an invoice carries well-formed registration numbers only', () => {
  it.each([
    ['MA', 'ice', '001234567000089', true],
    ['MA', 'ice', '00123456700008', false],
    ['MA', 'ice', '00123456700008 ', false],
    ['MA', 'rc', '12/345 B-2', true],
    ['CI', 'ncc', '1234567a', true],
    ['BF', 'ifu', '12345678A', true],
    ['BF', 'ifu', '1234567A', false],
    ['SN', 'rccm', 'SN-DKR-2020-B-1', true],
    ['SN', 'rccm', 'SN-DKR\n2020', false],
    ['SN', 'rccm', 'SN-DKR-2020\n', false],
  ])('%s %s %j: %s', (country, key, value, valid) => {
    const spec = countryPack(country).sellerIds.find((id) => id.key === key)!;
    expect(isValidIdentity(spec, value)).toBe(valid);
  });
});
