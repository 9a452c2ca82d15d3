/*
 * Checks, against a scripted till, that a successful save raises 'kavru:changed' once, while a
 * silent request and a failed one raise nothing.
 */
import { expect, it, vi } from 'vitest';
import { scriptedTill } from '../../testing/screen.ts';
import { promotionsApi } from './promotions-api.ts';

it('tells other screens of what was saved, and of nothing else', async () => {
  const settings = { enabled: true, pointsPerMad: '1' };
  // The slash in 'a/b' must arrive encoded as %2F, or it would split the path. Creating a
  // promotion is left unscripted, so that call fails.
  scriptedTill({ 'POST /api/loyalty': settings, 'POST /api/customers/a%2Fb/loyalty/prepare': {} });
  const changed = vi.fn();
  window.addEventListener('kavru:changed', changed);
  await promotionsApi.prepareLoyalty('a/b', '10.00');
  await expect(promotionsApi.create({} as never)).rejects.toMatchObject({ code: 'server_unreachable' });
  expect(changed).not.toHaveBeenCalled();
  await promotionsApi.setLoyalty(settings);
  expect(changed).toHaveBeenCalledOnce();
  window.removeEventListener('kavru:changed', changed);
  vi.unstubAllGlobals();
});
