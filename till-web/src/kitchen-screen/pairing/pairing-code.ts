import { CODE_LENGTH, KDS_PAIRING_ALPHABET } from '@kavru/domain/shop-network/pairing-code';

const HALF = CODE_LENGTH / 2;

/** "ab c12" as "ABC2", "abcd efgh" as "ABCD-EFGH": what no code can hold is left out. */
export function typedPairingCode(text: string): string {
  const kept = [...text.toUpperCase()].filter((sign) => KDS_PAIRING_ALPHABET.includes(sign)).join('');
  return kept.length > HALF ? `${kept.slice(0, HALF)}-${kept.slice(HALF, CODE_LENGTH)}` : kept;
}

export function isCompletePairingCode(text: string): boolean {
  return text.replace('-', '').length === CODE_LENGTH;
}
