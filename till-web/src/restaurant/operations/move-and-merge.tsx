/*
 * Draws two panels for a sent check: one moves it to another table, the other merges it into
 * another open check. Both take the floor plan and the state from the same panel props and hand
 * the chosen table or check to `operations`, which sends the request, keeps a refusal for the
 * panel foot and closes the dialog on success. Moving takes a second step only when the chosen
 * table already has checks.
 */
import { useState } from 'react';
import type { DiningTable } from '../../api/records/restaurant.ts';
import { TABLE_STATE_LABELS, tableName } from '../../cafe/service-texts.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { RowButton } from '../../ui/buttons/row-button.tsx';
import { SubsectionTitle } from '../../ui/headers.tsx';
import { CheckChoiceButton, otherChecks, PanelFoot, TargetButtons } from './panel-parts.tsx';
import type { PanelProps } from './use-check-operations.ts';

/** The guests change tables. Where others sit already, they may share one check or keep their own. */
export function MoveCheckPanel({ orderId, floor, state, operations }: PanelProps) {
  // Null while the tables are listed. A table with checks is kept here until the guests share one
  // of them, add their own or go back.
  const [occupied, setOccupied] = useState<DiningTable | null>(null);
  const stateOf = ({ tableId }: DiningTable) => state.tables.find((entry) => entry.tableId === tableId);

  function tableButton(table: DiningTable) {
    // A table without an entry in the state counts as free and without checks, so a tap moves the
    // check there at once.
    const { status = 'libre', checks = [] } = stateOf(table) ?? {};
    // The current table stays disabled even when it holds further checks.
    const same = checks.some((check) => check.orderId === orderId);
    return (
      <RowButton
        key={table.tableId}
        name={tableName(table)}
        sub={same ? translate('Table actuelle') : TABLE_STATE_LABELS[status]}
        disabled={same}
        onClick={() => (checks.length > 0 ? setOccupied(table) : operations.move(table))}
      />
    );
  }

  if (occupied) {
    // The checks are looked up in the state at each drawing, so this list follows a reloaded state
    // while the chosen table stays.
    return (
      <>
        <p>{translate('La table {label} a déjà une addition.', { label: occupied.label })}</p>
        {stateOf(occupied)?.checks.map((check) => (
          <CheckChoiceButton
            key={check.orderId}
            name={translate('Fusionner avec N° {n}', { n: check.orderRef })}
            check={check}
            onClick={() => operations.merge(check, occupied)}
          />
        ))}
        <RowButton
          name={translate('Ajouter une 2e addition sur cette table')}
          onClick={() => operations.move(occupied)}
        />
        <PanelFoot operations={operations}>
          <Button size="touch" variant="ghost" onClick={() => setOccupied(null)}>
            {translate('Choisir une autre table')}
          </Button>
        </PanelFoot>
      </>
    );
  }
  return (
    <>
      {floor.areas.map((area) => {
        const tables = floor.tables.filter((table) => table.areaId === area.areaId);
        if (tables.length === 0) return null;
        return (
          <section key={area.areaId} className="mb-2">
            <SubsectionTitle>{localizedName(area)}</SubsectionTitle>
            <div className="grid grid-cols-2 gap-2 sm:grid-cols-3">{tables.map(tableButton)}</div>
          </section>
        );
      })}
      <PanelFoot operations={operations} />
    </>
  );
}

export function MergeCheckPanel(panel: PanelProps) {
  const { operations } = panel;
  // Other checks at the same table are offered too: only this order id and tables absent from the
  // floor plan are left out.
  const targets = otherChecks(panel);
  if (targets.length === 0) return <p>{translate('Aucune autre addition ouverte.')}</p>;
  return (
    <>
      <p>
        {translate(
          "Tous les articles de cette addition passent dans l'addition choisie ; celle-ci se ferme. Rien n'est renvoyé en cuisine.",
        )}
      </p>
      <TargetButtons targets={targets} onChoose={({ check, table }) => operations.merge(check, table)} />
      <PanelFoot operations={operations} />
    </>
  );
}
