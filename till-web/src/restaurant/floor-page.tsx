/*
 * Shows the restaurant floor, either as the view for serving or as the editor of its plan.
 * useFloor loads the plan, the state of the tables and the parked drafts together, and later
 * renews only the last two, on a timer or when FloorView asks through `onStale`. The mode hangs on
 * `moves`: null means the view, a map means the editor, which pauses the timer. Unsaved moves
 * disable the button that leaves the editor, since leaving drops them.
 */
import { IconArmchair, IconCheck, IconPencil } from '@tabler/icons-react';
import { useRef, useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { restaurantApi } from '../api/calls/restaurant-api.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { FloorState } from '../api/records/restaurant.ts';
import { sessionHas, useSession } from '../api/session.ts';
import { localStore } from '../base/storage.ts';
import { setLeftTableAside } from '../cafe/order/left-table.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { Card, PageHeader } from '../ui/headers.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { EmptyState } from '../ui/notices.tsx';
import { usePoll } from '../ui/use-poll.ts';
import { FloorEditor } from './floor/floor-editor.tsx';
import { FloorView } from './floor/floor-view.tsx';
import { changedPositions, type PendingMoves } from './floor/placement.ts';

const FLOOR_STATE_POLL_MS = 10_000;

/** The waiter's home: every table with what it waits for. A manager draws the plan here too. */
export default function FloorPage() {
  const { me } = useSession();
  /** `null` outside the editor. */
  const [moves, setMoves] = useState<PendingMoves | null>(null);
  const editing = moves !== null;
  const { data, error, reload, setData, poll } = useFloor(editing);
  // Given as a function so that the storage is read on the first render only.
  const [areaId, setAreaId] = useState(() => localStore.read('kavru.salle.zone'));

  const floor = data?.floor;
  // The stored id may be missing or name a zone that is gone, so the first zone stands in. A plan
  // without zones leaves this undefined, and NoArea is shown.
  const area = floor?.areas.find((one) => one.areaId === areaId) ?? floor?.areas[0];
  // False until the plan has loaded, or the edit button could show before it is known whether the
  // hub manages the plan.
  const mayEdit = floor !== undefined && !floor.managedByHub && sessionHas(me, 'restaurant.settings');
  const unsaved = editing && changedPositions(floor?.tables ?? [], moves).length > 0;

  function chooseArea(chosen: string): void {
    setAreaId(chosen);
    localStore.write('kavru.salle.zone', chosen);
  }

  function toggleEditor(): void {
    // `editing` still holds the mode being left, here and on the next line. Leaving the editor
    // therefore reloads everything, as the guests were not polled meanwhile.
    setMoves(editing ? null : new Map());
    if (editing) void reload();
  }

  return (
    <>
      <PageHeader
        title={translate('Salle')}
        sub={subtitle(editing, floor?.managedByHub === true)}
        actions={mayEdit && <EditButton editing={editing} unsaved={unsaved} onClick={toggleEditor} />}
      />
      <LoadState data={data} error={error} className="mb-4" />
      {data && editing && (
        <FloorEditor
          floor={data.floor}
          onFloor={(edited) => setData((shown) => shown && { ...shown, floor: edited })}
          area={area}
          onArea={chooseArea}
          moves={moves}
          onMoves={(change) => setMoves((pending) => pending && change(pending))}
        />
      )}
      {data && !editing && !area && <NoArea mayEdit={mayEdit} />}
      {data && !editing && (
        <FloorView {...data} area={area} onArea={chooseArea} mayEdit={mayEdit} onStale={poll} />
      )}
    </>
  );
}

/** The plan, and who sits where. Only the latter is asked again, while somebody may be looking. */
function useFloor(paused: boolean) {
  const { staffId } = useSession().me.staff;
  const loaded = useApiData(async () => {
    // Awaited before the reads below so that they see its effect. A failure is swallowed, or it
    // would keep the whole floor from loading.
    await setLeftTableAside(staffId).catch(() => {});
    const [floor, guests] = await Promise.all([restaurantApi.floor(), loadGuests()]);
    return { floor, ...guests };
  });
  // The request under way, if there is one. It is a ref because a change to it needs no redraw.
  const polling = useRef<Promise<FloorState | undefined>>(undefined);

  async function readGuests(): Promise<FloorState | undefined> {
    // A failed read becomes undefined: the last known guests stay on the screen, and the caller
    // learns that there is no newer state.
    const guests = await loadGuests().catch(() => undefined);
    // Cleared after failure as well as success, or later polls would keep getting this old answer.
    // The await above makes sure that poll() has stored the promise by now.
    polling.current = undefined;
    // Merged into what is shown, so the plan is kept. Before the first load there is no plan to
    // merge with, and nothing is set.
    if (guests) loaded.setData((shown) => shown && { ...shown, ...guests });
    return guests?.state;
  }
  /** Answers with the newest state, unless the till gives none. */
  function poll(): Promise<FloorState | undefined> {
    // A touch that comes while a timed request is still running joins it instead of sending a
    // second one.
    polling.current ??= readGuests();
    return polling.current;
  }

  // The timer skips its turn in the editor and while the page is hidden. A direct call to poll()
  // is not held back by this.
  usePoll(() => !paused && !document.hidden && poll(), FLOOR_STATE_POLL_MS);
  return { ...loaded, poll };
}

/**
 * Both or neither: if one request fails the whole read fails, so a new state is never paired with
 * old drafts.
 */
async function loadGuests() {
  const [state, { drafts }] = await Promise.all([restaurantApi.state(), tillApi.drafts()]);
  return { state, parked: drafts };
}

function subtitle(editing: boolean, managedByHub: boolean): string {
  if (editing)
    return translate('Ajoutez des zones et des tables, placez-les sur la grille, puis enregistrez le plan.');
  const hint = translate("Touchez une table pour l'ouvrir ou reprendre son addition.");
  return managedByHub ? `${hint} ${translate('Plan géré par la caisse T1.')}` : hint;
}

function EditButton({
  editing,
  unsaved,
  onClick,
}: {
  editing: boolean;
  unsaved: boolean;
  onClick: () => void;
}) {
  const Icon = editing ? IconCheck : IconPencil;
  return (
    <Button
      size="touch"
      variant={editing ? 'primary' : 'secondary'}
      aria-pressed={editing}
      disabled={unsaved}
      title={unsaved ? translate('Enregistrez ou annulez les déplacements avant de terminer.') : undefined}
      onClick={onClick}
    >
      <Icon aria-hidden size={20} />
      {editing ? translate('Terminer') : translate('Éditer le plan')}
    </Button>
  );
}

function NoArea({ mayEdit }: { mayEdit: boolean }) {
  return (
    <Card>
      <EmptyState
        icon={<IconArmchair size={28} />}
        title={translate('Aucune zone')}
        sub={
          mayEdit
            ? translate('Touchez « Éditer le plan » pour créer la salle.')
            : translate("Le plan de salle n'a pas encore été créé.")
        }
      />
    </Card>
  );
}
