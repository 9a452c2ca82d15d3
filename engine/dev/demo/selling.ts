import { newId } from '@kavru/domain/ids-and-hashes';
import type { Fields, TillClient } from './till-client.ts';

type Checkout = Fields<'POST /api/checkout'>;

/** Sells a basket at the price that the till quotes, and gives the sale's id. */
export async function sell(
  call: TillClient,
  method: Checkout['tenders'][number]['method'],
  basket: Omit<Checkout, 'checkoutId' | 'tenders'>,
): Promise<string> {
  const { total } = await call('POST /api/quote', { lines: basket.lines });
  const { sale } = await call('POST /api/checkout', {
    ...basket,
    checkoutId: newId(),
    tenders: [{ method, amount: total }],
  });
  return sale.saleId;
}

/** The ids that the till has given to what the tables of a demonstration call by name. */
export class IdsByName extends Map<string, string> {
  of(name: string): string {
    const id = this.get(name);
    if (id === undefined) throw new Error(`The demonstration has no "${name}".`);
    return id;
  }
}

/** The catalogue writes the rate after the name. */
const VAT_NAMES = { '0': 'Exonéré', '10': 'Réduit', '20': 'Normal' };

/** Gives its name, by which products refer to it. */
export async function addVatRate(call: TillClient, ratePercent: keyof typeof VAT_NAMES): Promise<string> {
  const name = VAT_NAMES[ratePercent];
  await call('POST /api/tax-categories', { name, ratePercent });
  return name;
}
