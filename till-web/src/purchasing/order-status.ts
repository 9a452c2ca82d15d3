/*
 * Gives each status of a purchase order its translated label and its tone.
 */
import type { PurchaseOrder } from '../api/calls/purchasing-api.ts';
import { markTranslatable, translatedTable } from '../language/translate.ts';
import type { Tone } from '../ui/notices.tsx';

export const PURCHASE_ORDER_STATUS_LABELS = translatedTable(
  markTranslatable({
    draft: 'Brouillon',
    sent: 'Envoyé',
    partially_received: 'Reçu en partie',
    received: 'Reçu',
    closed: 'Clôturé',
    cancelled: 'Annulé',
  }),
);

/**
 * Typed by the order's status, so a status added there fails to compile until it has a tone.
 */
export const PURCHASE_ORDER_STATUS_TONES: Record<PurchaseOrder['status'], Tone> = {
  draft: 'neutral',
  sent: 'brand',
  partially_received: 'warn',
  received: 'ok',
  closed: 'neutral',
  cancelled: 'bad',
};
