/*
 * Checks that a check can be handed over by someone to whom the till refuses the staff list.
 */
import type { ComponentProps } from 'react';
import { expect, it } from 'vitest';
import { Refusal, scriptedTill, testScreen } from '../../testing/screen.ts';
import { ChangeServerDialog } from './change-server-dialog.tsx';

const screen = testScreen();

it('offers the colleagues to a head waiter, who may not manage the staff', async () => {
  // The refusal lies in wait: the button can appear only if the names come from the device call.
  scriptedTill({
    'GET /api/staff': new Refusal(403, 'permission_denied'),
    'GET /api/device': { staff: [{ staffId: 'nadia', displayName: 'Nadia' }] },
  });
  const check = { table: { serverStaffId: 'omar' } } as ComponentProps<typeof ChangeServerDialog>;
  await screen.draw(<ChangeServerDialog {...check} />);
  expect(screen.button('Nadia').disabled).toBe(false);
});
