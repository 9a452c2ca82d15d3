/*
 * Checks that writing off an expired batch takes two presses, and that confirming again after a
 * lost answer repeats the same request.
 */
import { expect, it, vi } from 'vitest';
import type { Preparation } from '../../api/records/recipes.ts';
import { scriptedTill, testScreen } from '../../testing/screen.ts';
import { PreparationTable } from './preparation-table.tsx';

const screen = testScreen();

const syrup = {
  productId: 'syrup',
  nameFr: 'Sirop',
  unit: 'litre',
  onHand: '1.500',
  yieldQuantity: '1.000',
  lines: [],
  expiry: { expiresOn: '2026-03-01', expired: true, expiredQuantity: '0.500' },
} as unknown as Preparation;

it('an expired batch is written off under one id, however often it is confirmed after a lost answer', async () => {
  // The request is listed before its handler runs, so length 1 means the first attempt, which
  // stays unanswered; the next gets an empty success.
  const asked = scriptedTill({ 'POST /api/cafe/waste': () => (asked.length === 1 ? undefined : {}) });
  const onLost = vi.fn(async () => {});
  await screen.draw(
    <PreparationTable preparations={[syrup]} onEdit={() => {}} onProduce={() => {}} onLost={onLost} />,
  );
  await screen.press('Déclarer la perte');
  expect(asked).toEqual([]);

  await screen.press('Confirmer la perte de 500 ml');
  // A lost answer proves nothing about the stock, so the lists aren't reloaded yet.
  expect(onLost).not.toHaveBeenCalled();
  await screen.press('Confirmer la perte de 500 ml');
  expect(onLost).toHaveBeenCalledOnce();
  expect(asked[0]?.body).toMatchObject({
    code: 'perime',
    lines: [{ productId: 'syrup', quantity: '0.500' }],
  });
  // Equal as a whole, request id included, which is how the repeat can be recognised.
  expect(asked[1]).toEqual(asked[0]);
});
