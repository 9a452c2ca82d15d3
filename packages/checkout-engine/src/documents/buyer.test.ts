import { countryPack } from '@kavru/domain/country-packs';
import { expect, it } from 'vitest';
import { normalizeBuyer } from './buyer.ts';

it.each([
  ['MA', { ids: { ice: '001234567000089' }, taxId: ' 12 ', rc: '' }, { ice: '001234567000089', taxId: '12' }],
  ['SN', { ids: { ninea: 'abc 1234' }, taxId: '12', rc: '7' }, { ids: { ninea: 'abc1234' } }],
  ['SN', { ice: '001234567000089', address: ' ', phone: '77' }, { phone: '77' }],
])('keeps of a buyer in %s only what the country asks for', (country, typed, kept) => {
  const buyer = normalizeBuyer(
    { name: 'Atlas', ...typed },
    { nameRequired: true, pack: countryPack(country) },
  );
  expect(buyer).toStrictEqual({ name: 'Atlas', ...kept });
});
