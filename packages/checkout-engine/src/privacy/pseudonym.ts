import { sha256Hex } from '@kavru/domain/ids-and-hashes';

/** Stands where a note was: it may have named the customer. */
export const ANONYMIZED_NOTE = '[anonymisé]';

/** Made from the id alone, so every till gives the customer the same one. */
export function customerPseudonym(customerId: string): string {
  return `Client #${sha256Hex(customerId).slice(0, 6).toUpperCase()}`;
}
