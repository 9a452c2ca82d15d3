import { sumOfStored } from '@kavru/checkout-engine/pricing/amounts';
import {
  type MobileMoneyMovement,
  mobileMoneyCsv,
} from '@kavru/checkout-engine/reports/mobile-money-payments';
import type { Fixed } from '@kavru/decimal/fixed';
import { parseCsvDelimiter } from '@kavru/domain/csv';
import type { JsonRecord } from '@kavru/domain/json-values';
import { matchStatement, parseStatementCsv } from '@kavru/domain/mobile-money-statement';
import { MOBILE_MONEY_PROVIDERS } from '@kavru/domain/payment-methods';
import { attachment } from '../exports/attachment.ts';
import { badField, opt, str } from '../http/fields.ts';
import type { RouteModule } from '../http/route-context.ts';

export const reportRoutes: RouteModule = (route, { engine, config, businessDate }) => {
  const { tenantId } = config;

  route('GET', '/api/reports/daily', 'manager', ({ query }) =>
    engine.dailyReport(tenantId, query.get('date') ?? businessDate()),
  );

  // Mobile money, to compare with the statements of the providers

  route('GET', '/api/reports/mobile-money', 'manager', ({ query }) => {
    const range = mobileMoneyRange(Object.fromEntries(query), businessDate());
    const rows = engine.mobileMoneyPayments(tenantId, range);
    return { ...range, rows, totals: providerTotals(rows, engine.moneyScaleOf(tenantId)) };
  });

  route('GET', '/api/reports/mobile-money.csv', 'manager', ({ query }) => {
    const range = mobileMoneyRange(Object.fromEntries(query), businessDate());
    const rows = engine.mobileMoneyPayments(tenantId, range);
    const { timeZone } = engine.getLocaleSettings(tenantId);
    const csv = mobileMoneyCsv(rows, parseCsvDelimiter(query.get('delimiter')), timeZone);
    return attachment(csv, `kavru-mobile-money_${range.from}_${range.to}.csv`, 'text/csv; charset=utf-8');
  });

  route('POST', '/api/reports/mobile-money/match', 'manager', ({ body }) => {
    if (typeof body.csvText !== 'string') throw badField("csvText must be the statement's text");
    const range = mobileMoneyRange(body, businessDate());
    const scale = engine.moneyScaleOf(tenantId);
    const movements = engine.mobileMoneyPayments(tenantId, range);
    const { rows, columns, errors } = parseStatementCsv(body.csvText, scale);
    return { ...range, columns, errors, ...matchStatement(movements, rows, { scale }) };
  });
};

/** One day by default, and every provider. */
function mobileMoneyRange(fields: JsonRecord, today: string) {
  const read = (name: string): string | undefined =>
    opt(fields[name]) === undefined ? undefined : str(fields[name], name);
  const from = read('from') ?? today;
  return { from, to: read('to') ?? from, provider: read('provider') ?? null };
}

interface ProviderTotal {
  provider: string;
  in: string;
  out: string;
  net: string;
  count: number;
}

/** In the order in which the till offers the providers, without those that had no movement. */
function providerTotals(movements: readonly MobileMoneyMovement[], scale: number): ProviderTotal[] {
  return MOBILE_MONEY_PROVIDERS.flatMap((provider) => {
    const own = movements.filter((movement) => movement.provider === provider);
    if (own.length === 0) return [];
    const moved = (direction: MobileMoneyMovement['direction']): Fixed =>
      sumOfStored(
        own.filter((movement) => movement.direction === direction),
        'amount',
        scale,
      );
    const [paidIn, paidOut] = [moved('in'), moved('out')];
    return {
      provider,
      in: paidIn.toString(),
      out: paidOut.toString(),
      net: paidIn.sub(paidOut).toString(),
      count: own.length,
    };
  });
}
