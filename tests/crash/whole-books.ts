import { CloudClient } from '@kavru/checkout-cli/cloud-client';
import { isCafeFact } from '@kavru/checkout-cli/event-envelope';
import { pushPendingOutbox } from '@kavru/checkout-cli/outbox-push';
import type { Connection } from '@kavru/checkout-engine/store/db';
import { expect } from 'vitest';
import type { ScriptedCloud } from '../support/cloud/scripted-cloud.ts';
import type { TillData } from './till-to-kill.ts';

// What must hold of every till, however often it was killed.

const OUTBOX = 'SELECT event_id AS eventId, event_type AS eventType FROM outbox ORDER BY local_sequence';

/** The audit chain has no break, the stock equals its journal, and the cloud gets every event once and in its order. */
export async function expectWholeJournals(
  { engine, db, config }: TillData,
  cloud: ScriptedCloud,
): Promise<void> {
  const { tenantId, deviceId } = config;
  expect(engine.verifyAuditChain(deviceId)).toMatchObject({ breaks: [] });
  expect(engine.verifyStockProjection(tenantId)).toEqual({ ok: true, mismatches: [] });

  engine.enqueueAuditBatches(tenantId, deviceId);
  const client = new CloudClient(cloud.url);
  while (engine.countPendingOutbox() > 0) await pushPendingOutbox(engine, client, config);
  const written = db.all<{ eventId: string; eventType: string }>(OUTBOX);
  const received = cloud.events.map(({ eventId, eventType }) => ({ eventId, eventType: String(eventType) }));
  // Kitchen times and costs may be overtaken: after a start they wait until the cloud has said that it reads them.
  for (const facts of [false, true]) {
    const isOfKind = ({ eventType }: { eventType: string }) => isCafeFact(eventType) === facts;
    expect(received.filter(isOfKind)).toEqual(written.filter(isOfKind));
  }
  expect(valuesOf(db, 'SELECT max(local_sequence) FROM outbox')).toEqual([cloud.events.length]);
}

/** What the cloud's events of one type are about, sorted. */
export function reportedIds(cloud: ScriptedCloud, eventType: string): string[] {
  return cloud.events
    .flatMap((event) => (event.eventType === eventType ? String(event.aggregateId) : []))
    .sort();
}

/** From "T-000001" on, without a gap. */
export function expectNumberedInTurn(numbers: unknown[], series: string, count: number): void {
  expect(numbers.sort()).toEqual(
    Array.from({ length: count }, (_, index) => `${series}-${String(index + 1).padStart(6, '0')}`),
  );
}

export function valuesOf(db: Connection, sql: string): unknown[] {
  return db.all<Record<string, unknown>>(sql).flatMap((row) => Object.values(row));
}
