import type { ListedOrder, StationStatus } from '../../api/records/cafe.ts';
import { STATION_TICKET_NAMES, stationLabelFrom } from '../../kitchen-ticket/kitchen-labels.ts';
import { markTranslatable, translate } from '../../language/translate.ts';
import type { Tone } from '../../ui/notices.tsx';

export type StationLabels = Readonly<Record<string, string>> | undefined;

type TillDelivery = NonNullable<StationStatus['deliveredVia']>;

const TILL_DELIVERY_MESSAGES: Record<TillDelivery, string> = markTranslatable({
  screen: 'affiché à la caisse pour {station}',
  receipt_printer: 'imprimé à la caisse pour {station}',
  staff: 'confirmé reçu par {station}',
});

const TILL_DELIVERY_WORDS: Record<TillDelivery, string> = markTranslatable({
  screen: 'affiché à la caisse',
  receipt_printer: 'imprimé à la caisse',
  staff: 'confirmé',
});

export function isNotConfiguredError(lastError: string | null | undefined): boolean {
  return lastError === 'printer_not_configured' || lastError === 'kitchen_station_not_configured';
}

/** How far an order has got at one station, as a sentence. */
export function kitchenDeliveryMessage(
  entry: StationStatus,
  lastError: string | null,
  labels: StationLabels,
): string {
  return [
    deliveryText(entry, lastError, stationLabelFrom(entry.station, labels)),
    entry.cancelled && translate('annulation'),
    entry.fallback && translate('imprimé en secours'),
    entry.printFailed && translate('imprimante en échec'),
  ]
    .filter(Boolean)
    .join(' · ');
}

function deliveryText(entry: StationStatus, lastError: string | null, station: string): string {
  switch (entry.status) {
    case 'sending':
      return translate('envoi en cours à {station}…', { station });
    case 'sent':
      if (entry.viaScreen) return translate("affiché sur l'écran {station}", { station });
      if (entry.deliveredVia) return translate(TILL_DELIVERY_MESSAGES[entry.deliveredVia], { station });
      return translate('envoyé à {station}', { station });
    case 'received':
      return translate('reçu par {station}', { station });
    case 'ready':
      return translate('prêt ({station})', { station });
    case 'failed':
      return noPaperText(station, lastError);
  }
}

/** Why a station has not had its paper. */
export function noPaperText(station: string, lastError: string | null): string {
  return isNotConfiguredError(lastError)
    ? translate('{station} non configurée', { station })
    : translate('{station} : imprimante injoignable', { station });
}

/** How far a station got, in two words: "Bar : prêt". */
export function kitchenStatusChip(entry: StationStatus, labels: StationLabels): { text: string; tone: Tone } {
  const [word, tone] = statusWord(entry);
  return { text: `${chipStation(entry.station, labels)} : ${word}`, tone };
}

/** The names that the till gave are translated; those of the shop are not. */
function chipStation(station: string, labels: StationLabels): string {
  const label = stationLabelFrom(station, labels);
  if (label !== STATION_TICKET_NAMES.get(station)) return label;
  return station === 'bar' ? translate('Bar') : translate('Cuisine');
}

function statusWord({
  status,
  cancelled,
  viaScreen,
  deliveredVia,
  printFailed,
}: StationStatus): [string, Tone] {
  if (status === 'failed') return [translate('en échec'), 'bad'];
  if (cancelled) return [translate('annulé'), 'neutral'];
  if (status === 'sending') return [translate('envoi en cours'), 'neutral'];
  if (status === 'received') return [translate('reçu'), 'brand'];
  if (status === 'ready') return [translate('prêt'), 'ok'];
  const tone = printFailed ? 'warn' : 'neutral';
  if (viaScreen) return [translate('affiché'), tone];
  return [deliveredVia ? translate(TILL_DELIVERY_WORDS[deliveredVia]) : translate('envoyé'), tone];
}

export function isKitchenReady(order: Pick<ListedOrder, 'kitchenReady' | 'status'>): boolean {
  return order.kitchenReady && order.status !== 'cancelled';
}
