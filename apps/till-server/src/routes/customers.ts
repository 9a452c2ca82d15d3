import type { CustomerStatement } from '@kavru/checkout-engine/customers/statements';
import type { JsonRecord } from '@kavru/domain/json-values';
import { edited, opt, str, textOf } from '../http/fields.ts';
import type { RouteModule, Till } from '../http/route-context.ts';
import { storeHeader } from '../printing/documents.ts';
import { queuePrint } from '../printing/print-requests.ts';
import { loadPrinterSettings } from '../printing/printer-settings.ts';
import { statementToEscPos } from '../printing/statement-layout.ts';
import { requireOfferedProvider } from '../requests/tenders.ts';

const ENTRIES_SHOWN = 200;

export const customerRoutes: RouteModule = (route, till) => {
  const { engine, config } = till;
  const { tenantId } = config;

  route('GET', '/api/customers', 'auth', () => engine.listCustomers(tenantId));

  route('POST', '/api/customers', 'auth', ({ actor, body }) => {
    const displayName = str(body.displayName, 'displayName');
    const phone = opt(body.phone);
    // Without a number there is nothing to consent to.
    const contactConsent = phone !== undefined && body.contactConsent === true ? true : undefined;
    return engine.createCustomer({ ...actor, displayName, phone, contactConsent });
  });

  route('GET', '/api/customer-groups', 'auth', () => ({ groups: engine.listCustomerGroups(tenantId) }));

  route('POST', '/api/customers/:customerId/group', 'manager', ({ actor, params, body }) =>
    engine.setCustomerGroup({ ...actor, ...params, groupId: opt(body.groupId) ?? null }),
  );

  // The customer's account

  route('POST', '/api/customers/:customerId/ceiling', 'auth', ({ actor, params, body }) =>
    engine.setCreditCeiling({ ...actor, ...params, ceiling: str(body.ceiling, 'ceiling') }),
  );

  route('POST', '/api/customers/:customerId/repay', 'auth', ({ poster, params, body }) => {
    if (body.method === 'mobile_money') {
      requireOfferedProvider(body.provider, engine.getCountryPack(tenantId));
    }
    return engine.recordRepayment({
      ...poster,
      ...params,
      amount: str(body.amount, 'amount'),
      cash: body.cash !== false,
      // Null is not the same as no method: it is refused.
      method: edited(body.method),
      // As it was sent: the engine knows the providers.
      provider: body.provider as string | null | undefined,
      reference: opt(body.reference),
      note: opt(body.note),
    });
  });

  route('POST', '/api/customers/:customerId/adjust', 'auth', ({ actor, params, body }) =>
    engine.adjustCustomerBalance({
      ...actor,
      ...params,
      direction: textOf(body.direction),
      amount: str(body.amount, 'amount'),
      reason: textOf(body.reason),
    }),
  );

  route('GET', '/api/customers/:customerId/ledger', 'auth', ({ params: { customerId } }) => ({
    balance: engine.getCustomerBalance(tenantId, customerId),
    entries: engine.listCustomerLedger(tenantId, customerId, ENTRIES_SHOWN),
  }));

  // Statements

  route('GET', '/api/customers/:customerId/statement', 'auth', ({ params, query }) => ({
    statement: statementOf(till, params.customerId, { from: query.get('from'), to: query.get('to') }),
    store: storeHeader(till),
    generatedAt: new Date().toISOString(),
  }));

  route('POST', '/api/customers/:customerId/statement/print', 'auth', ({ params, body, session }) => {
    const { customerId } = params;
    const statement = statementOf(till, customerId, body);
    const printedAt = new Date().toISOString();
    return queuePrint(till, {
      jobId: opt(body.jobId),
      kind: 'statement',
      documentId: `${customerId}:${statement.from}:${statement.to}`,
      wantOriginal: false,
      staffId: session.staffId,
      render: () => {
        const { paperWidth } = loadPrinterSettings(config.dbPath);
        const { currency } = engine.getLocaleSettings(tenantId);
        return {
          bytes: statementToEscPos(statement, storeHeader(till), { paperWidth, printedAt, currency }),
        };
      },
    });
  });
};

/** By default of this month up to today. */
function statementOf(
  { engine, config, businessDate }: Till,
  customerId: string,
  { from, to }: JsonRecord,
): CustomerStatement {
  const today = businessDate();
  return engine.customerStatement(config.tenantId, customerId, {
    from: opt(from) ?? `${today.slice(0, 'YYYY-MM'.length)}-01`,
    to: opt(to) ?? today,
  });
}
