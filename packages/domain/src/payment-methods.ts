/** Every way to pay that the till knows. A country offers some of them, in its own order. */
export const TENDER_METHODS = [
  'cash',
  'external_terminal',
  'credit',
  'cheque',
  'bank_transfer',
  'loyalty',
  'mobile_money',
] as const;
export type TenderMethod = (typeof TENDER_METHODS)[number];

export const MOBILE_MONEY_PROVIDERS = [
  'wave',
  'orange_money',
  'free_money',
  'mtn_momo',
  'moov_money',
  'mixx',
  'sama_money',
  'coris_money',
] as const;
export type MobileMoneyProvider = (typeof MOBILE_MONEY_PROVIDERS)[number];

export const RETURN_REASON_CODES = [
  'defective',
  'wrong_item',
  'customer_changed_mind',
  'expired',
  'other',
] as const;
export type ReturnReasonCode = (typeof RETURN_REASON_CODES)[number];

export function isMobileMoneyProvider(value: unknown): value is MobileMoneyProvider {
  return (MOBILE_MONEY_PROVIDERS as readonly unknown[]).includes(value);
}

/** `what` names the payment in the refusal: a tender, a refund, a repayment. */
export function assertMobileMoneyProvider(
  value: unknown,
  what: 'tender' | 'refund' | 'repayment',
): asserts value is MobileMoneyProvider {
  if (!isMobileMoneyProvider(value)) {
    throw new RangeError(`a mobile-money ${what} needs its provider (${MOBILE_MONEY_PROVIDERS.join(', ')})`);
  }
}

/**
 * On a small ticket a tip may exceed the sale, up to this many minor units: 20.00 dirhams, 2000 francs CFA.
 * The payment dialog promises what the engine accepts.
 */
export const TIP_FLOOR = 2000n;

/** The largest tip that a sale takes, both in minor units. */
export function tipCap(total: bigint): bigint {
  return total > TIP_FLOOR ? total : TIP_FLOOR;
}
