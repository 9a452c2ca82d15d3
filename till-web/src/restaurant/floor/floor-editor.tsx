import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { restaurantApi } from '../../api/calls/restaurant-api.ts';
import type { Area, DiningTable, FloorPlan } from '../../api/records/restaurant.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { ConfirmDialog } from '../../ui/dialogs/confirm-dialog.tsx';
import { Alert, Badge } from '../../ui/notices.tsx';
import { useSubmit } from '../../ui/sending/use-submit.ts';
import { AreaDialog } from './area-dialog.tsx';
import { CategoryCoursesCard } from './category-courses.tsx';
import { AreaTabs } from './floor-grid.tsx';
import { MovableTables, SelectedTableCard, type TableAction } from './movable-tables.tsx';
import { type Cell, changedPositions, movesLeft, type PendingMoves, withMoves } from './placement.ts';
import { TableDialog } from './table-dialog.tsx';

interface EditorProps {
  floor: FloorPlan;
  onFloor: (floor: FloorPlan) => void;
  area: Area | undefined;
  onArea: (areaId: string) => void;
  moves: PendingMoves;
  onMoves: (change: (pending: PendingMoves) => PendingMoves) => void;
}

type EditorDialog =
  | { of: 'area'; area?: Area }
  | { of: 'area deletion'; area: Area }
  | { of: 'new table' }
  | { of: TableAction; table: DiningTable };

/** Moves are gathered and saved together. Every other change is saved at once. */
export function FloorEditor(props: EditorProps) {
  const { floor, area, onArea, moves, onMoves } = props;
  const [selectedId, select] = useState<string | null>(null);
  const [dialog, setDialog] = useState<EditorDialog | null>(null);
  const tables = withMoves(floor.tables, moves).filter((table) => table.areaId === area?.areaId);
  const selected = tables.find((table) => table.tableId === selectedId);
  const onMove = ({ tableId }: DiningTable, to: Cell) =>
    onMoves((pending) => new Map(pending).set(tableId, to));

  function onFloor(answer: FloorPlan): void {
    props.onFloor(answer);
    onMoves((pending) => movesLeft(floor.tables, answer.tables, pending));
  }

  function chooseArea(areaId: string): void {
    select(null);
    onArea(areaId);
  }

  return (
    <div className="grid grid-cols-1 gap-4">
      <Toolbar {...props} onFloor={onFloor} onDialog={setDialog} />
      {area ? (
        <AreaTabs
          areas={floor.areas}
          current={area}
          onChange={chooseArea}
          aside={<UnsavedMoves {...props} />}
        >
          <div className="grid grid-cols-1 items-start gap-4 min-[1280px]:grid-cols-[minmax(0,1fr)_15rem]">
            <MovableTables
              area={area}
              tables={tables}
              selected={selected}
              onSelect={select}
              onMove={onMove}
            />
            <SelectedTableCard
              tables={tables}
              table={selected}
              onMove={onMove}
              onAction={(of, table) => setDialog({ of, table })}
            />
          </div>
        </AreaTabs>
      ) : (
        <Alert tone="brand">{translate('Commencez par créer une zone (« + Zone »).')}</Alert>
      )}
      <CategoryCoursesCard floor={floor} onFloor={onFloor} />
      {dialog && (
        <OpenDialog
          {...props}
          dialog={dialog}
          onFloor={onFloor}
          onSelect={select}
          onClose={() => setDialog(null)}
        />
      )}
    </div>
  );
}

function Toolbar({
  floor,
  onFloor,
  area,
  moves,
  onMoves,
  onDialog,
}: EditorProps & { onDialog: (dialog: EditorDialog) => void }) {
  const positions = changedPositions(floor.tables, moves);
  const saving = useSubmit(async () => onFloor(await restaurantApi.moveTables(positions)), {
    success: translate('Plan enregistré'),
  });

  function dropMoves(): void {
    onMoves(() => new Map());
    saving.refuse(null);
  }

  return (
    <>
      <div className="flex flex-wrap gap-2 *:px-3 *:text-sm max-sm:*:grow">
        <Button size="touch" onClick={() => onDialog({ of: 'area' })}>
          <IconPlus aria-hidden size={18} />
          {translate('Zone')}
        </Button>
        <Button size="touch" disabled={!area} onClick={() => onDialog({ of: 'new table' })}>
          <IconPlus aria-hidden size={18} />
          {translate('Table')}
        </Button>
        {area && (
          <>
            <Button size="touch" onClick={() => onDialog({ of: 'area', area })}>
              {translate('Renommer la zone')}
            </Button>
            <Button size="touch" onClick={() => onDialog({ of: 'area deletion', area })}>
              {translate('Supprimer la zone')}
            </Button>
          </>
        )}
        <Button
          size="touch"
          className="ms-auto"
          disabled={positions.length === 0 || saving.busy}
          onClick={dropMoves}
        >
          {translate('Annuler les déplacements')}
        </Button>
        <Button
          size="touch"
          variant="primary"
          disabled={positions.length === 0}
          loading={saving.busy}
          onClick={saving.submit}
        >
          {translate('Enregistrer le plan')}
        </Button>
      </div>
      {saving.refusal && <Alert>{saving.refusal}</Alert>}
    </>
  );
}

/** Keeps its place free: it comes while a finger is dragging a table below it. */
function UnsavedMoves({ floor, moves }: EditorProps) {
  const n = changedPositions(floor.tables, moves).length;
  return (
    <Badge tone="warn" className={n === 0 ? 'invisible' : ''}>
      {translate('{n} table(s) déplacée(s), non enregistré', { n })}
    </Badge>
  );
}

function OpenDialog({
  dialog,
  onSelect,
  onClose,
  ...editor
}: EditorProps & { dialog: EditorDialog; onSelect: (tableId: string) => void; onClose: () => void }) {
  const { floor, onFloor, area, onArea, moves } = editor;

  function onAreaSaved(answer: FloorPlan, areaId: string): void {
    onFloor(answer);
    onArea(areaId);
  }

  if (dialog.of === 'area') return <AreaDialog area={dialog.area} onSaved={onAreaSaved} onClose={onClose} />;
  if (dialog.of === 'area deletion')
    return <DeleteAreaDialog area={dialog.area} onFloor={onFloor} onClose={onClose} />;
  if (dialog.of === 'deletion')
    return <DeleteTableDialog table={dialog.table} onFloor={onFloor} onClose={onClose} />;
  return (
    <TableDialog
      floor={floor}
      moves={moves}
      areaId={area?.areaId ?? ''}
      table={dialog.of === 'edit' ? dialog.table : undefined}
      model={'table' in dialog ? dialog.table : undefined}
      onSaved={(answer, { tableId, areaId }) => {
        onAreaSaved(answer, areaId);
        onSelect(tableId);
      }}
      onClose={onClose}
    />
  );
}

type DeletionProps = Pick<EditorProps, 'onFloor'> & { onClose: () => void };

function DeleteAreaDialog({ area, onFloor, onClose }: DeletionProps & { area: Area }) {
  return (
    <ConfirmDialog
      title={translate('Supprimer la zone {name} ?', { name: localizedName(area) })}
      action={translate('Supprimer')}
      danger
      success={translate('Zone supprimée')}
      onConfirm={async () => onFloor(await restaurantApi.archiveArea(area.areaId))}
      onClose={onClose}
    >
      {translate(
        "Elle disparaît du plan. Une zone qui a encore des tables ne peut pas être supprimée : supprimez ou déplacez-les d'abord.",
      )}
    </ConfirmDialog>
  );
}

function DeleteTableDialog({ table, onFloor, onClose }: DeletionProps & { table: DiningTable }) {
  return (
    <ConfirmDialog
      title={translate('Supprimer la table {label} ?', { label: table.label })}
      action={translate('Supprimer')}
      danger
      success={translate('Table supprimée')}
      onConfirm={async () => onFloor(await restaurantApi.archiveTable(table.tableId))}
      onClose={onClose}
    >
      {translate(
        'Elle disparaît du plan. Les additions et ventes passées la gardent dans leur historique. Une table avec une addition ouverte ne peut pas être supprimée.',
      )}
    </ConfirmDialog>
  );
}
