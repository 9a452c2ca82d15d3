import { HOUR_MS } from '../time/spans.ts';

/** Why a ticket that was meant for a kitchen screen went to paper, in the order of the reports. */
export const KDS_FALLBACK_REASONS = [
  'screen_offline',
  'screen_unseen',
  'screen_unacked',
  'no_screen',
  'screen_disabled',
  'manual',
  'hub_offline',
] as const;
export type KdsFallbackReason = (typeof KDS_FALLBACK_REASONS)[number];

/** How long a kitchen screen keeps an order that nobody marked ready. */
export const KDS_SHOWN_MS = 18 * HOUR_MS;
/** How long somebody may wait for such an order: shorter than any night, longer than a meal with dessert. */
export const KDS_AWAITED_MS = 4 * HOUR_MS;

/** What the paper says about the screen that it stands in for. */
export type ScreenFallback = 'offline' | 'hub_offline' | 'no_response' | 'shown' | 'unacked';

/** In French, whatever the language of the till. A banner is printed white on black. */
export const KITCHEN_FALLBACK_NOTES: Readonly<Record<ScreenFallback, { text: string; banner: boolean }>> = {
  offline: { text: '*** ÉCRAN HORS LIGNE ***', banner: true },
  hub_offline: { text: '*** ÉCRAN HORS LIGNE ***', banner: true },
  no_response: { text: '*** ÉCRAN SANS RÉPONSE ***', banner: true },
  shown: { text: "(déjà affiché à l'écran)", banner: false },
  unacked: { text: "(non confirmé à l'écran)", banner: false },
};

export interface FallbackFacts {
  fallbackAt?: string | null;
  fallbackReason?: string | null;
  screenSeenAt?: string | null;
}

const NO_SCREEN_REASONS: ReadonlySet<unknown> = new Set(['screen_offline', 'no_screen', 'screen_disabled']);

export function screenFallbackOf(ticket: FallbackFacts): ScreenFallback | null {
  const { fallbackAt, fallbackReason: reason, screenSeenAt: seen } = ticket;
  if (!fallbackAt) return null;
  if (!seen && NO_SCREEN_REASONS.has(reason)) return 'offline';
  if (!seen && reason === 'hub_offline') return 'hub_offline';
  if (reason === 'screen_unseen') return 'no_response';
  if (reason === 'screen_unacked') return 'unacked';
  return seen ? 'shown' : null;
}
