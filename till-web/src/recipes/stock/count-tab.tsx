/*
 * Takes a stock count from the typed sheet to its booking and lists the earlier counts below. Each
 * edit goes into a stored draft; validating builds a request from the draft and opens a
 * confirmation, and only confirming sends it, under a request id. The hook useCount owns the
 * draft, the request that awaits confirmation and the sending, while the components draw what it
 * returns. After a booking the draft is emptied and both the sheet and the earlier counts are
 * loaded again.
 */
import { RECIPE_NOTE_MAX } from '@kavru/domain/input-limits';
import { useState } from 'react';
import { useApiData } from '../../api/api-data.ts';
import { recipesApi } from '../../api/calls/recipes-api.ts';
import type { CountSheetRow, IngredientCount } from '../../api/records/recipes.ts';
import { formatShortDateTime } from '../../format/dates.ts';
import { isZeroDecimal } from '../../format/money.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { FormDialog, type FormDialogProps } from '../../ui/dialogs/form-dialog.tsx';
import { Field, Input } from '../../ui/forms/fields.tsx';
import { problemMessage } from '../../ui/forms/problems.ts';
import { Card, SectionHeader } from '../../ui/headers.tsx';
import { TableCard } from '../../ui/lists/table-card.tsx';
import { LoadState } from '../../ui/load-state.tsx';
import { Alert, Badge, EmptyState } from '../../ui/notices.tsx';
import { useSubmitWithId } from '../../ui/sending/use-submit-with-id.ts';
import { QuantityOf } from '../cost-cells.tsx';
import {
  buildCountRequest,
  type CountDraft,
  type CountRequest,
  EMPTY_COUNT,
  readCountDraft,
  writeCountDraft,
} from './count-request.ts';
import { CountSheet } from './count-sheet.tsx';

export function CountSheetTab() {
  const sheet = useApiData(recipesApi.countSheet);
  const counts = useApiData(recipesApi.counts);
  // An empty list stands in until the sheet has loaded, because the hook below has to run on every
  // render. The table further down tests the loaded data itself, so loading is not mistaken for a
  // sheet without ingredients.
  const rows = sheet.data ?? [];
  // A booking makes both lists stale: the sheet in its expected quantities and the history in its
  // entries.
  const { draft, change, booking, asked, ask, dismiss } = useCount(rows, () =>
    Promise.all([sheet.reload(), counts.reload()]),
  );

  return (
    <div className="grid grid-cols-1 gap-4">
      <TableCard
        title={translate("Feuille d'inventaire")}
        sub={translate(
          "Comptez avant l'ouverture ou après la fermeture : une vente pendant le comptage fausse l'écart. Laissez vide ce que vous ne comptez pas.",
        )}
      >
        {sheet.error !== undefined || !sheet.data ? (
          <LoadState data={sheet.data} error={sheet.error} className="m-3" />
        ) : rows.length === 0 ? (
          <EmptyState
            title={translate('Aucun ingrédient à compter')}
            sub={translate("Créez vos ingrédients dans l'onglet « Ingrédients ».")}
          />
        ) : (
          <>
            <CountSheet
              rows={rows}
              entries={draft.entries}
              onChange={(entries) => change({ ...draft, entries })}
            />
            <Field
              label={translate('Note')}
              hint={translate('Facultatif, 200 caractères au plus.')}
              className="border-line border-t p-4 **:scroll-mb-20"
            >
              <Input
                maxLength={RECIPE_NOTE_MAX}
                value={draft.note}
                onChange={({ target }) => change({ ...draft, note: target.value })}
              />
            </Field>
            {/* In sight from the first ingredient to the last: the sheet is longer than any screen. */}
            <div className="sticky bottom-0 z-1 flex flex-wrap justify-end gap-2 rounded-b-[inherit] border-line border-t bg-paper-dim px-4 py-3 max-sm:*:grow">
              {booking.refusal && <Alert className="w-full">{booking.refusal}</Alert>}
              <Button variant="primary" size="touch" onClick={ask}>
                {translate("Valider l'inventaire")}
              </Button>
            </div>
          </>
        )}
      </TableCard>
      <Card>
        <SectionHeader title={translate('Inventaires précédents')} />
        <LoadState data={counts.data} error={counts.error} />
        {counts.data?.length === 0 && <EmptyState title={translate("Aucun inventaire pour l'instant.")} />}
        {counts.data?.map((count, place) => (
          <EarlierCount key={count.countId} count={count} sheet={rows} open={place === 0} />
        ))}
      </Card>
      {asked && (
        <Confirmation request={asked} busy={booking.busy} submit={booking.submit} onClose={dismiss} />
      )}
    </div>
  );
}

/**
 * The callback runs after a booking of this form and also when the attempt turns out to be
 * overtaken, since the data on screen is out of date in both cases. The draft is kept in the
 * second case.
 */
function useCount(sheet: readonly CountSheetRow[], onRecorded: () => void) {
  const [draft, setDraft] = useState(readCountDraft);
  // Doubles as the open state of the confirmation: a request means open, null means closed. It is
  // the request as built when the button was pressed, so the totals in the dialog describe exactly
  // the lines that are sent.
  const [asked, setAsked] = useState<CountRequest | null>(null);
  const dismiss = () => setAsked(null);

  // Every edit has to go through here, as setting the state alone would lose it on a reload.
  function change(changed: CountDraft): void {
    writeCountDraft(changed);
    setDraft(changed);
  }

  const booking = useSubmitWithId({
    subject: 'ingredient-count',
    typed: draft,
    // The assertion holds because submit is handed only to the confirmation, which is drawn only
    // while a request is held.
    request: (requestId) => ({ ...asked!.body, requestId }),
    // The dialog closes on success and on failure alike. A refusal then appears in the bar below
    // the sheet, where the quantities can be corrected, and not behind an open dialog.
    post: (request) => recipesApi.postCount(request).finally(dismiss),
    success: translate('Inventaire enregistré.'),
    onOvertaken: onRecorded,
    startAnew: translate(
      'Cet inventaire a déjà été enregistré avec un autre contenu : rechargez puis recommencez.',
    ),
    onDone() {
      // Also removes the stored draft; otherwise the quantities just booked would come back on the
      // next visit and could be counted twice.
      change(EMPTY_COUNT);
      onRecorded();
    },
  });

  // Sends nothing by itself. A valid draft opens the confirmation, and a problem goes to the same
  // refusal line that sending uses, so there is one place to look for either.
  function ask(): void {
    const request = buildCountRequest(sheet, draft);
    if (!('problem' in request)) {
      setAsked(request);
      return;
    }
    // A problem in a row carries its number counted from one: 3 stands for sheet[2], whose name is
    // put before the message. A problem without a number, such as an empty count, is shown without
    // a name.
    const line = request.problem.vars?.n;
    const row = typeof line === 'number' ? sheet[line - 1] : undefined;
    booking.refuse(`${row ? `${localizedName(row)} — ` : ''}${problemMessage(request.problem)}`);
  }

  return { draft, change, booking, asked, ask, dismiss };
}

/**
 * The dialog gets no refusal of its own, since the bar under the sheet displays it. The other
 * props are passed through unchanged.
 */
function Confirmation({
  request,
  ...dialog
}: Pick<FormDialogProps, 'busy' | 'submit' | 'onClose'> & { request: CountRequest }) {
  return (
    <FormDialog
      title={translate("Valider l'inventaire")}
      action={translate('Confirmer')}
      refusal={null}
      {...dialog}
    >
      <p className="font-semibold">
        {translate('{n} ingrédient(s) compté(s), {c} correction(s) de stock.', {
          n: request.body.lines.length,
          c: request.corrections,
        })}
      </p>
      <p className="text-ink-soft">
        {translate(
          'Le stock de chaque ingrédient compté prend la quantité comptée. Une correction ne peut pas être annulée, seulement compensée par un nouvel inventaire.',
        )}
      </p>
    </FormDialog>
  );
}

function EarlierCount({
  count,
  sheet,
  open,
}: {
  count: IngredientCount;
  /**
   * The sheet as it is now, not as it was at the time of the count. It only accompanies the
   * product id in each quantity; names and figures come from the count itself.
   */
  sheet: readonly CountSheetRow[];
  /**
   * Set for the first count in the list, so the others start folded.
   */
  open: boolean;
}) {
  // Worked out from the recorded differences and not from the current stock: lines with 0, -2 and
  // 1.5 make two corrections.
  const corrections = count.lines.filter(({ delta }) => !isZeroDecimal(delta)).length;
  return (
    <details open={open} className="border-line border-t text-sm">
      <summary className="min-h-11 cursor-pointer py-3">
        <span className="font-semibold">{formatShortDateTime(count.occurredAt)}</span>
        {count.staffName && (
          <>
            {' '}
            · <bdi>{count.staffName}</bdi>
          </>
        )}
        {' · '}
        {translate('{n} ingrédient(s) compté(s), {c} correction(s)', {
          n: count.lines.length,
          c: corrections,
        })}
      </summary>
      {count.note && (
        <p className="wrap-anywhere mb-2 text-ink-soft">
          <bdi>{count.note}</bdi>
        </p>
      )}
      <ul className="grid gap-1 pb-3">
        {count.lines.map(({ productId, nameFr, expected, counted, delta, initial }) => (
          <li key={productId} className="flex flex-wrap items-baseline gap-x-3">
            <bdi className="font-semibold">{nameFr}</bdi>
            <span>
              {translate('théorique')} <QuantityOf qty={expected} productId={productId} among={sheet} />
              {' · '}
              {translate('compté')} <QuantityOf qty={counted} productId={productId} among={sheet} />
              {' · '}
              {translate('écart')} <QuantityOf qty={delta} productId={productId} among={sheet} />
            </span>
            {initial && <Badge>{translate('comptage initial')}</Badge>}
          </li>
        ))}
      </ul>
    </details>
  );
}
