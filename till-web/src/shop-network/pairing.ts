import { DEFAULT_BRAND_ID } from '@kavru/domain/brands';
import { CODE_LENGTH } from '@kavru/domain/shop-network/pairing-code';
import type { Answer, Item } from '../api/routes.ts';
import { minutesAndSeconds } from '../format/duration.ts';

export type IssuedCode = Answer<'POST /api/kds/pairing-codes'>;
/** The paired devices, and what became of the latest code. */
export type Pairings = Answer<'GET /api/kds/screens'>;
export type PairedDevice = Item<Pairings['screens']>;

export const PAIRING_POLL_MS = 2000;

export type PairingStep =
  | { step: 'code'; failedAttempts: number; failedIps: readonly string[] }
  | { step: 'pending' | 'paired'; screen: PairedDevice }
  | { step: 'locked'; failedIps: readonly string[] }
  | { step: 'gone' | 'expired' | 'replaced' };

/** How far a code has come. `pairings` must have been asked for after the code was issued. */
export function pairingStep(issued: IssuedCode, pairings: Pairings | undefined, now: number): PairingStep {
  const code = pairings?.code;
  if (pairings && code?.codeId !== issued.codeId) return { step: 'replaced' };
  if (code?.invalidatedReason === 'too_many_attempts') return { step: 'locked', failedIps: code.failedIps };
  if (code?.usedByScreenId) {
    const screen = pairings?.screens.find(({ screenId }) => screenId === code.usedByScreenId);
    return screen ? { step: screen.status === 'pending' ? 'pending' : 'paired', screen } : { step: 'gone' };
  }
  if (code?.invalidatedReason) return { step: 'replaced' };
  if (now >= Date.parse(issued.expiresAt)) return { step: 'expired' };
  return { step: 'code', failedAttempts: code?.failedAttempts ?? 0, failedIps: code?.failedIps ?? [] };
}

/** The address that a device opens. With a code it pairs by itself, and shows the shop's brand from the start. */
export function pairingLink(address: string, port: number, code?: string, brandId?: string): string {
  const page = `http://${address}:${port}/kds/`;
  if (code === undefined) return page;
  const brand = brandId && brandId !== DEFAULT_BRAND_ID ? `&brand=${encodeURIComponent(brandId)}` : '';
  return `${page}#pair=${code}${brand}`;
}

export function formatPairingCode(code: string): string {
  return code.length === CODE_LENGTH ? `${code.slice(0, 4)}-${code.slice(4)}` : code;
}

/** "4:07". */
export function codeCountdown(expiresAt: string, now: number): string {
  return minutesAndSeconds(Math.ceil((Date.parse(expiresAt) - now) / 1000));
}
