/*
 * Pins how a setting selects a brand, ignoring case and surrounding spaces and taking the default
 * when unset or blank, and that the brand table is frozen at depth.
 */
import { expect, it } from 'vitest';
import { BRANDS, BrandConfigError, brandFromEnv } from './brands.ts';

it.each([
  [undefined, 'kavru'],
  ['  ', 'kavru'],
  ['DUNMO', 'dunmo'],
  [' dunmo ', 'dunmo'],
])('the setting %j sells the till as %s', (setting, id) => {
  expect(brandFromEnv({ KAVRU_BRAND: setting }).id).toBe(id);
});

// `constructor` is a name every plain object inherits, so only an own-property check refuses it.
// The message quotes the setting untrimmed, as in `" Acme "`.
it.each(['acme', ' Acme ', 'constructor'])('the till never starts under a guessed brand: %j', (setting) => {
  const select = () => brandFromEnv({ KAVRU_BRAND: setting });
  expect(select).toThrow(BrandConfigError);
  expect(select).toThrow(
    `KAVRU_BRAND=${JSON.stringify(setting)} is not a known brand (expected one of: kavru, dunmo)`,
  );
});

it('a running till cannot change its brand', () => {
  expect(() => Object.assign(BRANDS.kavru.colours, { primary: '#000000' })).toThrow(TypeError);
  expect(() => Object.assign(BRANDS, { acme: BRANDS.kavru })).toThrow(TypeError);
});
