import { sumOfStored } from '@kavru/checkout-engine/amounts';
import {
  type MobileMoneyMovement,
  mobileMoneyCsv,
} from '@kavru/checkout-engine/reports/mobile-money-payments';
import type { Fixed } from '@kavru/decimal/fixed';
import { parseCsvDelimiter } from '@kavru/domain/csv';
import { matchStatement, parseStatementCsv } from '@kavru/domain/mobile-money-statement';
import type { MobileMoneyProvider } from '@kavru/domain/payment-methods';
import { MOBILE_MONEY_PROVIDERS } from '@kavru/domain/payment-methods';
import { attachment } from '../exports/attachment.ts';
import type { Read, Sent } from '../http/declared-fields.ts';
import { badField, optionalText, requiredText, textAsSent, textOrNull } from '../http/fields.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';

const RANGE = { from: rangeFieldOf, to: rangeFieldOf, provider: rangeFieldOf };

export const reportRoutes = ({ engine, config, businessDate }: Till) => {
  const { tenantId } = config;

  return [
    route('GET /api/reports/daily', 'manager', { query: { date: textAsSent } }, ({ query }) =>
      engine.dailyReport(tenantId, query.date ?? businessDate()),
    ),

    // Mobile money, to compare with the statements of the providers

    route('GET /api/reports/mobile-money', 'manager', { query: RANGE }, ({ query }) => {
      const range = mobileMoneyRange(query, businessDate());
      const rows = engine.mobileMoneyPayments(tenantId, range);
      return { ...range, rows, totals: providerTotals(rows, engine.moneyScaleOf(tenantId)) };
    }),

    route(
      'GET /api/reports/mobile-money.csv',
      'manager',
      { query: { ...RANGE, delimiter: textOrNull } },
      ({ query }) => {
        const range = mobileMoneyRange(query, businessDate());
        const rows = engine.mobileMoneyPayments(tenantId, range);
        const { timeZone } = engine.getLocaleSettings(tenantId);
        const csv = mobileMoneyCsv(rows, parseCsvDelimiter(query.delimiter), timeZone);
        return attachment(csv, `kavru-mobile-money_${range.from}_${range.to}.csv`, 'text/csv; charset=utf-8');
      },
    ),

    route(
      'POST /api/reports/mobile-money/match',
      'manager',
      { body: { csvText: statementTextOf, ...RANGE } },
      ({ body }) => {
        const range = mobileMoneyRange(body, businessDate());
        const scale = engine.moneyScaleOf(tenantId);
        const movements = engine.mobileMoneyPayments(tenantId, range);
        const { rows, columns, errors } = parseStatementCsv(body.csvText, scale);
        return { ...range, columns, errors, ...matchStatement(movements, rows, { scale }) };
      },
    ),
  ];
};

function rangeFieldOf(value: Sent<string | null | undefined>, name: string): string | undefined {
  return optionalText(value) === undefined ? undefined : requiredText(value, name);
}

function statementTextOf(value: Sent<string>): string {
  if (typeof value === 'string') return value;
  throw badField("csvText must be the statement's text");
}

/** One day by default, and every provider. */
function mobileMoneyRange(asked: Read<typeof RANGE>, today: string) {
  const from = asked.from ?? today;
  return { from, to: asked.to ?? from, provider: asked.provider ?? null };
}

interface ProviderTotal {
  provider: MobileMoneyProvider;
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
