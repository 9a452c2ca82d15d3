import { paperOwedSql, ticketWaitingSql } from '@kavru/checkout-engine/cafe/undelivered-tickets';
import type { Db } from '@kavru/checkout-engine/store/db';
import { sortStationIds } from '@kavru/domain/cafe/kitchen-stations';
import { DAY_MS } from '@kavru/domain/time/spans';
import type { Till } from '../http/route-context.ts';
import { stationsView } from '../shop-network/screen-views.ts';

// The kitchen in counts and ages: no order, no dish and no address is named.

export type ScreenHealth = NonNullable<ReturnType<typeof screenHealth>>;

/** Null with the café pack off. */
export function screenHealth(till: Till) {
  const { engine, config, shopNetwork } = till;
  if (!engine.getCafeSetting(config.tenantId).enabled) return null;
  const { enabled, listening, port, error } = shopNetwork.status();
  const active = engine.listKdsScreens(config.tenantId).screens.filter(({ status }) => status === 'active');
  return {
    status: { enabled, listening, port, error },
    stations: stationsView(till),
    screens: active.length,
    online: active.filter(({ screenId }) => shopNetwork.screenOnline(screenId)).length,
  };
}

export function screenDiagnostics({ engine, config: { tenantId } }: Till, health: ScreenHealth, now: number) {
  const paired = engine.listKdsScreens(tenantId).screens;
  const active = paired.filter(({ status }) => status === 'active');
  return {
    ...health.status,
    routes: Object.fromEntries(
      engine.listKdsStationRoutes(tenantId).map(({ station, route }) => [station, route]),
    ),
    screens: {
      active: active.length,
      pending: paired.length - active.length,
      kitchen: active.filter(({ kind }) => kind === 'kitchen').length,
      readyDisplay: active.filter(({ kind }) => kind === 'ready_display').length,
      online: health.online,
    },
    lastSeenAgesS: active.map(({ lastSeenAt }) => ageS(lastSeenAt, now)),
  };
}

interface Waiting {
  count: number;
  oldest: string | null;
}

// Tickets have no index by time, and a kitchen keeps years of them. One that is written gets the next change number,
// so the tickets of the last day lie among the latest changes; no kitchen makes this many in a day.
const LATEST_CHANGES = 10_000;

const RECENT_TICKETS = `SELECT delivery, count(*) AS count,
    sum(kind <> 'cancelled' AND delivery IN ('sent', 'shown') AND acknowledged_at IS NULL) AS unacknowledged
  FROM (SELECT delivery, kind, acknowledged_at, created_at FROM kitchen_ticket
    WHERE tenant_id = ? ORDER BY change_seq DESC LIMIT ${LATEST_CHANGES})
  WHERE created_at >= ? GROUP BY delivery ORDER BY delivery`;

const UNDELIVERED = `SELECT station, count(*) AS count, min(created_at) AS oldest FROM (
    SELECT station, created_at FROM kitchen_ticket t WHERE tenant_id = @tenantId AND ${ticketWaitingSql('t')}
    UNION ALL
    SELECT station, created_at FROM kitchen_ticket t WHERE tenant_id = @tenantId AND ${paperOwedSql('t')})
  GROUP BY station`;

const OPEN_ORDERS = `SELECT count(*) AS count, min(created_at) AS oldest FROM cafe_order
  WHERE tenant_id = ? AND status = 'open'`;

export function kitchenQueueDiagnostics(db: Db, tenantId: string, now: number) {
  const since = new Date(now - DAY_MS).toISOString();
  const aged = ({ count, oldest }: Waiting) => ({ count, oldestAgeS: ageS(oldest, now) });
  const recent = db.all<{ delivery: string; count: number; unacknowledged: number }>(
    RECENT_TICKETS,
    tenantId,
    since,
  );
  const undelivered = new Map(
    db.all<Waiting & { station: string }>(UNDELIVERED, { tenantId }).map((row) => [row.station, row]),
  );
  return {
    tickets24h: Object.fromEntries(recent.map(({ delivery, count }) => [delivery, count])),
    undelivered: sortStationIds([...undelivered.keys()]).map((station) => ({
      station,
      ...aged(undelivered.get(station)!),
    })),
    unacknowledged24h: recent.reduce((sum, { unacknowledged }) => sum + unacknowledged, 0),
    printQueue: printQueueFigures(db, { tenantId, since }, now),
    openOrders: aged(db.get<Waiting>(OPEN_ORDERS, tenantId)!),
  };
}

interface UnprintedJob {
  destination: string;
  status: 'queued' | 'printing' | 'failed';
  createdAt: string;
  lastError: string | null;
}

/** The plus sign makes SQLite go by the status, past all that was printed. */
const UNPRINTED_JOBS = `SELECT destination, status, created_at AS createdAt, last_error AS lastError FROM print_queue
  WHERE +tenant_id = @tenantId AND status IN ('queued', 'printing', 'failed')
    AND (status <> 'failed' OR created_at >= @since)
  ORDER BY created_at`;

function printQueueFigures(db: Db, of: { tenantId: string; since: string }, now: number) {
  const unprinted = db.all<UnprintedJob>(UNPRINTED_JOBS, of);
  const destinations = [...new Set(unprinted.map((job) => job.destination))].sort();
  return Object.fromEntries(
    destinations.map((destination) => {
      const jobs = unprinted.filter((job) => job.destination === destination);
      const count = (status: UnprintedJob['status']) => jobs.filter((job) => job.status === status).length;
      const errors = new Map<string, number>();
      for (const code of jobs.flatMap(({ lastError }) => (lastError ? printErrorCode(lastError) : []))) {
        errors.set(code, (errors.get(code) ?? 0) + 1);
      }
      const figures = {
        queued: count('queued'),
        printing: count('printing'),
        failed24h: count('failed'),
        oldestAgeS: ageS(jobs[0]!.createdAt, now),
        errors: Object.fromEntries(errors),
      };
      return [destination, figures];
    }),
  );
}

/** A word for why a job did not print. The message itself may name the printer's address. */
export function printErrorCode(message: string): string {
  const text = message.trim();
  if (/^[a-z][a-z0-9_]{2,63}$/.test(text)) return text;
  if (text.startsWith('interrupted while recording')) return 'outcome_not_recorded';
  if (text.startsWith('interrupted while printing')) return 'interrupted';
  return /\bE[A-Z]{3,15}\b/.exec(text)?.[0] ?? 'autre';
}

function ageS(instant: string | null, now: number): number | null {
  return instant ? Math.max(0, Math.round((now - Date.parse(instant)) / 1000)) : null;
}
