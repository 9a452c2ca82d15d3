import { storedAmount } from '@kavru/domain/money';
import { getDevice } from '../../devices/identity.ts';
import type { Db } from '../../store/db.ts';
import { moneyScaleIn } from '../../store/money-scale.ts';

/** A price with exactly the currency's decimals: "12" becomes "12.00" in dirhams, "500.00" becomes "500" in F CFA. */
export function canonicalPrice(price: string, scale: number): string {
  return storedAmount(price, scale).toString();
}

/**
 * A price as it was written, unless it has more decimals than the currency: every sale would refuse those.
 * What is no price at all stays as it is, so that one bad row never hides the rest of the catalogue.
 */
export function sellablePrice(price: string, scale: number): string {
  const decimals = /^-?[0-9]+\.([0-9]+)$/.exec(price.trim())?.[1]?.length ?? 0;
  return decimals > scale ? canonicalPrice(price, scale) : price;
}

/** The till that receives prices: it keeps those of its own outlet, in its own currency. */
export interface PricedTill {
  tenantId: string;
  deviceId: string;
  outletId: string;
  scale: number;
}

export function pricedTill(db: Db, tenantId: string, deviceId: string): PricedTill {
  const { outletId } = getDevice(db, deviceId, tenantId);
  return { tenantId, deviceId, outletId, scale: moneyScaleIn(db, tenantId) };
}

/** For who changed a price and when: the cloud may leave these out. */
export function isOptionalText(value: unknown): value is string | null | undefined {
  return value == null || typeof value === 'string';
}
