import type { CustomerGroup } from '../api/records/customers.ts';
import { trimDecimal } from '../format/exact-numbers.ts';
import { withComma } from '../format/money.ts';
import { translate } from '../language/translate.ts';

/**
 * The customer whose group prices a quote asks for; `null` for list prices. `cafe` says that this ticket knows no
 * group prices at all.
 */
export function priceCustomerIdOf(
  customer: { customerId: string; groupId?: string | null } | null | undefined,
  { cafe = false }: { cafe?: boolean } = {},
): string | null {
  return customer?.groupId && !cafe ? customer.customerId : null;
}

/** What a group pays, in one line: "3 prix spéciaux · −10 % sur le reste". */
export function priceListSummary(group: Pick<CustomerGroup, 'prices' | 'percentOff'>): string {
  const n = group.prices.length;
  if (group.percentOff === null) return n === 0 ? '' : translate('{n} prix spéciaux', { n });
  const pct = withComma(trimDecimal(group.percentOff));
  return n === 0
    ? translate('−{pct} % sur tout', { pct })
    : translate('{n} prix spéciaux · −{pct} % sur le reste', { n, pct });
}
