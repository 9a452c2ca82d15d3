import { label, STEP, utf8 } from './channel-labels.ts';

/** Without I, L, O, 0 and 1, which are taken for each other. */
export const KDS_PAIRING_ALPHABET = 'ABCDEFGHJKMNPQRSTUVWXYZ23456789';
export const CODE_LENGTH = 8;

/** What one guess at a code costs whoever overheard a proof: scrypt with 16 MiB. */
export const CODE_KEY_COST = { N: 16384, r: 8, p: 1 } as const;

/** A code as it was issued, from what somebody typed. */
export function normaliseKdsCode(code: unknown): string {
  return typeof code === 'string' ? code.replace(/[\s-]/g, '').toUpperCase() : '';
}

/** The password and the salt of a code's key. */
export function codeKeyInputs(code: string, hub: string): [Uint8Array, Uint8Array] {
  return [utf8(normaliseKdsCode(code)), label(STEP.CodeKey, hub)];
}
