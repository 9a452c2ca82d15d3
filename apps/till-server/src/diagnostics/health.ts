import { existsSync, statSync } from 'node:fs';
import { dirname } from 'node:path';
import { credentialPathFor } from '@kavru/checkout-cli/device-credential';
import { activeStationIds } from '@kavru/checkout-engine/cafe-menu/stations';
import { SCHEMA_VERSION } from '@kavru/checkout-engine/store/migrations/migration-list';
import { readUserVersion } from '@kavru/checkout-engine/store/migrations/run-migrations';
import packageFile from '../../package.json' with { type: 'json' };
import { listBackupSets } from '../backups/backup-sets.ts';
import type { Till } from '../http/route-context.ts';
import { kitchenSettingsOf } from '../kitchen/kitchen-till.ts';
import { stationSettings } from '../printing/settings/kitchen-settings.ts';
import { loadPrinterSettings } from '../printing/settings/printer-settings.ts';
import type { HealthProbes } from './health-probes.ts';
import { type ScreenHealth, screenHealth } from './kitchen-figures.ts';

/** From best to worst. */
const LEVELS = ['ok', 'unknown', 'warn', 'bad'] as const;
type Level = (typeof LEVELS)[number];

const APP_VERSION: string = packageFile.version || 'unknown';
const BACKUP_WARN_MS = 24 * 3_600_000;
const CLOCK_WARN_MS = 2 * 60_000;
const DISK_WARN_BYTES = 200 * 1024 * 1024;

export type HealthSnapshot = Awaited<ReturnType<typeof healthSnapshot>>;

/** Whether the till is in working order. It waits for printers and the cloud, a few seconds at most. */
export async function healthSnapshot(till: Till, probes: HealthProbes) {
  const { engine, config } = till;
  const now = probes.now();
  const own = {
    storage: storageHealth(till, probes),
    backup: backupHealth(till, now),
    sync: syncHealth(till),
  };
  // First and alone: a station may print on the same printer, which takes one connection at a time.
  const printer = await printerHealth(till, probes);
  const screens = screenHealth(till);
  const stations = await stationsHealth(till, probes, screens);
  const clock = clockHealth(now, await probes.cloudDate());
  return {
    checkedAt: clock.tillTime,
    versions: {
      app: APP_VERSION,
      schema: readUserVersion(engine.db),
      schemaSupported: SCHEMA_VERSION,
      runtime: process.version,
      platform: `${process.platform}-${process.arch}`,
    },
    device: {
      deviceId: shortened(config.deviceId),
      deviceEpoch: shortened(config.deviceEpoch),
      registerId: shortened(config.registerId),
    },
    ...own,
    printer,
    stations,
    clock,
    security: engine.db.get<Security>(SECURITY, { tenantId: config.tenantId, now: clock.tillTime })!,
    ...(screens && { kds: { ...screens.status, screens: screens.screens, online: screens.online } }),
  };
}

/** Enough of an id for support to tell tills apart. */
export function shortened(id: string): string {
  return `${id.slice(0, 8)}…`;
}

function storageHealth({ config: { dbPath }, storageHealth: checked }: Till, probes: HealthProbes) {
  const sizeOf = (path: string) => statSync(path, { throwIfNoEntry: false })?.size ?? 0;
  const integrityOk = checked();
  const freeDiskBytes = probes.freeDisk(dirname(dbPath));
  const level = levelOf({
    bad: !integrityOk,
    warn: freeDiskBytes !== null && freeDiskBytes < DISK_WARN_BYTES,
  });
  return { integrityOk, databaseBytes: sizeOf(dbPath) + sizeOf(`${dbPath}-wal`), freeDiskBytes, level };
}

function backupHealth({ backupsFolder }: Till, now: number) {
  const sets = listBackupSets(backupsFolder);
  const createdAt = sets[0]?.manifest.createdAt ?? '';
  const ageMs = Number.isNaN(Date.parse(createdAt)) ? null : now - Date.parse(createdAt);
  const level = levelOf({ warn: ageMs === null || ageMs > BACKUP_WARN_MS });
  return { lastAt: createdAt || null, ageMs, count: sets.length, level };
}

export const OUTBOX_STATUSES = ['pending', 'accepted', 'already_accepted', 'quarantined'] as const;
type OutboxCounts = Record<(typeof OUTBOX_STATUSES)[number], number>;

const OUTBOX_COUNTS = `SELECT ${OUTBOX_STATUSES.map(
  (status) => `coalesce((SELECT events FROM outbox_outcome WHERE status = '${status}'), 0) AS ${status}`,
).join(', ')}`;

function syncHealth({ engine, config, sync: { connection, lastSuccessAt, lastAttemptAt } }: Till) {
  const pending = engine.countPendingOutbox();
  const cutOff = connection === 'offline' || connection === 'throttled';
  return {
    connection,
    pending,
    oldestPendingAt: engine.oldestPendingAt(),
    lastSuccessAt,
    lastAttemptAt,
    outboxByStatus: { ...engine.db.get<OutboxCounts>(OUTBOX_COUNTS)!, pending },
    credentialPresent: existsSync(credentialPathFor(config.dbPath)),
    catalogueVersion: engine.getCatalogueSyncState().appliedVersion,
    level: levelOf({ bad: connection === 'rejected', warn: cutOff && pending > 0 }),
  };
}

async function printerHealth({ config }: Till, probes: HealthProbes) {
  const { host, port, paperWidth } = loadPrinterSettings(config.dbPath);
  const reachable = host ? await probes.printerReachable(host, port) : null;
  const level = levelOf({ bad: reachable === false, unknown: reachable === null });
  return { configured: Boolean(host), reachable, paperWidth, level };
}

function stationsHealth(till: Till, probes: HealthProbes, screens: ScreenHealth | null) {
  const kitchen = kitchenSettingsOf(till);
  return Promise.all(
    activeStationIds(till.engine.db, till.config.tenantId).map(async (stationId) => {
      const { label, enabled, host, port, paperWidth } = stationSettings(kitchen, stationId)!;
      const reachable = enabled && host ? await probes.printerReachable(host, port) : null;
      const shown = screens?.stations.find(({ station }) => station === stationId);
      return {
        stationId,
        label,
        enabled,
        configured: Boolean(host),
        reachable,
        paperWidth,
        ...(shown && { route: shown.route, screens: shown.screens, screenOnline: shown.online }),
        level: stationLevel(levelOf({ bad: enabled && !reachable, unknown: !enabled }), shown),
      };
    }),
  );
}

function stationLevel(printer: Level, shown: ScreenHealth['stations'][number] | undefined): Level {
  if (!shown || shown.route === 'printer') return printer;
  if (shown.route === 'none') return 'unknown';
  if (!shown.online) return 'bad';
  return shown.route === 'both' ? printer : 'ok';
}

function clockHealth(now: number, cloudNow: number | null) {
  const skewMs = cloudNow === null ? null : now - cloudNow;
  return {
    tillTime: new Date(now).toISOString(),
    cloudTime: cloudNow === null ? null : new Date(cloudNow).toISOString(),
    skewMs,
    level: levelOf({ warn: Math.abs(skewMs ?? 0) > CLOCK_WARN_MS, unknown: skewMs === null }),
  };
}

interface Security {
  activeSessions: number;
  lockedAccounts: number;
  failedPinAttempts: number;
}

const SECURITY = `SELECT
    (SELECT count(*) FROM staff_session
      WHERE tenant_id = @tenantId AND revoked_at IS NULL AND expires_at > @now) AS activeSessions,
    count(*) FILTER (WHERE pin_locked_until > @now) AS lockedAccounts,
    coalesce(sum(failed_pin_attempts), 0) AS failedPinAttempts
  FROM staff WHERE tenant_id = @tenantId`;

/** The worst level whose condition holds. */
function levelOf(holds: Partial<Record<Level, boolean>>): Level {
  return LEVELS.findLast((level) => holds[level]) ?? 'ok';
}
