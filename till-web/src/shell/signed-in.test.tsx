import { expect, it } from 'vitest';
import { sessionEvents } from '../api/request.ts';
import { scriptedTill, testScreen } from '../testing/screen.ts';
import { useSignedIn } from './signed-in.ts';

const screen = testScreen();

function Till() {
  const { me, expired, logout } = useSignedIn();
  if (!me) return expired ? 'expired' : 'nobody';
  // The till refuses what the page had asked for before.
  const leave = () => logout().then(() => sessionEvents.dispatchEvent(new Event('expired')));
  return (
    <button type="button" onClick={leave}>
      leave
    </button>
  );
}

it('does not say that a session has expired which somebody has just ended', async () => {
  scriptedTill({ 'GET /api/me': { staff: { staffId: 's' } }, 'POST /api/logout': {} });
  await screen.draw(<Till />);
  await screen.press('leave');
  expect(screen.text()).toBe('nobody');
});
