import { openTestShop } from '@kavru/tests/support/shop';
import { expect, it, test } from 'vitest';
import { redactionContext, redactText, redactValue } from './redaction.ts';
import { scrubSecrets } from './secrets.ts';

const PERSON = 'A1b2c3d4-0000-4000-8000-123456789012';
const SALE = '12345678-1234-4123-8123-123456789012';
const context = { names: ['Ben', 'Ben Ali', ' ', 'A'], personalIds: new Set([PERSON.toLowerCase()]) };

test.each([
  ['write to amina.k+x@shop.example.ma now', 'write to [email] now'],
  [`sale ${SALE} of ${PERSON}`, `sale ${SALE} of [personne-id]`],
  ['on 2026-01-15T11:00:00.123+01:00 and 2026-01-15', 'on 2026-01-15T11:00:00.123+01:00 and 2026-01-15'],
  ['from 192.168.1.20:4317', 'from [ip]:4317'],
  ['version 1.2.3.4.5', 'version 1.2.3.4.5'],
  ['call +212 6-12.34 56 78 or 0612345678', 'call [telephone] or [telephone]'],
  ['only 1234567', 'only 1234567'],
  ['BEN ALI and Benjamin', '[nom] and [nom]jamin'],
])('%s', (text, expected) => {
  expect(redactText(text, context)).toBe(expected);
});

it('reaches every text of a value and nothing else', () => {
  const value = { ben: ['Ben', 5, null, { at: true }], total: '10.00' };
  expect(redactValue(value, context)).toEqual({ ben: ['[nom]', 5, null, { at: true }], total: '10.00' });
});

it('knows the staff, customers and suppliers of the shop', () => {
  const { engine, owner } = openTestShop();
  engine.createCustomer({ ...owner, displayName: 'C++ (Rabat)' });
  engine.createSupplier({ ...owner, displayName: 'Dépôt Nord' });
  const people = redactionContext(engine, owner);
  expect(redactText(`${owner.staffId} c++ (rabat) DÉPÔT NORD test owner`, people)).toBe(
    '[personne-id] [nom] [nom] [nom]',
  );
});

test.each([
  ['Authorization: Bearer abc.def', 'Authorization: [secret] [secret]'],
  ['basic dXNlcg== failed', 'basic [secret] failed'],
  ['x-api-key=12ab&page=2', 'x-api-key=[secret]&page=2'],
  ['{"deviceToken": "a \\" b", "n": 1}', '{"deviceToken": [secret], "n": 1}'],
  ["password='cut off", 'password=[secret]'],
  ['pin: 4711, spin: 3', 'pin: [secret], spin: 3'],
])('no secret is kept: %s', (text, expected) => {
  expect(scrubSecrets(text)).toBe(expected);
  expect(scrubSecrets(expected)).toBe(expected);
});
