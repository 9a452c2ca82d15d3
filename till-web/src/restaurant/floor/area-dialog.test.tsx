/*
 * Checks that pressing again after a lost answer corrects the zone already made instead of adding
 * a second one.
 */
import { expect, it, vi } from 'vitest';
import { LostAnswer, scriptedTill, testScreen } from '../../testing/screen.ts';
import { ToastProvider } from '../../ui/toasts.tsx';
import { AreaDialog } from './area-dialog.tsx';

const screen = testScreen();

it('adds a zone once whose answer got lost, under the name that was typed last', async () => {
  const areas = new Map<string, { areaId: string; nameFr: string }>();
  // The first request handled is saved but loses its answer; those after it are answered.
  let answersLost = 1;
  scriptedTill({
    'POST /api/restaurant/areas': (sent) => {
      // A new zone is numbered by how many exist, so a repeat taken for a new zone would become
      // 'zone 1' and fail the comparison at the end.
      const areaId = sent.areaId ?? `zone ${areas.size}`;
      areas.set(areaId, { areaId, nameFr: String(sent.nameFr) });
      return answersLost-- > 0 ? new LostAnswer({ saved: areaId }) : { saved: areaId };
    },
  });
  const onSaved = vi.fn();
  await screen.draw(
    <ToastProvider>
      <AreaDialog area={undefined} onSaved={onSaved} onClose={() => {}} />
    </ToastProvider>,
  );
  for (const name of ['Terasse', 'Terrasse']) {
    await screen.write('Nom (français)', name);
    await screen.press('Ajouter la zone');
  }
  expect([...areas.values()]).toEqual([{ areaId: 'zone 0', nameFr: 'Terrasse' }]);
  expect(onSaved).toHaveBeenCalledWith({}, 'zone 0');
});
