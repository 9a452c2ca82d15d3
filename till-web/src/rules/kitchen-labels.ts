import { markTranslatable } from '../language/translate.ts';

/** How a kitchen ticket came to be printed although its station has a screen. */
export type KitchenFallbackState = 'offline' | 'no_response' | 'shown' | 'unacked';

/** Printed on the paper in French, whatever the language of the till. */
export const KITCHEN_FALLBACK_NOTES: Record<KitchenFallbackState, { text: string; banner: boolean }> = {
  offline: { text: '*** ÉCRAN HORS LIGNE ***', banner: true },
  no_response: { text: '*** ÉCRAN SANS RÉPONSE ***', banner: true },
  shown: { text: "(déjà affiché à l'écran)", banner: false },
  unacked: { text: "(non confirmé à l'écran)", banner: false },
};

const NO_SCREEN_REASONS: ReadonlySet<string> = new Set(['screen_offline', 'no_screen', 'screen_disabled']);

export function kitchenFallbackState(ticket: {
  fallbackAt?: string | null;
  fallbackReason?: string | null;
  screenSeenAt?: string | null;
}): KitchenFallbackState | null {
  const reason = ticket.fallbackReason ?? '';
  if (!ticket.fallbackAt) return null;
  if (!ticket.screenSeenAt && NO_SCREEN_REASONS.has(reason)) return 'offline';
  if (reason === 'screen_unseen') return 'no_response';
  if (reason === 'screen_unacked') return 'unacked';
  return ticket.screenSeenAt ? 'shown' : null;
}

export const STATION_TICKET_NAMES: ReadonlyMap<string, string> = new Map([
  ['cuisine', 'CUISINE'],
  ['bar', 'BAR'],
]);

export function stationTicketName(stationId: string): string {
  return STATION_TICKET_NAMES.get(stationId) ?? stationId.toUpperCase();
}

/** The name that the shop gave a station, else the usual one. */
export function stationLabelFrom(
  stationId: string,
  labels: Readonly<Record<string, unknown>> | undefined,
): string {
  const label = labels && Object.hasOwn(labels, stationId) ? labels[stationId] : undefined;
  return typeof label === 'string' && label.trim() !== '' ? label : stationTicketName(stationId);
}

export const ORDER_MODE_LABELS = markTranslatable({
  sur_place: 'Sur place',
  emporter: 'À emporter',
  livraison: 'Livraison',
});

/** The number that the customer was told: "7", or "T2-007" where several tills share the café. */
export function orderNumberText(order: { orderNumber: number; orderPrefix?: string | null }): string {
  const { orderNumber, orderPrefix } = order;
  return orderPrefix ? `${orderPrefix}-${String(orderNumber).padStart(3, '0')}` : String(orderNumber);
}

/** Printed in square brackets after a kitchen line that carries only options. */
export const OPTIONS_ONLY_LABEL = markTranslatable('Options seulement');

/** "Fromage ×2"; a single one needs no number. */
export function withQuantitySuffix(name: string, option: { quantity?: number | null }): string {
  const { quantity } = option;
  return typeof quantity === 'number' && quantity > 1 ? `${name} ×${quantity}` : name;
}
