import { expect, it } from 'vitest';
import type { Station } from '../../api/records/cafe.ts';
import {
  canBeSaved,
  changedStations,
  cutName,
  draftOf,
  settingsToSend,
  toKitchenForm,
  withDraft,
} from './station-drafts.ts';

const kitchen = { stationId: 'cuisine', labelFr: 'CUISINE', labelAr: null, fallback: 'auto' } as Station;
const bar = { ...kitchen, stationId: 'bar', labelFr: 'BAR' };
const printer = { enabled: true, label: 'FOUR', host: '10.0.0.7', port: 9101, paperWidth: 58 } as const;
const form = toKitchenForm({
  stations: { poste_c: printer },
  defaultStation: 'cuisine',
  beep: true,
  autoSendWindowMin: 10,
});

it('keeps what is typed, but for a station that was changed elsewhere', () => {
  const drafts = withDraft(withDraft(new Map(), kitchen, { labelFr: 'GRILL' }), bar, { labelFr: 'CAFÉ' });
  expect(draftOf(drafts, { ...kitchen }).labelFr).toBe('GRILL');
  expect(draftOf(drafts, { ...bar, labelFr: 'COMPTOIR' }).labelFr).toBe('COMPTOIR');
});

it('saves only the stations that differ once trimmed', () => {
  const drafts = withDraft(withDraft(new Map(), kitchen, { labelFr: ' CUISINE ', labelAr: ' ' }), bar, {
    fallback: 'receipt',
  });
  expect(changedStations(drafts, [kitchen, bar])).toEqual([
    { stationId: 'bar', labelFr: 'BAR', labelAr: null, fallback: 'receipt' },
  ]);
});

it('is held back by a blank name of an active station, never by a deleted one', () => {
  const halfTyped = { ...form, stations: { poste_c: { ...printer, port: '' } } };
  expect(canBeSaved(form, withDraft(new Map(), bar, { labelFr: '  ' }), [kitchen, bar])).toBe(false);
  expect(canBeSaved(halfTyped, new Map(), [kitchen, bar])).toBe(true);
  expect(settingsToSend(halfTyped).stations).toEqual({ poste_c: { ...printer, port: 9100 } });
  expect(settingsToSend(form).stations).toEqual({ poste_c: printer });
});

it('counts an emoji as one character of a name', () => {
  expect(cutName('🍕'.repeat(25))).toBe('🍕'.repeat(24));
});
