/*
 * Calls the privacy routes as the shop's owner and checks what they answer and what they leave
 * stored. One shop and one till serve the three tests, so what one writes is still there for the
 * next; each therefore works on a customer of its own.
 */
import { parseCsv } from '@kavru/domain/csv';
import { addCustomer, credit, openSellingShop } from '@kavru/tests/support/selling-shop';
import { openTill } from '@kavru/tests/support/till';
import { expect, it } from 'vitest';
import { privacyRoutes } from './privacy-routes.ts';

const shop = openSellingShop({ tea: '10.00' });
const till = await openTill(shop, [privacyRoutes]);
const ask = async (route: string, body?: object) => (await till.call(shop.owner, route, body)).body;

it('takes only a real yes for a consent', async () => {
  addCustomer(shop, 'amina');
  // Pairs the error of the action with the phone read back through the export, so that a refusal
  // that had stored the number all the same would show.
  const phoneAfter = async (action: string, body: object) => {
    const { error } = await ask(`POST /api/customers/amina/${action}`, body);
    return [error, (await ask('GET /api/customers/amina/export')).customer.phone];
  };
  // The text 'false' is truthy in JavaScript, so a loose check would have taken it for a yes.
  expect(await phoneAfter('consent', { granted: 'false', phone: '0611' })).toEqual(['bad_field', null]);
  // Which error comes is left open here; what counts is that there is one and that the phone stays
  // empty.
  expect(await phoneAfter('correct', { phone: '0611', contactConsent: 'no' })).toEqual([
    expect.any(String),
    null,
  ]);
  expect(await phoneAfter('consent', { granted: true, phone: '0611' })).toEqual([undefined, '0611']);
  expect(await phoneAfter('correct', { displayName: 'Amina' })).toEqual([undefined, '0611']);
  // An emptied phone is erased, while in the call before a phone that was not sent kept its value.
  expect(await phoneAfter('correct', { phone: '' })).toEqual([undefined, null]);
});

it('hands a customer their file, and forgets them for the exact word only', async () => {
  addCustomer(shop, 'karim', { credit_ceiling: '100.00' });
  await ask('POST /api/customers/karim/consent', { granted: true, phone: '0622' });
  shop.sell([{ productId: 'tea', quantity: '1' }], [credit('10')], { customerId: 'karim' });
  const { headers, body } = await till.call(shop.owner, 'GET /api/customers/karim/export?format=csv');
  expect(headers['content-disposition']).toMatch(/"client-karim-\d{4}-\d\d-\d\d\.csv"$/);
  // The second and third columns are dropped before comparing.
  expect(parseCsv(body, ';').map(([section, , , ...rest]) => [section, ...rest].join('|'))).toEqual([
    'rubrique|type|montant|detail',
    'profil|nom||karim',
    'profil|téléphone||0622',
    'profil|plafond|100.00|',
    'profil|solde|10.00|',
    'consentement|accordé||contact_phone (declared_to_staff)',
    expect.stringMatching(/^carnet\|\w+\|10.00\|$/),
    'vente|total|10.00|crédit 10.00',
  ]);

  const anonymise = (confirm: string) =>
    ask('POST /api/customers/karim/anonymize', { confirm, reason: 'demande' });
  // The word is compared exactly: lower case and a leading space both fail, as nothing is trimmed
  // or folded.
  for (const word of ['anonymiser', ' ANONYMISER'])
    expect((await anonymise(word)).error).toBe('confirmation_required');
  expect((await ask('GET /api/customers/karim/privacy')).anonymizedAt).toBeNull();
  // Karim still owes the 10.00 of the tea sold on credit; anonymising goes through and reports
  // that balance.
  expect(await anonymise('ANONYMISER')).toMatchObject({ balance: '10.00' });
  expect((await ask('GET /api/customers/karim/privacy')).anonymizedAt).toEqual(expect.any(String));
});

it('changes what is sent of the policy, and leaves its findings to a person', async () => {
  // The period arrives as text and becomes the number 2. The text 'false' is no boolean, so it
  // counts as not sent.
  await ask('POST /api/privacy/policy', { inactiveCustomerYears: '2', autoAnonymizeInactive: 'false' });
  expect(
    (await till.call(shop.owner, 'POST /api/privacy/policy', { inactiveCustomerYears: '' })).status,
  ).toBe(422);
  expect(await ask('GET /api/privacy/policy')).toMatchObject({
    inactiveCustomerYears: 2,
    autoAnonymizeInactive: false,
  });

  // Both the device's enrolment and the customer's creation go back to 2001, far beyond the two
  // years set above.
  shop.db.run("UPDATE device_identity SET enrolled_at = '2001-01-01T00:00:00.000Z'");
  addCustomer(shop, 'gone', { created_at: '2001-01-01T00:00:00.000Z' });
  await ask('POST /api/privacy/retention-review', {});
  const flagOf = async (query: string) =>
    (await ask(`GET /api/privacy/retention-flags${query}`)).flags.find(
      (flag: { subjectId: string }) => flag.subjectId === 'gone',
    );
  await ask(`POST /api/privacy/retention-flags/${(await flagOf('')).flagId}/resolve`, {
    resolution: 'gardé',
  });
  // A resolved flag leaves the plain list and is found again with all=1, along with its
  // resolution.
  expect([await flagOf(''), await flagOf('?all=1')]).toMatchObject([undefined, { resolution: 'gardé' }]);
});
