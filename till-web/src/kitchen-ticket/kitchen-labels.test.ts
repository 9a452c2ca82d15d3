import { expect, it } from 'vitest';
import { kitchenFallbackState, stationTicketName } from './kitchen-labels.ts';
import { withQuantitySuffix } from './quantity-suffix.ts';

it('says on the paper why a kitchen ticket was printed', () => {
  const state = (fallbackReason: string, screenSeenAt: string | null = null) =>
    kitchenFallbackState({ fallbackAt: 'x', fallbackReason, screenSeenAt });
  expect(kitchenFallbackState({ fallbackReason: 'no_screen' })).toBeNull();
  expect([state('screen_offline'), state('screen_offline', 'x')]).toEqual(['offline', 'shown']);
  expect([state('screen_unseen'), state('screen_unseen', 'x')]).toEqual(['no_response', 'no_response']);
  expect([state('screen_unacked', 'x'), state('hub_offline')]).toEqual(['unacked', null]);
  expect([stationTicketName('bar'), stationTicketName('poste_c')]).toEqual(['BAR', 'POSTE_C']);
  expect([withQuantitySuffix('Fromage', { quantity: 2 }), withQuantitySuffix('Fromage', {})]).toEqual([
    'Fromage ×2',
    'Fromage',
  ]);
});
