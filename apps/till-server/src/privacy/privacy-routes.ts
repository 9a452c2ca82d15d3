/*
 * Turns a manager's requests about customer data into calls on the checkout engine. A route with
 * input declares a reader for each field, and its handler merges the actor, the path parameters
 * and the fields read into one argument. The readers settle what absent or odd input means; the
 * rest is left to the engine. The lists of consents and flags take the tenant from the till's
 * configuration instead of from the actor.
 */
import { ANONYMISE_WORD } from '@kavru/domain/input-limits';
import type { Sent } from '../http/declared-fields.ts';
import { numberOf, offUnlessTrue, queryFlag, requiredFlag, textAsSent, textOf } from '../http/fields.ts';
import { HttpError } from '../http/http-error.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import { customerFile } from './customer-file.ts';

const CORRECTION = {
  displayName: textAsSent,
  // Null passes through as it is, apart from undefined, which stands for a phone that was not
  // sent.
  phone: (value: Sent<string | null | undefined>) => (value === null ? null : textAsSent(value)),
  contactConsent: offUnlessTrue,
};

/** What is not sent keeps its value. */
const POLICY = {
  inactiveCustomerYears: yearsOf,
  evidenceRetentionYears: yearsOf,
  // Anything but a real boolean counts as not sent: 'true' as text leaves the setting as it was
  // instead of switching it on.
  autoAnonymizeInactive: (value: Sent<boolean | undefined>) =>
    typeof value === 'boolean' ? value : undefined,
};

/** What customers may ask about their data, and how long the shop keeps it. */
export const privacyRoutes = ({ engine, config: { tenantId } }: Till) => [
  route('GET /api/customers/:customerId/privacy', 'manager', ({ params: { customerId } }) => ({
    consents: engine.listCustomerConsents(tenantId, customerId),
    anonymizedAt: engine.customerAnonymizedAt(tenantId, customerId),
  })),

  route(
    'GET /api/customers/:customerId/export',
    'manager',
    { query: { format: textAsSent } },
    ({ actor, params, query }) =>
      customerFile(
        engine.exportCustomerData({ ...actor, ...params }),
        query.format === 'csv' ? 'csv' : 'json',
      ),
  ),

  route(
    'POST /api/customers/:customerId/correct',
    'manager',
    { body: CORRECTION },
    ({ actor, params, body }) => engine.correctCustomer({ ...actor, ...params, ...body }),
  ),

  route(
    'POST /api/customers/:customerId/consent',
    'manager',
    { body: { granted: requiredFlag, phone: textAsSent } },
    ({ actor, params, body }) => engine.setContactConsent({ ...actor, ...params, ...body }),
  ),

  route(
    'POST /api/customers/:customerId/anonymize',
    'manager',
    { body: { confirm: requireConfirmation, reason: textAsSent } },
    ({ actor, params, body }) => engine.anonymizeCustomer({ ...actor, ...params, reason: body.reason }),
  ),

  route('GET /api/privacy/policy', 'manager', () => engine.getPrivacyPolicy()),

  route('POST /api/privacy/policy', 'manager', { body: POLICY }, ({ actor, body }) =>
    engine.setPrivacyPolicy({ ...actor, ...body }),
  ),

  route('GET /api/privacy/retention-flags', 'manager', { query: { all: queryFlag } }, ({ query }) => ({
    flags: engine.listRetentionFlags(tenantId, { includeResolved: query.all }),
  })),

  route('POST /api/privacy/retention-review', 'manager', ({ actor }) => engine.runRetentionReview(actor)),

  route(
    'POST /api/privacy/retention-flags/:flagId/resolve',
    'manager',
    { body: { resolution: textOf } },
    ({ actor, params, body }) => engine.resolveRetentionFlag({ ...actor, ...params, ...body }),
  ),
];

/**
 * Stands as the reader of the confirm field, so a wrong word throws and the customer is not
 * anonymised. It returns nothing, and the handler passes on the reason alone. The comparison is
 * strict, without trimming or change of case.
 */
function requireConfirmation(value: Sent<string>): void {
  if (value === ANONYMISE_WORD) return;
  throw new HttpError(
    400,
    'confirmation_required',
    `type ${ANONYMISE_WORD} to confirm this irreversible action`,
  );
}

/** An emptied field is no period, and is refused as such. */
function yearsOf(value: Sent<number | string | undefined>): number | undefined {
  // Undefined keeps the stored period. An empty text gives no number and becomes 0, which the
  // engine refuses with 422, so clearing the field cannot pass for leaving it alone.
  return value === undefined ? undefined : (numberOf(value) ?? 0);
}
