/*
 * Checks when the access dialog warns that an account will lose this till's own store. The
 * scripted till says that it stands in the store "here", and the case ticks boxes one after the
 * other on a single open dialog.
 */
import { expect, it } from 'vitest';
import type { SessionSummary, StaffMember } from '../../api/records/session.ts';
import { SessionContext } from '../../api/session.ts';
import { scriptedTill, testScreen } from '../../testing/screen.ts';
import { StaffAccessDialog } from './access-dialog.tsx';

const screen = testScreen();

it('warns before an account is locked out of this till, which could not let it in again', async () => {
  const outlets = [
    { outletId: 'here', name: 'Centre' },
    { outletId: 'there', name: 'Annexe' },
  ];
  scriptedTill({ 'GET /api/multi': { online: true, outletId: 'here', outlets } });
  const me = { staff: { role: 'owner' } } as SessionSummary;
  await screen.draw(
    <SessionContext value={{ me, refresh: async () => {}, logout: async () => {} }}>
      <StaffAccessDialog
        member={{ displayName: 'Salma', role: 'cashier', active: true, outletIds: null } as StaffMember}
        catalogue={undefined}
        onClose={() => {}}
        onChanged={() => {}}
      />
    </SessionContext>,
  );
  const warnsAfter = async (ticked: string) => {
    await screen.tick(ticked);
    return screen.text().includes('ne pourra plus se connecter ici');
  };
  // The entries are awaited in order and each builds on the one before. The chosen stores go from
  // none to "there", then to both, then to "here" alone; only the second state leaves out this
  // till's store.
  expect([
    await warnsAfter('Tous les magasins'),
    await warnsAfter('Annexe'),
    await warnsAfter('Centre'),
    await warnsAfter('Annexe'),
  ]).toEqual([false, true, false, false]);
});
