import { AUTO_SEND_MINUTES, STATION_LABEL_MAX } from '@kavru/domain/input-limits';
import type { Station } from '../../api/records/cafe.ts';
import type { KitchenSettings } from '../../api/records/device.ts';
import { isPort } from '../../printing/printer-fields.tsx';
import { isWithin } from '../../ui/forms/whole-number-field.tsx';

// A station stands in two stores: its names and its fallback are the shop's, its printer is this till's.

const USUAL_PORT = 9100;

export interface StationNames {
  labelFr: string;
  labelAr: string;
}

export interface StationDraft extends StationNames {
  fallback: string;
}

/** What was typed for a station, and what the shop said of it at that time. */
export type StationDrafts = ReadonlyMap<string, { typed: StationDraft; over: string }>;

export type StationPrinter = Omit<KitchenSettings['stations'][string], 'port'> & { port: string };

/** This till's kitchen settings while they are edited. Numbers stay as they are typed. */
export type KitchenForm = Omit<KitchenSettings, 'stations' | 'autoSendWindowMin'> & {
  stations: Readonly<Record<string, StationPrinter>>;
  autoSendWindowMin: string;
};

function storedDraft({ labelFr, labelAr, fallback }: Station): StationDraft {
  return { labelFr, labelAr: labelAr ?? '', fallback };
}

/** What is typed holds until the shop says something new of this very station. */
export function draftOf(drafts: StationDrafts, station: Station): StationDraft {
  const stored = storedDraft(station);
  const draft = drafts.get(station.stationId);
  return draft?.over === JSON.stringify(stored) ? draft.typed : stored;
}

/** Else a name that was saved, and later changed back elsewhere, would show its old draft again. */
export function withoutOvertaken(drafts: StationDrafts, stations: readonly Station[]): StationDrafts {
  return new Map(
    stations.flatMap((station) => {
      const draft = drafts.get(station.stationId);
      return draft?.over === JSON.stringify(storedDraft(station))
        ? [[station.stationId, draft] as const]
        : [];
    }),
  );
}

export function withDraft(
  drafts: StationDrafts,
  station: Station,
  changes: Partial<StationDraft>,
): StationDrafts {
  const typed = { ...draftOf(drafts, station), ...changes };
  return new Map(drafts).set(station.stationId, { typed, over: JSON.stringify(storedDraft(station)) });
}

/** Counted in characters as the till counts them: a field's own limit takes an emoji for two. */
export function cutName(typed: string): string {
  return [...typed].slice(0, STATION_LABEL_MAX).join('');
}

export function namesToSend({ labelFr, labelAr }: StationNames): { labelFr: string; labelAr: string | null } {
  return { labelFr: labelFr.trim(), labelAr: labelAr.trim() || null };
}

/** The stations that have to be saved, as they are sent. */
export function changedStations(drafts: StationDrafts, active: readonly Station[]) {
  return active.flatMap((station) => {
    const draft = draftOf(drafts, station);
    const sent = { stationId: station.stationId, ...namesToSend(draft), fallback: draft.fallback };
    const same =
      sent.labelFr === station.labelFr &&
      sent.labelAr === station.labelAr &&
      sent.fallback === station.fallback;
    return same ? [] : [sent];
  });
}

export function printerOf(form: KitchenForm, stationId: string): StationPrinter {
  return (
    form.stations[stationId] ?? {
      enabled: false,
      label: stationId.toUpperCase(),
      host: null,
      port: String(USUAL_PORT),
      paperWidth: 80,
    }
  );
}

export function canBeSaved(form: KitchenForm, drafts: StationDrafts, active: readonly Station[]): boolean {
  return (
    isWithin(form.autoSendWindowMin, AUTO_SEND_MINUTES) &&
    active.every(
      (station) =>
        isPort(printerOf(form, station.stationId).port) && draftOf(drafts, station).labelFr.trim() !== '',
    )
  );
}

export function toKitchenForm(settings: KitchenSettings): KitchenForm {
  const printers = Object.entries(settings.stations).map(([id, printer]) => [
    id,
    { ...printer, port: String(printer.port) },
  ]);
  return {
    ...settings,
    stations: Object.fromEntries(printers),
    autoSendWindowMin: String(settings.autoSendWindowMin),
  };
}

/**
 * Deleted stations keep their printers, for the day they are restored. One that was deleted with a half-typed port,
 * which nobody can correct any more, gets the usual one.
 */
export function settingsToSend(form: KitchenForm): KitchenSettings {
  const printers = Object.entries(form.stations).map(([id, printer]) => [
    id,
    { ...printer, port: isPort(printer.port) ? Number(printer.port) : USUAL_PORT },
  ]);
  return {
    ...form,
    stations: Object.fromEntries(printers),
    autoSendWindowMin: Number(form.autoSendWindowMin),
  };
}
