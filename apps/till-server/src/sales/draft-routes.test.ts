import { openSellingShop } from '@kavru/tests/support/selling-shop';
import { openTill } from '@kavru/tests/support/till';
import { expect, test } from 'vitest';
import { draftRoutes } from './draft-routes.ts';

test('a basket that is set aside is found again, by whoever serves next', async () => {
  const shop = openSellingShop({ savon: '25' });
  const till = await openTill(shop, [draftRoutes]);
  const screen = await till.signIn(shop.cashier);
  const basket = { label: '', draftId: null, lines: [{ productId: 'savon', quantity: 2 }] };
  const parked = await screen.post<{ draftId: string }>('/api/drafts', basket);
  expect(parked).toMatchObject({ label: null, lineCount: 1, totalSnapshot: '50.00', status: 'parked' });
  expect(await screen.get('/api/drafts')).toEqual({
    drafts: [{ ...parked, createdByName: 'Test cashier' }],
  });

  const ofDraft = `/api/drafts/${parked.draftId}`;
  expect(await screen.post(`${ofDraft}/resume`)).toMatchObject({
    status: 'open',
    lines: [{ quantity: '2' }],
  });
  const again = { ...basket, draftId: parked.draftId, label: 'Table 4' };
  expect(await screen.post('/api/drafts', again)).toMatchObject({
    draftId: parked.draftId,
    label: 'Table 4',
  });
  expect(await screen.post(`${ofDraft}/cancel`, { reason: 'parti' })).toMatchObject({
    status: 'cancelled',
    cancelReason: 'parti',
  });
  expect(await screen.get('/api/drafts')).toEqual({ drafts: [] });
  expect(await screen.refusal(`POST ${ofDraft}/resume`)).toMatchObject({
    status: 409,
    error: 'draft_closed',
  });
});
