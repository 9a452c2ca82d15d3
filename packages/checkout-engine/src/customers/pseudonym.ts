import { sha256Hex } from '@kavru/domain/ids-and-hashes';
import type { CustomerRow } from './customer-records.ts';

/** Made from the id alone, so every till gives the customer the same one. */
export function customerPseudonym(customerId: string): string {
  return `Client #${sha256Hex(customerId).slice(0, 6).toUpperCase()}`;
}

/** Also at another till, of which the directory tells no more than the new name. */
export function isAnonymised({ customer_id, display_name, anonymized_at }: CustomerRow): boolean {
  return anonymized_at !== null || display_name === customerPseudonym(customer_id);
}
