import type { OutletPriceChange } from '../api/calls/outlet-api.ts';
import { decimalToSend } from '../format/money.ts';

/** What one store says about one product. An empty price is the base price. */
export interface OutletTerms {
  price: string;
  listed: boolean;
}

/** By product, and only what differs from the cloud's. */
export type PriceEdits = ReadonlyMap<string, OutletTerms>;

export function termsOf(override: { unitPrice: string | null; listed: boolean } | undefined): OutletTerms {
  return { price: override?.unitPrice?.replace('.', ',') ?? '', listed: override?.listed ?? true };
}

/** A change that is undone by hand counts no more. */
export function withEdit(
  edits: PriceEdits,
  productId: string,
  edited: OutletTerms,
  stored: OutletTerms,
): PriceEdits {
  const next = new Map(edits);
  if (edited.price.trim() === stored.price && edited.listed === stored.listed) next.delete(productId);
  else next.set(productId, edited);
  return next;
}

/** The cloud keeps two decimals in every currency. Beyond the shop's own they must be zeros, or the till would round. */
export function isOutletPrice(text: string, scale: number): boolean {
  const parts = /^(?:\d{1,9}(?:[.,](\d{0,2}))?)?$/.exec(text.trim());
  return parts !== null && !/[1-9]/.test((parts[1] ?? '').slice(scale));
}

export function priceChanges(outletId: string, edits: PriceEdits): OutletPriceChange[] {
  return [...edits].map(([productId, { price, listed }]) => ({
    outletId,
    productId,
    unitPrice: decimalToSend(price) || null,
    listed,
  }));
}
