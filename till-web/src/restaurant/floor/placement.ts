import { GRID_COLS, GRID_ROWS, type Placement, placementFault } from '@kavru/domain/cafe/table-service';
import type { TablePosition } from '../../api/records/restaurant.ts';

// The till only keeps tables inside the grid. That none stands on another is decided here.

export type Cell = Pick<Placement, 'x' | 'y'>;
export type Direction = 'left' | 'up' | 'down' | 'right';
type TextDirection = 'ltr' | 'rtl';

export interface PlacedTable extends Placement {
  /** Absent on a table that is not saved yet. */
  tableId?: string | undefined;
  areaId: string;
}
type SavedTable = PlacedTable & { tableId: string };

/** Where tables were moved to since the plan was saved, by their id. */
export type PendingMoves = ReadonlyMap<string, Cell>;

function rectsOverlap(a: Placement, b: Placement): boolean {
  return a.x < b.x + b.w && b.x < a.x + a.w && a.y < b.y + b.h && b.y < a.y + a.h;
}

export function canPlaceTable(tables: readonly PlacedTable[], candidate: PlacedTable): boolean {
  const inTheWay = (other: PlacedTable) =>
    other.tableId !== candidate.tableId &&
    other.areaId === candidate.areaId &&
    rectsOverlap(other, candidate);
  return placementFault(candidate) === null && !tables.some(inTheWay);
}

/** The first place for the table in reading order. */
export function findFreeSlot(
  tables: readonly PlacedTable[],
  table: Omit<PlacedTable, keyof Cell>,
): Cell | null {
  for (let y = 0; y + table.h <= GRID_ROWS; y += 1) {
    for (let x = 0; x + table.w <= GRID_COLS; x += 1) {
      if (canPlaceTable(tables, { ...table, x, y })) return { x, y };
    }
  }
  return null;
}

/** One cell further as the eye sees it: in Arabic the columns count from the right. */
export function nudgeTable(
  tables: readonly PlacedTable[],
  table: PlacedTable,
  direction: Direction,
  textDirection: TextDirection,
): Cell | null {
  const right = textDirection === 'rtl' ? -1 : 1;
  const x = table.x + { left: -right, right, up: 0, down: 0 }[direction];
  const y = table.y + { left: 0, right: 0, up: -1, down: 1 }[direction];
  return canPlaceTable(tables, { ...table, x, y }) ? { x, y } : null;
}

export function cellUnder(
  { clientX, clientY }: { clientX: number; clientY: number },
  grid: Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>,
  textDirection: TextDirection,
): Cell | null {
  if (grid.width === 0) return null;
  const fromLeft = (clientX - grid.left) / grid.width;
  return {
    x: Math.floor((textDirection === 'rtl' ? 1 - fromLeft : fromLeft) * GRID_COLS),
    y: Math.floor(((clientY - grid.top) / grid.height) * GRID_ROWS),
  };
}

export function withMoves<Table extends SavedTable>(tables: readonly Table[], moves: PendingMoves): Table[] {
  return tables.map((table) => ({ ...table, ...moves.get(table.tableId) }));
}

/** The moves that still change something. */
export function changedPositions(tables: readonly SavedTable[], moves: PendingMoves): TablePosition[] {
  return tables.flatMap(({ tableId, x, y }) => {
    const to = moves.get(tableId);
    return to && (to.x !== x || to.y !== y) ? [{ tableId, ...to }] : [];
  });
}

/** A table that has changed its zone leaves its move behind. */
export function movesLeft(
  before: readonly SavedTable[],
  after: readonly SavedTable[],
  moves: PendingMoves,
): PendingMoves {
  const stayed = after.filter(({ tableId, areaId }) =>
    before.some((was) => was.tableId === tableId && was.areaId === areaId),
  );
  return new Map(changedPositions(stayed, moves).map(({ tableId, x, y }) => [tableId, { x, y }]));
}

/**
 * Where a table that is being saved will stand. It is stored at once, while the moves of the others may yet be saved or
 * dropped: its place is free either way.
 */
export function placeOnSave(
  stored: readonly SavedTable[],
  moves: PendingMoves,
  table: Omit<PlacedTable, keyof Cell>,
): Cell | 'too_large' | 'no_room' {
  const placed = withMoves(stored, moves);
  const taken = [...stored, ...placed];
  const staying = placed.find(({ tableId, areaId }) => tableId === table.tableId && areaId === table.areaId);
  if (!staying) return findFreeSlot(taken, table) ?? 'no_room';
  const { x, y } = staying;
  if (!canPlaceTable(placed, { ...table, x, y })) return 'too_large';
  if (canPlaceTable(stored, { ...table, x, y })) return { x, y };
  // It was moved to where another table still stands in the stored plan: its own move stays pending too.
  const was = stored.find(({ tableId }) => tableId === table.tableId) ?? staying;
  return canPlaceTable(stored, { ...table, x: was.x, y: was.y }) ? { x: was.x, y: was.y } : 'too_large';
}
