/*
 * Reads the engine's source files as text and checks that the journal's screen has a label for
 * what they write. Regular expressions collect the quoted action and subject codes, `NO_ACTIONS`
 * takes out look-alikes, and `ENDINGS` supplies the codes that no literal shows whole. Whatever is
 * left must be a key of the label maps.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { BUILT_IN_HOLDERS } from '@kavru/domain/staff/permission-keys';
import { expect, it } from 'vitest';
import { AUDIT_ACTION_LABELS, AUDIT_SUBJECT_LABELS } from './audit-labels.ts';

const ENGINE = join(import.meta.dirname, '../../../packages/checkout-engine/src');

const SOURCES = readdirSync(ENGINE, { recursive: true, encoding: 'utf8' })
  .filter((file) => /(?<!\.test)\.ts$/.test(file) && !file.startsWith('store'))
  .map((file) => readFileSync(join(ENGINE, file), 'utf8'));

/**
 * The pattern needs the `g` flag, without which `matchAll` throws, and one capturing group, whose
 * text is returned. Repeats across files count once.
 */
function inSources(pattern: RegExp): string[] {
  return [...new Set(SOURCES.flatMap((source) => [...source.matchAll(pattern)].map(([, text]) => text!)))];
}

/** They look like actions, as permissions and the cloud's events do. */
const NO_ACTIONS = new Set([
  ...Object.keys(BUILT_IN_HOLDERS),
  ...inSources(/eventType: '([^']+)'/g).filter((type) => !AUDIT_ACTION_LABELS.has(type)),
  'cafe_kitchen.ticket',
  'cafe_return.costed',
  'cafe_sale.costed',
  'cafe_station.defined',
  'customer.upserted',
  'checkout.db',
  'device.json',
  'id.key',
]);

/** Actions that are put together when they are written. */
const ENDINGS: Record<string, readonly string[]> = {
  'approval.': ['requested', 'granted', 'denied'],
  'return.approval_': ['requested', 'granted', 'denied'],
  'cash_movement.': ['paid_in', 'paid_out', 'cash_drop'],
  'money_account.': ['deposit', 'withdrawal'],
  'purchase_order.': ['closed', 'cancelled'],
  'stock.': ['receipt', 'count', 'waste', 'damage'],
  supplier_: ['payment.recorded', 'refund.recorded'],
};

it('has a name for every action that the engine writes into the journal', () => {
  // `'return.approval_'` has the shape of a whole action but is only a start, so it is dropped
  // here and comes back below with its endings.
  const whole = inSources(/'([a-z_]{2,}\.[a-z_]+)'/g).filter((text) => !(text in ENDINGS));
  const composed = Object.entries(ENDINGS).flatMap(([start, ends]) => ends.map((end) => start + end));
  const actions = [...whole, ...composed].filter((text) => !NO_ACTIONS.has(text));
  // Guards against an empty pass: were the sources not found, the next check would hold for no
  // actions at all.
  expect(actions.length).toBeGreaterThan(180);
  expect(actions.filter((action) => !AUDIT_ACTION_LABELS.has(action))).toEqual([]);
  // A template such as `stock.${kind}` yields the start `stock.`, which must be listed in
  // `ENDINGS`, or its actions would go unchecked.
  expect(inSources(/`([a-z_]{2,}\.)\$\{/g).filter((start) => !(start in ENDINGS))).toEqual([]);
});

it('has a name for everything that the journal is about', () => {
  const subjects = inSources(/subjectType: '([a-z_]+)'/g);
  expect(subjects.length).toBeGreaterThan(50);
  expect(subjects.filter((subject) => !AUDIT_SUBJECT_LABELS.has(subject))).toEqual([]);
});
