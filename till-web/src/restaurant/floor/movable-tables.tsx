import { IconArrowDown, IconArrowLeft, IconArrowRight, IconArrowUp } from '@tabler/icons-react';
import { type KeyboardEvent, type PointerEvent, useRef } from 'react';
import type { Area, DiningTable } from '../../api/records/restaurant.ts';
import { tableName } from '../../cafe/service-texts.ts';
import { localizedName, markTranslatable, textDirection, translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { Card, SectionHeader } from '../../ui/headers.tsx';
import { FloorGrid, TableTile } from './floor-grid.tsx';
import { type Cell, canPlaceTable, cellUnder, nudgeTable } from './placement.ts';

export type TableAction = 'edit' | 'copy' | 'deletion';

interface Moving {
  /** Those of the zone, where they stand now. */
  tables: readonly DiningTable[];
  onMove: (table: DiningTable, to: Cell) => void;
}

const ARROWS = [
  { direction: 'left', key: 'ArrowLeft', Icon: IconArrowLeft, label: markTranslatable('Déplacer à gauche') },
  { direction: 'up', key: 'ArrowUp', Icon: IconArrowUp, label: markTranslatable('Déplacer vers le haut') },
  {
    direction: 'down',
    key: 'ArrowDown',
    Icon: IconArrowDown,
    label: markTranslatable('Déplacer vers le bas'),
  },
  {
    direction: 'right',
    key: 'ArrowRight',
    Icon: IconArrowRight,
    label: markTranslatable('Déplacer à droite'),
  },
] as const;

/** The grid of the editor. A finger on a table drags it; beside the tables it scrolls. */
export function MovableTables({
  area,
  tables,
  selected,
  onSelect,
  onMove,
}: Moving & { area: Area; selected: DiningTable | undefined; onSelect: (tableId: string) => void }) {
  const grid = useRef<HTMLUListElement>(null);
  /** Which cell of the table is held, and by which finger. */
  const grip = useRef<(Cell & { pointerId: number }) | null>(null);
  const cellOf = (event: PointerEvent) =>
    grid.current && cellUnder(event, grid.current.getBoundingClientRect(), textDirection());

  function grab(event: PointerEvent, table: DiningTable): void {
    onSelect(table.tableId);
    const cell = cellOf(event);
    if (!cell) return;
    grip.current = { pointerId: event.pointerId, x: cell.x - table.x, y: cell.y - table.y };
    event.currentTarget.setPointerCapture(event.pointerId);
  }

  function drag(event: PointerEvent, table: DiningTable): void {
    const held = grip.current;
    if (held?.pointerId !== event.pointerId) return;
    const cell = cellOf(event);
    if (!cell) return;
    const to = { x: cell.x - held.x, y: cell.y - held.y };
    if ((to.x !== table.x || to.y !== table.y) && canPlaceTable(tables, { ...table, ...to }))
      onMove(table, to);
  }

  function release(event: PointerEvent): void {
    if (grip.current?.pointerId === event.pointerId) grip.current = null;
  }

  function nudge(event: KeyboardEvent, table: DiningTable): void {
    const arrow = ARROWS.find(({ key }) => key === event.key);
    if (!arrow) return;
    event.preventDefault();
    const to = nudgeTable(tables, table, arrow.direction, textDirection());
    if (to) onMove(table, to);
  }

  return (
    <FloorGrid ref={grid} label={translate('Plan de la zone {name}', { name: localizedName(area) })}>
      {tables.map((table) => (
        <TableTile
          key={table.tableId}
          table={table}
          aria-label={translate('Table {label}, {n} places', { label: table.label, n: table.seats })}
          aria-current={table === selected}
          className="cursor-grab touch-none! active:cursor-grabbing aria-[current=true]:ring-3 aria-[current=true]:ring-brand"
          onFocus={() => onSelect(table.tableId)}
          onKeyDown={(event) => nudge(event, table)}
          onPointerDown={(event) => grab(event, table)}
          onPointerMove={(event) => drag(event, table)}
          onPointerUp={release}
          onPointerCancel={release}
        />
      ))}
    </FloorGrid>
  );
}

export function SelectedTableCard({
  tables,
  table,
  onMove,
  onAction,
}: Moving & { table: DiningTable | undefined; onAction: (action: TableAction, table: DiningTable) => void }) {
  if (!table) {
    return (
      <Card>
        <SectionHeader
          title={translate('Aucune table choisie')}
          sub={translate('Touchez une table pour la déplacer ou la modifier.')}
        />
      </Card>
    );
  }
  return (
    <Card>
      <SectionHeader title={tableName(table)} sub={translate('{n} places', { n: table.seats })} />
      <div className="grid gap-2">
        {/* Each arrow stands on the side that it points to, and moves the table that way, in Arabic too. */}
        <fieldset
          dir="ltr"
          aria-label={translate('Déplacer la table')}
          className="mb-1 grid grid-cols-4 gap-1.5"
        >
          {ARROWS.map(({ direction, Icon, label }) => {
            const to = nudgeTable(tables, table, direction, textDirection());
            return (
              <Button
                key={direction}
                size="touch"
                className="px-0"
                aria-label={translate(label)}
                disabled={!to}
                onClick={() => to && onMove(table, to)}
              >
                <Icon aria-hidden size={20} />
              </Button>
            );
          })}
        </fieldset>
        <Button size="touch" onClick={() => onAction('edit', table)}>
          {translate('Modifier')}
        </Button>
        <Button size="touch" onClick={() => onAction('copy', table)}>
          {translate('Dupliquer')}
        </Button>
        <Button size="touch" variant="danger" onClick={() => onAction('deletion', table)}>
          {translate('Supprimer')}
        </Button>
      </div>
    </Card>
  );
}
