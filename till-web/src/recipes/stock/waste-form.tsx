/*
 * Lets staff declare several losses under one reason and note, and sends them as one request. The
 * draft holds only what was typed. On submit each line is matched with its choice to learn whether
 * it is an ingredient or a made product, then the request builder checks the whole. The same form
 * stands in a page or in a dialog, and the presence of `onCancel` tells the two apart.
 */
import { RECIPE_LINES_MAX, RECIPE_NOTE_MAX } from '@kavru/domain/input-limits';
import { compareFrench } from '@kavru/domain/text-order';
import { useMemo } from 'react';
import { recipesApi } from '../../api/calls/recipes-api.ts';
import { newUuid } from '../../base/new-uuid.ts';
import { translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { AddButton, RemoveButton } from '../../ui/buttons/icon-button.tsx';
import { Modal } from '../../ui/dialogs/dialogs.tsx';
import { AmountInput } from '../../ui/forms/amount-input.tsx';
import { Field, Select, TextArea } from '../../ui/forms/fields.tsx';
import { useDraft } from '../../ui/forms/use-draft.ts';
import { Alert } from '../../ui/notices.tsx';
import { unlessProblem } from '../../ui/sending/input-problem.ts';
import { sendOnlyWhatAdds } from '../../ui/sending/recorded-earlier.ts';
import { useSubmitWithId } from '../../ui/sending/use-submit-with-id.ts';
import { typedScale } from '../quantities.ts';
import { WASTE_REASONS, type WasteChoice, wasteUnitLabel } from '../waste-choices.ts';
import { buildWasteRequest } from './waste-request.ts';

/**
 * `key` gives the line an identity of its own, so that removing a line from the middle does not
 * move the input state of those below. An empty `productId` means nothing is chosen yet, and
 * `quantity` is the raw text, which may not be a valid number.
 */
interface Line {
  key: string;
  productId: string;
  quantity: string;
}

/**
 * Fills the target of a line that matches no choice, because the request builder's type requires
 * one. For a line with no article chosen it has no effect: the builder refuses the empty
 * `productId` before it looks at the target.
 */
const MADE_PRODUCT = { kind: 'product' } as const;

interface WasteProps {
  choices: readonly WasteChoice[];
  onDone: () => void;
  /** An attempt has failed, and may be booked all the same: what shows stock or history reads it again. */
  onInDoubt: () => void;
}

/** The loss form at the counter. It keeps its height while lines come and go. */
export function WasteDialog({ onClose, ...form }: WasteProps & { onClose: () => void }) {
  // `onClose` is taken out of the props and given to the form as `onCancel`. A recorded loss calls
  // only `onDone`, so a caller who wants the dialog closed afterwards does it there.
  return (
    <Modal
      title={translate('Déclarer une perte')}
      width={560}
      height={640}
      cafe="waste-dialog"
      onClose={onClose}
    >
      <WasteForm {...form} onCancel={onClose} />
    </Modal>
  );
}

/** Declares ingredients as lost, or made products, whose ingredients then leave the stock by their recipe. */
export function WasteForm({ choices, onDone, onInDoubt, onCancel }: WasteProps & { onCancel?: () => void }) {
  // The first reason is preselected, so the code is never empty. The casts widen the literal code
  // and the empty array to the types that later changes need.
  const draft = useDraft({ code: WASTE_REASONS[0].code as string, note: '', lines: [] as readonly Line[] });
  const { lines } = draft.values;
  // `toSorted` copies, which leaves the caller's array in its own order. The result is kept until
  // `choices` is another array.
  const listed = useMemo(() => choices.toSorted((a, b) => compareFrench(a.label, b.label)), [choices]);
  const { busy, refusal, submit } = useSubmitWithId({
    typed: draft.values,
    // Targets are looked up at this point and not stored in the draft, so they come from the
    // choices as they now stand. The builder's type leaves out `requestId`, which is added here
    // beside the checked body.
    request(requestId) {
      const aimed = lines.map((line) => ({ ...line, target: targetOf(line, choices) ?? MADE_PRODUCT }));
      return { ...unlessProblem(buildWasteRequest({ ...draft.values, lines: aimed })).body, requestId };
    },
    post: recipesApi.postWaste,
    startAnew: onCancel ? undefined : sendOnlyWhatAdds(),
    // The arrow drops any argument the hook may pass and returns nothing. The parent reads its
    // history again even after a refusal.
    onRefused: () => void onInDoubt(),
    onOvertaken: onInDoubt,
    success: translate('Perte enregistrée.'),
    // Note and lines are emptied before the parent is told, while the reason stays selected for
    // the next loss.
    onDone() {
      draft.change({ note: '', lines: [] });
      onDone();
    },
  });

  // `noValidate` turns the browser's own checks off, so problems appear in the alert above the
  // buttons, in the till's language. Saving is disabled without lines, a case the request builder
  // refuses as well.
  return (
    <form noValidate className="grid max-w-180 grid-cols-1 gap-4" onSubmit={submit}>
      <Field label={translate('Motif')}>
        <Select {...draft.text('code')}>
          {WASTE_REASONS.map(({ code, label }) => (
            <option key={code} value={code}>
              {translate(label)}
            </option>
          ))}
        </Select>
      </Field>
      <Lines lines={lines} choices={listed} onChange={(changed) => draft.change({ lines: changed })} />
      <Field label={translate('Note')} hint={translate('Facultatif, 200 caractères au plus.')}>
        <TextArea maxLength={RECIPE_NOTE_MAX} {...draft.text('note')} />
      </Field>
      {refusal && <Alert>{refusal}</Alert>}
      <div className="flex flex-wrap justify-end gap-2 max-sm:*:grow">
        {onCancel && (
          <Button variant="ghost" size="touch" disabled={busy} onClick={onCancel}>
            {translate('Annuler')}
          </Button>
        )}
        <Button type="submit" variant="primary" size="touch" loading={busy} disabled={lines.length === 0}>
          {translate('Enregistrer la perte')}
        </Button>
      </div>
    </form>
  );
}

/**
 * Gives `undefined` for a line with nothing chosen as well as for an id that is not among the
 * choices.
 */
function targetOf({ productId }: Line, choices: readonly WasteChoice[]) {
  return choices.find((choice) => choice.productId === productId)?.target;
}

function Lines({
  lines,
  choices,
  onChange,
}: {
  lines: readonly Line[];
  choices: readonly WasteChoice[];
  onChange: (lines: readonly Line[]) => void;
}) {
  // Each edit hands the parent a new array (`with`, `toSpliced` or a spread) and leaves the
  // current one untouched, as React state requires. Changing the article keeps the typed quantity,
  // while the unit in the label and the accepted scale follow the new target.
  return (
    <>
      {lines.length === 0 && (
        <p className="text-ink-soft text-sm">
          {translate(
            "Ajoutez l'ingrédient perdu, ou le produit préparé (ses ingrédients sont retirés selon sa recette).",
          )}
        </p>
      )}
      {lines.map((line, place) => {
        // Counted from one, like the line numbers in the request builder's refusals, so that
        // "Ligne 2" means the same line in both.
        const n = place + 1;
        // Until an article is chosen there is no target: the label names no unit and the field
        // takes the scale of pieces, which made products use too.
        const target = targetOf(line, choices);
        return (
          <div key={line.key} className="flex flex-wrap items-end gap-2">
            <Field label={translate('Article')} className="grow basis-full sm:basis-0">
              <Select
                aria-label={translate('Article de la ligne {n}', { n })}
                value={line.productId}
                onChange={(event) => onChange(lines.with(place, { ...line, productId: event.target.value }))}
              >
                <option value="">{translate('Choisir…')}</option>
                <ChoiceGroup label={translate('Ingrédients')} kind="ingredient" choices={choices} />
                <ChoiceGroup label={translate('Produits préparés')} kind="product" choices={choices} />
              </Select>
            </Field>
            <Field
              label={
                target
                  ? translate('Quantité ({unit})', { unit: wasteUnitLabel(target) })
                  : translate('Quantité')
              }
              className="w-40 max-sm:grow"
            >
              <AmountInput
                aria-label={translate('Quantité de la ligne {n}', { n })}
                scale={typedScale(target?.kind === 'ingredient' ? target.unit : 'piece')}
                value={line.quantity}
                onChange={(quantity) => onChange(lines.with(place, { ...line, quantity }))}
              />
            </Field>
            <RemoveButton
              label={translate('Retirer la ligne {n}', { n })}
              onClick={() => onChange(lines.toSpliced(place, 1))}
            />
          </div>
        );
      })}
      <AddButton
        disabled={lines.length >= RECIPE_LINES_MAX}
        onClick={() => onChange([...lines, { key: newUuid(), productId: '', quantity: '' }])}
      >
        {translate('Ajouter une ligne')}
      </AddButton>
    </>
  );
}

function ChoiceGroup({
  label,
  kind,
  choices,
}: {
  label: string;
  kind: WasteChoice['target']['kind'];
  choices: readonly WasteChoice[];
}) {
  const offered = choices.filter(({ target }) => target.kind === kind);
  // A group without entries is left out, so the list shows no empty heading, for instance while no
  // made products are known.
  if (offered.length === 0) return null;
  return (
    <optgroup label={label}>
      {offered.map((choice) => (
        <option key={choice.productId} value={choice.productId}>
          {choice.label}
        </option>
      ))}
    </optgroup>
  );
}
