/*
 * Turns a transfer or a request into the label and tone of its badge. Each status has a default in
 * a pair of tables, and the two exported functions first handle the cases where direction,
 * discrepancies or a duty to act say more than the status.
 */
import type { Transfer, TransferRequest } from '../api/calls/transfers-api.ts';
import { markTranslatable, translate, translatedTable } from '../language/translate.ts';
import type { Tone } from '../ui/notices.tsx';

export interface StatusBadge {
  label: string;
  tone: Tone;
}

const TRANSFER_STATUS_LABELS = translatedTable(
  markTranslatable({
    draft: 'Brouillon',
    sent: 'En transit',
    received: 'Reçu',
    partially_received: 'Réception partielle',
    closed: 'Clôturé',
    cancelled: 'Annulé',
  }),
);
/**
 * Typed as a `Record` over the status, so a status added to the type without a tone here does not
 * compile.
 */
const TRANSFER_TONES: Record<Transfer['status'], Tone> = {
  draft: 'neutral',
  sent: 'brand',
  received: 'ok',
  partially_received: 'warn',
  closed: 'neutral',
  cancelled: 'bad',
};

/**
 * The same sent transfer reads 'À réceptionner' for direction 'in' and 'En transit' for 'out'. A
 * received one with discrepancies turns from ok to warn.
 */
export function transferStatusBadge({ status, direction, hasDiscrepancy }: Transfer): StatusBadge {
  if (direction === 'in' && status === 'sent') return { label: translate('À réceptionner'), tone: 'brand' };
  if (status === 'received' && hasDiscrepancy) return { label: translate('Reçu avec écarts'), tone: 'warn' };
  return { label: TRANSFER_STATUS_LABELS[status], tone: TRANSFER_TONES[status] };
}

const REQUEST_STATUS_LABELS = translatedTable(
  markTranslatable({
    pending: 'En attente',
    fulfilled: 'Satisfaite',
    declined: 'Refusée',
    cancelled: 'Annulée',
    rejected: 'Rejetée par le propriétaire',
  }),
);
const REQUEST_TONES: Record<TransferRequest['status'], Tone> = {
  pending: 'brand',
  fulfilled: 'ok',
  declined: 'bad',
  cancelled: 'neutral',
  rejected: 'bad',
};

/**
 * `actionable` wins over the status: a pending request reads 'À traiter' where it can be acted on
 * and 'En attente' elsewhere.
 */
export function requestStatusBadge({ status, actionable }: TransferRequest): StatusBadge {
  if (actionable) return { label: translate('À traiter'), tone: 'warn' };
  return { label: REQUEST_STATUS_LABELS[status], tone: REQUEST_TONES[status] };
}
