import { TABLE_STATUSES } from '@kavru/domain/cafe/table-service';
import type { Area, Check, DiningTable, FloorPlan, FloorState } from '../../api/records/restaurant.ts';
import type { ParkedBasket } from '../../api/records/sales.ts';
import { checkNumber, dotted, holderText, TABLE_STATE_LABELS, tableName } from '../../cafe/service-texts.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { Card, SectionHeader } from '../../ui/headers.tsx';
import { Alert } from '../../ui/notices.tsx';
import { CheckChooserDialog } from './check-chooser-dialog.tsx';
import { CoversDialog } from './covers-dialog.tsx';
import {
  AreaTabs,
  FloorGrid,
  FREE_TABLE,
  LONG_STAY_OUTLINE,
  STATE_TONES,
  TableTile,
  type TileState,
} from './floor-grid.tsx';
import { type NamedTable, useTableOpening } from './use-table-opening.ts';

/** As large as shows its last row without scrolling, and never too small for four lines on a table. */
const GRID_SIZE = 'min-w-204 max-w-[calc((100dvh-14.5rem)*1.5)]';

/** The dining room during service. */
export function FloorView({
  floor,
  state,
  parked,
  area,
  onArea,
  mayEdit,
  onStale,
}: {
  floor: FloorPlan;
  state: FloorState;
  /** The baskets that were set aside on this till. */
  parked: readonly ParkedBasket[];
  area: Area | undefined;
  onArea: (areaId: string) => void;
  mayEdit: boolean;
  /** Something may have happened that the state does not show yet. Answers with the newest. */
  onStale: () => Promise<FloorState | undefined>;
}) {
  const opening = useTableOpening(parked, onStale);
  const { question, coversPrompt } = opening;
  const tables = floor.tables.filter((table) => table.areaId === area?.areaId);

  function stateOf(table: DiningTable): TileState {
    const known = state.tables.find(({ tableId }) => tableId === table.tableId) ?? FREE_TABLE;
    // The till learns of a table only when its first order is sent.
    return opening.isBegun(table) && known.checks.length === 0 ? { ...FREE_TABLE, status: 'ouverte' } : known;
  }

  return (
    <>
      {area && (
        <AreaTabs
          areas={floor.areas}
          current={area}
          onChange={onArea}
          aside={<Legend longStayMinutes={state.longStayMinutes} />}
        >
          {tables.length === 0 && (
            <Alert tone="brand" className="mb-3">
              {mayEdit
                ? translate('Aucune table dans cette zone : touchez « Éditer le plan » pour en ajouter.')
                : translate('Aucune table dans cette zone.')}
            </Alert>
          )}
          <FloorGrid label={localizedName(area)} className={GRID_SIZE}>
            {tables.map((table) => (
              <TableTile
                key={table.tableId}
                table={table}
                state={stateOf(table)}
                onClick={() => opening.tap(table, stateOf(table).checks)}
              />
            ))}
          </FloorGrid>
        </AreaTabs>
      )}
      {state.orphanChecks && <OrphanChecks checks={state.orphanChecks} onOpen={opening.openCheck} />}
      {question?.ask === 'covers' && (
        <CoversDialog
          label={question.table.label}
          optional={coversPrompt === 'optional'}
          onConfirm={(covers) => opening.openNew(question.table, covers)}
          onClose={opening.close}
        />
      )}
      {question?.ask === 'check' && (
        <CheckChooserDialog table={question.table} state={state} opening={opening} />
      )}
    </>
  );
}

function Legend({ longStayMinutes }: { longStayMinutes: number }) {
  const entry = 'rounded-full border px-2 py-0.5';
  return (
    <ul aria-label={translate('Légende')} className="flex flex-wrap gap-1.5 pb-1 font-semibold text-xs">
      {TABLE_STATUSES.map((status) => (
        <li key={status} className={`${entry} ${STATE_TONES[status]}`}>
          {TABLE_STATE_LABELS[status]}
        </li>
      ))}
      {longStayMinutes > 0 && (
        <li className={`${entry} ms-1 ${STATE_TONES.libre} ${LONG_STAY_OUTLINE}`}>
          {translate('Plus de {n} min', { n: longStayMinutes })}
        </li>
      )}
    </ul>
  );
}

function OrphanChecks({
  checks,
  onOpen,
}: {
  checks: NonNullable<FloorState['orphanChecks']>;
  onOpen: (table: NamedTable, check: Check) => void;
}) {
  return (
    <Card className="mt-4">
      <SectionHeader
        title={translate('Autres additions')}
        sub={translate("Ces additions sont sur une table qui n'est plus au plan.")}
      />
      <div className="flex flex-wrap gap-2">
        {checks.map((check) => {
          const table = { tableId: check.tableId, label: check.tableLabel };
          return (
            <Button key={check.orderId} size="touch" onClick={() => onOpen(table, check)}>
              {dotted(tableName(table), checkNumber(check.orderRef), holderText(check))}
            </Button>
          );
        })}
      </div>
    </Card>
  );
}
