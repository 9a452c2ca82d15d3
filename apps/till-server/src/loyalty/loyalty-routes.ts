import { maxRedeemable } from '@kavru/checkout-engine/loyalty/points';
import { Fixed } from '@kavru/decimal/fixed';
import { isPlainAmount, MAD_SCALE } from '@kavru/domain/money';
import type { Sent } from '../http/declared-fields.ts';
import {
  decimalOf,
  decimalOrNull,
  isPresent,
  numberOr,
  offUnlessTrue,
  optionalText,
} from '../http/fields.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';

const ENTRIES_SHOWN = 100;

export const loyaltyRoutes = (till: Till) => {
  const { engine, config, sharedTills } = till;
  const { tenantId } = config;

  return [
    route('GET /api/loyalty', 'auth', () => engine.getLoyaltyProgram(tenantId)),

    route(
      'POST /api/loyalty',
      'manager',
      { body: { enabled: offUnlessTrue, pointsPerMad: rateOr('1') } },
      ({ actor, body }) => engine.setLoyaltyProgram({ ...actor, ...body }),
    ),

    route('GET /api/loyalty/redemption', 'auth', () => engine.getLoyaltyRedemption(tenantId)),

    route(
      'POST /api/loyalty/redemption',
      'manager',
      {
        body: {
          enabled: offUnlessTrue,
          pointsPerMad: rateOr('10'),
          minPoints: numberOr(0),
          maxPerSale: decimalOrNull,
          approvalAbove: decimalOrNull,
        },
      },
      ({ actor, body }) => engine.setLoyaltyRedemption({ ...actor, ...body }),
    ),

    route(
      'GET /api/customers/:customerId/loyalty',
      'auth',
      { query: { due: optionalText } },
      ({ params, query }) => loyaltyView(till, params.customerId, query.due),
    ),

    // Looks at what the cloud could still grant. The sale itself asks for exactly what it spends.
    route(
      'POST /api/customers/:customerId/loyalty/prepare',
      'auth',
      { body: { due: optionalText } },
      async ({ params, body }) => {
        const available = await sharedTills.loyaltyAvailable(params.customerId);
        return loyaltyView(till, params.customerId, body.due, available);
      },
    ),
  ];
};

function rateOr(usual: string) {
  return (value: Sent<string | null | undefined>): string => (isPresent(value) ? decimalOf(value) : usual);
}

/** What the cashier sees of a customer's points while a sale of `due` is being paid. */
function loyaltyView(
  { engine, config: { tenantId } }: Till,
  customerId: string,
  due: string | undefined,
  available: number | null = null,
) {
  const own = engine.loyaltySpendable(tenantId, customerId);
  const spendable = own.shared && available !== null ? { ...own, points: own.points + available } : own;
  const redemption = engine.getLoyaltyRedemption(tenantId);
  const amountDue = readAmountDue(due, engine.moneyScaleOf(tenantId));
  const usable = redemption.enabled ? spendable.points : 0;
  return {
    balance: engine.getLoyaltyBalance(tenantId, customerId),
    entries: engine.listLoyaltyLedger(tenantId, customerId, ENTRIES_SHOWN),
    spendable,
    redemption,
    ...(amountDue && { maxAmount: maxRedeemable(redemption, usable, amountDue).toString() }),
  };
}

/**
 * At the scale of the shop's currency: what it makes of the amount must be something that the sale accepts. A screen
 * may send "500.00" also where there are no decimals. Null for what is no amount.
 */
function readAmountDue(text: string | undefined, scale: number): Fixed | null {
  return isPlainAmount(text) ? Fixed.fromString(text, MAD_SCALE).rescale(scale, 'DOWN') : null;
}
