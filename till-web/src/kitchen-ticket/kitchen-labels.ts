import {
  type FallbackFacts,
  type ScreenFallback,
  screenFallbackOf,
} from '@kavru/domain/cafe/kitchen-fallback';
import { formatOrderNumber } from '@kavru/domain/cafe/order-numbers';
import { markTranslatable } from '../language/source-texts.ts';

/** The till's view of a ticket does not tell of a lost hub, as its paper does. */
export function kitchenFallbackState(ticket: FallbackFacts): Exclude<ScreenFallback, 'hub_offline'> | null {
  const state = screenFallbackOf(ticket);
  return state === 'hub_offline' ? null : state;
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

export function orderNumberText(order: { orderNumber: number; orderPrefix?: string | null }): string {
  return formatOrderNumber(order.orderNumber, order.orderPrefix);
}

/** Printed in square brackets after a kitchen line that carries only options. */
export const OPTIONS_ONLY_LABEL = markTranslatable('Options seulement');
