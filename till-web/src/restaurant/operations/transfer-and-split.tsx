/*
 * Draws the two panels that take part of a check's lines away: a transfer to another check or a
 * free table, and a split into a new check at the same table. Both keep their picks in a map by
 * line, let `CheckLinePicker` change it, and judge it with `pickState` before anything can be
 * sent. `pickedItems` then turns the picks into the items of the request. The transfer has two
 * steps, articles and destination, while the split sends from its single step.
 */
import { useState } from 'react';
import { tableName } from '../../cafe/service-texts.ts';
import { formatQuantity } from '../../format/money.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { RowButton } from '../../ui/buttons/row-button.tsx';
import { Stepper } from '../../ui/forms/stepper.tsx';
import { SubsectionTitle } from '../../ui/headers.tsx';
import { Alert } from '../../ui/notices.tsx';
import { Money } from '../../ui/values/money.tsx';
import { LineTag } from '../../ui/values/tags.tsx';
import {
  type CheckLine,
  fullPick,
  type Picks,
  pickedItems,
  pickState,
  pickStep,
  setPick,
} from './line-picks.ts';
import { otherChecks, PanelFoot, TargetButtons } from './panel-parts.tsx';
import type { PanelProps } from './use-check-operations.ts';

/** First what goes, then where to. */
export function TransferItemsPanel(panel: PanelProps) {
  const { lines, floor, state, operations } = panel;
  // `setPick` returns a new map instead of changing this one, so React sees the change. Because
  // the map lives here and not in the picker, the picks survive the way to the destinations and
  // back.
  const [picks, setPicks] = useState<Picks>(new Map());
  const [picking, setPicking] = useState(true);

  if (picking) {
    // Only 'ok' opens the next step: with 'empty' nothing would go, and with 'all' the check would
    // be left without lines.
    const picked = pickState(lines, picks);
    return (
      <>
        <p>{translate('Choisissez les articles et les quantités à transférer.')}</p>
        <CheckLinePicker lines={lines} picks={picks} onChange={setPicks} />
        <PanelFoot operations={operations}>
          {picked === 'all' && (
            <Alert tone="warn">
              {translate('Pour tout déplacer, utilisez « Fusionner » ou « Déplacer ».')}
            </Alert>
          )}
          <Button size="touch" variant="primary" disabled={picked !== 'ok'} onClick={() => setPicking(false)}>
            {translate("Choisir l'addition de destination")}
          </Button>
        </PanelFoot>
      </>
    );
  }

  // Built from the lines as they are now, so a pick whose line is gone is dropped. Of a quantity
  // '3.000', a pick of 3 sends '3.000' as it stands, and a pick of 2 sends '2'.
  const items = pickedItems(lines, picks);
  // A table listed without checks is free, and so is one that the state does not list at all.
  const taken = new Set(state.tables.filter(({ checks }) => checks.length > 0).map(({ tableId }) => tableId));
  const free = floor.tables.filter(({ tableId }) => !taken.has(tableId));
  // The foot stands at the same place among its siblings as in the picking step; its key makes
  // React mount a new one instead of carrying the old one over.
  return (
    <>
      <TargetButtons
        targets={otherChecks(panel)}
        onChoose={({ check, table }) => operations.transfer(items, check, table)}
      />
      {free.length > 0 && (
        <section className="mt-2">
          <SubsectionTitle>{translate('Tables libres')}</SubsectionTitle>
          <div className="grid grid-cols-2 gap-2 sm:grid-cols-3">
            {free.map((table) => (
              <RowButton
                key={table.tableId}
                name={tableName(table)}
                onClick={() => operations.transferToFreeTable(items, table)}
              />
            ))}
          </div>
        </section>
      )}
      <PanelFoot key="destination" operations={operations}>
        <Button size="touch" variant="ghost" onClick={() => setPicking(true)}>
          {translate('Modifier les articles')}
        </Button>
      </PanelFoot>
    </>
  );
}

/** Some guests pay on their own. */
export function SplitCheckPanel({ lines, covers, operations }: PanelProps) {
  const [picks, setPicks] = useState<Picks>(new Map());
  // Sent only when the check has a number of covers, otherwise null goes out. Of 4 covers, 1 to 3
  // can leave, so at least one stays with the old check.
  const [leaving, setLeaving] = useState(1);
  const picked = pickState(lines, picks);
  const coversLabel = translate('Couverts de la nouvelle addition');
  return (
    <>
      <p>
        {translate(
          'Les articles choisis passent sur une nouvelle addition de la même table, encaissée à part avec son propre ticket.',
        )}
      </p>
      <CheckLinePicker lines={lines} picks={picks} onChange={setPicks} />
      <PanelFoot operations={operations}>
        {picked === 'all' && (
          <Alert tone="warn">{translate('Laissez au moins un article sur cette addition.')}</Alert>
        )}
        {covers !== null && (
          <div className="flex items-center justify-between gap-3 font-semibold leading-tight">
            {coversLabel}
            <Stepper
              label={coversLabel}
              less={translate('Un couvert de moins')}
              more={translate('Un couvert de plus')}
              value={leaving}
              min={1}
              max={covers - 1}
              onChange={setLeaving}
            />
          </div>
        )}
        <Button
          size="touch"
          variant="primary"
          disabled={picked !== 'ok'}
          loading={operations.busy}
          onClick={() => operations.split(pickedItems(lines, picks), covers === null ? null : leaving)}
        >
          {translate("Séparer l'addition")}
        </Button>
      </PanelFoot>
    </>
  );
}

/**
 * Keeps no state of its own: a step goes through `setPick`, which for a formule changes several
 * lines at once, and the whole new map goes up to the panel.
 */
function CheckLinePicker({
  lines,
  picks,
  onChange,
}: {
  lines: readonly CheckLine[];
  picks: Picks;
  onChange: (picks: Picks) => void;
}) {
  return (
    <ul aria-label={translate("Articles de l'addition")} className="divide-y divide-line">
      {lines.map((line) => {
        const name = localizedName(line);
        // A line that was not touched has no entry and counts as 0.
        const count = picks.get(line.cafeLineId) ?? 0;
        // A quantity '3' steps through 0, 1, 2, 3, but an offered line of 3 jumps from 0 to 3. A
        // weight '0.350' has only 0 and 1, and at 1 the stepper shows the weight instead of the 1.
        return (
          <li key={line.cafeLineId} className="flex items-center justify-between gap-3 py-1.5">
            <span className="min-w-0">
              <bdi className="break-words font-semibold">{name}</bdi>
              <span className="flex flex-wrap items-center gap-x-2 text-ink-soft text-sm">
                <span>× {formatQuantity(line.quantity)}</span>·
                <Money value={line.lineGross} />
                {line.comped && <LineTag>{translate('Offert')}</LineTag>}
              </span>
            </span>
            <Stepper
              label={translate('Quantité choisie')}
              less={translate('Moins de « {name} »', { name })}
              more={translate('Plus de « {name} »', { name })}
              value={count}
              min={0}
              max={fullPick(line)}
              step={pickStep(line)}
              onChange={(chosen) => onChange(setPick(lines, picks, line, chosen))}
            >
              {count === fullPick(line) ? formatQuantity(line.quantity) : count}
            </Stepper>
          </li>
        );
      })}
    </ul>
  );
}
