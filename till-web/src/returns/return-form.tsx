/*
 * Supplies the form for returning goods of a sale, and the smaller parts it shares with the drawer
 * for sales of other tills. Nothing typed is kept here: the parts read `form.draft` and write
 * through `change` for single fields, or through `changeLine` for one line's entry in a map.
 * Submitting goes through the form element's `onSubmit`, which the button outside reaches by id.
 * Only the full form offers serials, the mark for unprepared dishes and a refund by mobile money.
 */
import { MOBILE_MONEY_LABEL, MOBILE_MONEY_REFERENCE_MAX } from '@kavru/domain/mobile-money-statement';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import type { SaleDetail, SaleDetailLine } from '../api/records/sales.ts';
import { translate } from '../language/translate.ts';
import { InStockSerialPicker } from '../serials/units-picker.tsx';
import { bringIntoView } from '../ui/bring-into-view.ts';
import { Button } from '../ui/buttons/button.tsx';
import { AmountInput } from '../ui/forms/amount-input.tsx';
import { CheckField, Field, Input } from '../ui/forms/fields.tsx';
import { Alert } from '../ui/notices.tsx';
import { NotPreparedCheckbox, ReturnReasonField } from './return-reasons.tsx';
import { telephoneProvider } from './return-request.ts';
import { SaleLines } from './sale-lines.tsx';
import type { Return } from './use-return.ts';

/** What comes back of a sale of this till, and why. Its button stands in the foot of the drawer. */
export function ReturnForm({
  id,
  detail,
  nameOf,
  form,
}: {
  id: string;
  detail: SaleDetail;
  nameOf: (line: SaleDetailLine) => string;
  form: Return;
}) {
  const { draft, change, mayRefund } = form;
  // `null` when no tender names a mobile money provider, and then the choice below is not
  // rendered. If tenders name two providers, the first in the list counts.
  const provider = telephoneProvider(detail.sale);
  // A form element takes focus from a script only with a `tabIndex`. `beginHere` is passed as it
  // is, not wrapped in an arrow function: React calls a ref again when its identity changes, and a
  // new function on each render would pull focus out of the field at every keystroke.
  return (
    <form ref={beginHere} id={id} tabIndex={-1} onSubmit={form.submit} className="grid gap-4 outline-none">
      <Alert tone="brand">
        {translate(
          'Indiquez la quantité rendue pour chaque article concerné. Le remboursement est calculé au centime près.',
        )}
        {!mayRefund && ` ${translate('Un gérant validera le retour avec son code.')}`}
      </Alert>
      <SaleLines
        detail={detail}
        nameOf={nameOf}
        end={(line) =>
          line.returnableSerials ? null : (
            <ReturnQuantity name={nameOf(line)} lineId={line.lineId} form={form} />
          )
        }
        below={(line) => <LineChoices line={line} name={nameOf(line)} form={form} />}
      />
      <ReasonFields form={form} />
      {provider && (
        <div>
          <CheckField
            checked={draft.byTelephone}
            onChange={(event) => change({ byTelephone: event.target.checked })}
          >
            {translate('Rembourser la part {provider} par {provider}', {
              provider: MOBILE_MONEY_LABEL[provider],
            })}
          </CheckField>
          {draft.byTelephone && (
            <Field
              label={translate('Référence du remboursement')}
              hint={translate(
                "Envoyez l'argent depuis le téléphone du magasin, puis notez la référence. Au-delà de la part payée par mobile money, le reste est rendu en espèces.",
              )}
            >
              <Input
                mono
                dir="ltr"
                autoComplete="off"
                autoCapitalize="none"
                spellCheck={false}
                maxLength={MOBILE_MONEY_REFERENCE_MAX}
                value={draft.telephoneReference}
                onChange={(event) => change({ telephoneReference: event.target.value })}
              />
            </Field>
          )}
        </div>
      )}
      <ReturnRefusal form={form} />
    </form>
  );
}

/** The drawer may be scrolled down to the receipt, and the button that was pressed is gone. */
function beginHere(form: HTMLFormElement | null): void {
  // React calls the ref with `null` on unmounting, hence the `?.`. The scroll comes first, and
  // focusing must not scroll again, or it could move the form from where it was just placed.
  form?.scrollIntoView();
  form?.focus({ preventScroll: true });
}

/** The units of a tracked article, and whether the kitchen had begun with a dish. */
function LineChoices({ line, name, form }: { line: SaleDetailLine; name: string; form: Return }) {
  const { draft, changeLine } = form;
  const { lineId, productId, returnableSerials, hasRecipe } = line;
  // An empty list counts as tracked too. This branch returns first, so a tracked article never
  // shows the mark for unprepared dishes.
  if (returnableSerials) {
    return (
      <div className="mt-2">
        <InStockSerialPicker
          productId={productId}
          units={returnableSerials}
          chosen={draft.serials.get(lineId) ?? []}
          onChange={(serials) => {
            // Both maps have to change together, because `returnRequest` goes by the quantity and
            // drops a line that has serials but no quantity. Two picked units write "2"; clearing
            // them writes "", which leaves the line out. The calls follow each other in one event,
            // so `changeLine` must build on the latest draft, or the second would undo the first.
            changeLine('serials', lineId, serials);
            changeLine('quantities', lineId, serials.length === 0 ? '' : String(serials.length));
          }}
        />
      </div>
    );
  }
  if (!hasRecipe) return null;
  return (
    <NotPreparedCheckbox
      name={name}
      checked={draft.notPrepared.get(lineId) ?? false}
      onChange={(checked) => changeLine('notPrepared', lineId, checked)}
    />
  );
}

export function ReturnQuantity({ name, lineId, form }: { name: string; lineId: string; form: Return }) {
  // The draft keeps the text as the field reports it. Only `returnRequest` checks it and turns
  // "1,5" into "1.5".
  return (
    <AmountInput
      scale={QUANTITY_SCALE}
      placeholder="0"
      aria-label={translate('Quantité retournée — {name}', { name })}
      className="h-11 w-24 text-end"
      value={form.draft.quantities.get(lineId) ?? ''}
      onChange={(quantity) => form.changeLine('quantities', lineId, quantity)}
    />
  );
}

export function ReasonFields({ form }: { form: Return }) {
  const { draft, change } = form;
  // With "other", `returnRequest` gives `null` until the text holds more than blanks; with no code
  // chosen, a text alone is enough. An empty field gets no `dir`, so its placeholder follows the
  // direction of the page.
  return (
    <div className="grid gap-4">
      <ReturnReasonField value={draft.reasonCode} onChange={(reasonCode) => change({ reasonCode })} />
      <Field
        label={translate('Motif du retour')}
        hint={draft.reasonCode === 'other' ? translate('Obligatoire pour « Autre ».') : undefined}
      >
        <Input
          dir={draft.reason ? 'auto' : undefined}
          autoComplete="off"
          className="h-11"
          placeholder={translate('Produit défectueux, erreur de caisse…')}
          value={draft.reason}
          onChange={(event) => change({ reason: event.target.value })}
        />
      </Field>
    </div>
  );
}

/** Right above the foot with the button, where a long ticket would hide it. */
export function ReturnRefusal({ form: { refusal } }: { form: Return }) {
  // The wrapper exists only while there is a refusal, so its ref runs when one appears.
  return (
    refusal && (
      <div ref={bringIntoView}>
        <Alert>{refusal}</Alert>
      </div>
    )
  );
}

/** The button in the foot that sends the form above it. */
export function PostReturnButton({ formId, form }: { formId: string; form: Return }) {
  // `formId` must be the id given to the form element, or pressing the button submits nothing.
  // Without the right to refund, the same button asks for approval, and only its label differs
  // here.
  return (
    <Button
      type="submit"
      form={formId}
      variant="primary"
      size="touch"
      loading={form.busy}
      disabled={!form.ready}
    >
      {form.mayRefund ? translate('Enregistrer le retour') : translate('Demander la validation')}
    </Button>
  );
}
