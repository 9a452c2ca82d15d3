/*
 * Lets the user tick products and print labels for them in one of two ways. The preview sends the
 * ticked ids to the server and keeps the labels it answers with; these are drawn as A4 sheets, and
 * the browser prints that drawing. The ticket printer takes the ids, kind and copies directly, so
 * it needs no preview. Selection, options and fetched labels live in the dialog, while the two
 * child components report changes upwards.
 */
import { LABEL_COPIES_MAX } from '@kavru/domain/input-limits';
import { useMemo, useRef, useState } from 'react';
import { lotsApi } from '../../api/calls/lots-api.ts';
import type { Product } from '../../api/records/catalogue.ts';
import type { ShelfLabel } from '../../api/records/stock.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { byNameOrCode, useProductSearch } from '../../products/product-search.ts';
import { bringIntoView } from '../../ui/bring-into-view.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { PrintButton } from '../../ui/buttons/print-button.tsx';
import { Modal } from '../../ui/dialogs/dialogs.tsx';
import { AmountField } from '../../ui/forms/amount-input.tsx';
import { CheckField, Field, Select } from '../../ui/forms/fields.tsx';
import { SearchField } from '../../ui/forms/search-field.tsx';
import { type Draft, useDraft } from '../../ui/forms/use-draft.ts';
import { Alert } from '../../ui/notices.tsx';
import { useActions } from '../../ui/sending/use-actions.ts';
import { useToast } from '../../ui/toasts.tsx';
import { Money } from '../../ui/values/money.tsx';
import { LABEL_SHEETS, type LabelKind, LabelSheets, type SheetKey } from './label-sheet.tsx';

/**
 * The cut comes after the search and the filter on active products, so a product past the sixtieth
 * is reached by typing more of its name or code.
 */
const LISTED_MAX = 60;

interface Options {
  kind: LabelKind;
  sheet: SheetKey;
  /** As typed: the field may be empty on the way to another number. */
  copies: string;
}

/**
 * Brings a typed number into the range from 1 to the maximum: an empty text counts as 0 and
 * becomes 1, and so does "0". Text with other characters could give NaN, which passes through both
 * limits, so the field strips everything but digits before it calls this.
 */
const copiesOf = (typed: string) => Math.min(Math.max(Number(typed), 1), LABEL_COPIES_MAX);

/** Labels for the shelf or the article, on sheets through the browser or on the ticket printer. */
export function LabelsDialog({ products, onClose }: { products: readonly Product[]; onClose: () => void }) {
  const toast = useToast();
  // Ids in the order they were ticked, and sent to the server in that order.
  const [chosen, setChosen] = useState<readonly string[]>([]);
  const options = useDraft<Options>({ kind: 'shelf', sheet: 'a4-3x8', copies: '1' });
  // What the last preview returned. Ticking other products does not change it: the sheets and the
  // A4 button keep to these labels until the preview runs again. Kind, sheet and copies, by
  // contrast, alter the drawn sheets at once.
  const [labels, setLabels] = useState<readonly ShelfLabel[]>([]);
  // The name in running tells which of the two buttons shows that it is busy; a refusal from
  // either action lands in the same alert.
  const { running, refusal, run } = useActions<'preview' | 'ticket'>();
  const { kind, sheet } = options.values;
  // Derived from the typed text, so the sheets still have one copy per product while the field is
  // empty.
  const copies = copiesOf(options.values.copies);
  const area = useRef<HTMLDivElement>(null);
  // Thousands of labels are not drawn again for each box that is ticked.
  const sheets = useMemo(
    () => <LabelSheets ref={area} labels={labels} copies={copies} kind={kind} sheet={sheet} />,
    [labels, copies, kind, sheet],
  );

  // The labels are replaced after the answer has come; if the call fails, the earlier preview
  // stays in place.
  const preview = async () => setLabels((await lotsApi.labelPreview(chosen)).labels);
  // Sends the current selection rather than the previewed labels. The A4 sheet choice plays no
  // part here.
  async function printOnTicketPrinter(): Promise<void> {
    // A false value means the labels went into the print queue, and the toast says so instead of
    // reporting them printed.
    const { printed } = await lotsApi.printLabels(chosen, kind, copies);
    toast(printed ? translate('Étiquettes imprimées.') : translate("Étiquettes en file d'impression."));
  }

  return (
    <Modal
      title={translate('Étiquettes')}
      width={860}
      height={760}
      onClose={onClose}
      footer={
        <>
          {refusal && <Alert className="w-full">{refusal}</Alert>}
          <Button
            size="touch"
            variant="primary"
            loading={running === 'preview'}
            disabled={chosen.length === 0}
            onClick={() => run('preview', preview)}
          >
            {translate('Aperçu')}
          </Button>
          <PrintButton paper={area} size="touch" disabled={labels.length === 0}>
            {translate('Imprimer la planche A4')}
          </PrintButton>
          <Button
            size="touch"
            loading={running === 'ticket'}
            disabled={chosen.length === 0}
            onClick={() => run('ticket', printOnTicketPrinter)}
          >
            {translate('Imprimante ticket')}
          </Button>
        </>
      }
    >
      <div className="grid grid-cols-1 gap-4 sm:grid-cols-[minmax(0,3fr)_minmax(0,2fr)]">
        <ProductChoice products={products} chosen={chosen} onChange={setChosen} />
        <OptionFields {...options} />
      </div>
      {labels.length > 0 && (
        <div dir="ltr" className="relative mt-3 overflow-x-auto rounded-key border border-line">
          <div ref={bringIntoView} className="absolute h-[37mm] w-px" />
          {sheets}
        </div>
      )}
    </Modal>
  );
}

/**
 * Keeps no selection of its own. A ticked product that a new search hides stays chosen, since each
 * tick adds or removes one id in the parent's list and leaves the others alone.
 */
function ProductChoice({
  products,
  chosen,
  onChange,
}: {
  products: readonly Product[];
  chosen: readonly string[];
  onChange: (productIds: readonly string[]) => void;
}) {
  const { typed, setTyped, found } = useProductSearch(products, byNameOrCode);
  // Archived products are dropped before the cut, otherwise they would take up places among the
  // sixty.
  const listed = found.filter(({ active }) => active).slice(0, LISTED_MAX);
  return (
    <div>
      <SearchField
        aria-label={translate('Rechercher un produit')}
        placeholder={translate('Rechercher un produit')}
        value={typed}
        onChange={setTyped}
      />
      <ul
        aria-label={translate('Produits')}
        className="mt-2 h-56 overflow-y-auto overscroll-contain rounded-key border border-line px-3"
      >
        {listed.map(({ productId, unitPrice, ...names }) => (
          <li key={productId} className="flex items-baseline gap-3">
            <CheckField
              className="min-w-0 grow break-words"
              checked={chosen.includes(productId)}
              onChange={({ target }) =>
                onChange(
                  target.checked ? [...chosen, productId] : chosen.filter((other) => other !== productId),
                )
              }
            >
              <bdi>{localizedName(names)}</bdi>
            </CheckField>
            <Money value={unitPrice} currency={false} className="self-center text-ink-soft text-sm" />
          </li>
        ))}
      </ul>
      <div className="flex min-h-12 items-center justify-between gap-2 text-ink-soft text-sm">
        {translate('{n} produit(s) sélectionné(s)', { n: chosen.length })}
        {chosen.length > 0 && (
          <Button size="sm" variant="ghost" onClick={() => onChange([])}>
            {translate('Vider la sélection')}
          </Button>
        )}
      </div>
    </div>
  );
}

/**
 * Each select passes on just the field it changes. The values of the options are the keys and
 * kinds that the sheets use, which is what the casts rely on.
 */
function OptionFields({ values, change }: Draft<Options>) {
  return (
    <div className="grid grid-cols-1 content-start gap-4">
      <Field label={translate('Type')}>
        <Select value={values.kind} onChange={({ target }) => change({ kind: target.value as LabelKind })}>
          <option value="shelf">{translate('Étiquette de rayon (prix)')}</option>
          <option value="barcode">{translate('Code-barres produit')}</option>
        </Select>
      </Field>
      <Field label={translate('Planche A4')}>
        <Select value={values.sheet} onChange={({ target }) => change({ sheet: target.value as SheetKey })}>
          {Object.entries(LABEL_SHEETS).map(([key, { label }]) => (
            <option key={key} value={key}>
              {translate(label)}
            </option>
          ))}
        </Select>
      </Field>
      <AmountField
        label={translate('Exemplaires par produit')}
        scale={0}
        inputMode="numeric"
        value={values.copies}
        onChange={(typed) => {
          // Signs, separators and letters are removed first, so "1a2" becomes "12" and the limits
          // below work on a real number.
          const digits = typed.replace(/[^0-9]/g, '');
          // An empty text stays empty, so that the user can clear the field and type anew; "0"
          // becomes "1" at once. Leaving the field turns an empty text into "1".
          change({ copies: digits && String(copiesOf(digits)) });
        }}
        onBlur={() => change({ copies: String(copiesOf(values.copies)) })}
      />
    </div>
  );
}
