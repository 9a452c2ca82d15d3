import type { Sliced } from '@kavru/checkout-engine/slices';
import { loadOnboarding } from '../first-day/onboarding.ts';
import type { Till } from '../http/route-context.ts';
import { loadKitchenSettings } from '../printing/settings/kitchen-settings.ts';
import { loadPrinterSettings } from '../printing/settings/printer-settings.ts';
import { recentErrors } from './error-log.ts';
import { type HealthSnapshot, OUTBOX_STATUSES, shortened } from './health.ts';
import { kitchenQueueDiagnostics, screenDiagnostics, screenHealth } from './kitchen-figures.ts';
import { redactionContext, redactLongValue } from './redaction.ts';

const EVENTS_SHOWN = 50;

/** The latest of each status come from an index; the latest of all are among them. */
const LATEST_EVENTS = `SELECT event_id AS eventId, event_type AS type, status, created_at AS createdAt,
    acknowledged_at AS acknowledgedAt, last_error AS lastError
  FROM outbox WHERE rowid IN (${OUTBOX_STATUSES.map(
    (status) =>
      `SELECT * FROM (SELECT rowid FROM outbox WHERE status = '${status}' ORDER BY local_sequence DESC LIMIT ${EVENTS_SHOWN})`,
  ).join(' UNION ALL ')})
  ORDER BY local_sequence DESC LIMIT ${EVENTS_SHOWN}`;

/** What support needs to see what is wrong with a till, without learning who works or buys there. */
export function* buildDiagnosticBundle(till: Till, health: HealthSnapshot, now: number): Sliced<object> {
  const { engine, config } = till;
  const { tenantId, deviceId, dbPath } = config;
  const screens = screenHealth(till);
  const withShortIds = (text: string) =>
    text.replaceAll(deviceId, shortened(deviceId)).replaceAll(tenantId, shortened(tenantId));
  const content = {
    // A shop may call a station after a person.
    health: {
      ...health,
      stations: health.stations.map((station) => ({ ...station, label: station.stationId })),
    },
    outbox: { recent: engine.db.all<{ lastError: string | null }>(LATEST_EVENTS) },
    errors: recentErrors(),
    settings: settingsWithoutAddresses(dbPath),
    onboarding: loadOnboarding(dbPath).state,
    ...(screens && {
      kds: screenDiagnostics(till, screens, now),
      kitchenQueue: kitchenQueueDiagnostics(engine.db, tenantId, now),
    }),
  };
  yield;
  const redacted = yield* redactLongValue(content, redactionContext(engine, config));

  // The shortened ids come last: one of eight digits would pass for a phone number.
  redacted.health.device = health.device;
  for (const event of redacted.outbox.recent) event.lastError &&= withShortIds(event.lastError);
  for (const line of redacted.errors) {
    line.where = withShortIds(line.where);
    line.message = withShortIds(line.message);
  }
  return {
    kind: 'kavru-diagnostic',
    version: 1,
    createdAt: new Date(now).toISOString(),
    device: { deviceId: shortened(deviceId), tenantId: shortened(tenantId) },
    ...redacted,
  };
}

function settingsWithoutAddresses(dbPath: string) {
  const { host, port, paperWidth, autoPrint, openDrawerOnCash } = loadPrinterSettings(dbPath);
  const kitchen = loadKitchenSettings(dbPath);
  const stations = Object.entries(kitchen.stations).map(([id, station]) => [
    id,
    {
      enabled: station.enabled,
      configured: Boolean(station.host),
      port: station.port,
      paperWidth: station.paperWidth,
    },
  ]);
  const { defaultStation, beep, autoSendWindowMin } = kitchen;
  return {
    printer: { configured: Boolean(host), port, paperWidth, autoPrint, openDrawerOnCash },
    kitchen: { stations: Object.fromEntries(stations), defaultStation, beep, autoSendWindowMin },
  };
}
