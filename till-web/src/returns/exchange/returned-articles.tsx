/*
 * Renders the side of an exchange where the cashier enters the goods that come back. The draft
 * belongs to the caller: the rows show what is read from it, and edits go up through `change` as
 * partial updates. A row finds its entries in the draft's maps by `lineId`, so a line that nobody
 * touched needs no entry. Articles with returnable serials are entered by picking units, the
 * others by typing a quantity, and both ways end in a `ReturnedLine`.
 */
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import type { SaleDetailLine } from '../../api/records/sales.ts';
import { formatQuantity } from '../../format/money.ts';
import { unitAbbreviation } from '../../format/units.ts';
import { currentLanguage, translate } from '../../language/translate.ts';
import { InStockSerialPicker } from '../../serials/units-picker.tsx';
import { AmountInput } from '../../ui/forms/amount-input.tsx';
import { Field, Input } from '../../ui/forms/fields.tsx';
import { Money } from '../../ui/values/money.tsx';
import { NotPreparedCheckbox, ReturnReasonField } from '../return-reasons.tsx';
import type { ExchangeDraft, ReturnedLine } from './exchange-request.ts';

/**
 * Shown for a line without an entry in the draft. The quantity is the text of a field, so
 * untouched is an empty string and not "0".
 */
const NOTHING: ReturnedLine = { quantity: '', serials: [] };

interface DraftProps {
  draft: ExchangeDraft;
  /**
   * Receives only the fields that changed; the caller has to merge them into the rest of the
   * draft.
   */
  change: (changes: Partial<ExchangeDraft>) => void;
}

/** What the customer brings back, and why. */
export function ReturnedArticles({
  lines,
  arabicNames,
  draft,
  change,
}: DraftProps & {
  lines: readonly SaleDetailLine[];
  /** By product. */
  arabicNames: ReadonlyMap<string, string>;
}) {
  // Each edit copies the whole map and replaces one entry, so the other lines keep theirs and the
  // caller's draft is not altered in place.
  return (
    <>
      <ul className="divide-y divide-line border-line border-y">
        {lines.map((line) => (
          <ReturnedLineRow
            key={line.lineId}
            line={line}
            name={lineName(line, arabicNames)}
            returned={draft.returned.get(line.lineId) ?? NOTHING}
            notPrepared={draft.notPrepared.get(line.lineId) ?? false}
            onReturned={(returned) =>
              change({ returned: new Map(draft.returned).set(line.lineId, returned) })
            }
            onNotPrepared={(marked) =>
              change({ notPrepared: new Map(draft.notPrepared).set(line.lineId, marked) })
            }
          />
        ))}
      </ul>
      <ReasonFields draft={draft} change={change} />
    </>
  );
}

function lineName(line: SaleDetailLine, arabicNames: ReadonlyMap<string, string>): string {
  const arabic = currentLanguage() === 'ar' ? arabicNames.get(line.productId) : undefined;
  // `||` also passes over an empty name: without an Arabic one the French name shows, and without
  // that the product id.
  return arabic || line.nameFr || line.productId;
}

function ReturnedLineRow({
  line,
  name,
  returned,
  notPrepared,
  onReturned,
  onNotPrepared,
}: {
  line: SaleDetailLine;
  name: string;
  returned: ReturnedLine;
  notPrepared: boolean;
  onReturned: (returned: ReturnedLine) => void;
  onNotPrepared: (marked: boolean) => void;
}) {
  const { productId, returnableSerials } = line;
  // An empty list of serials is still truthy, so a tracked article with no units left gets the
  // picker and not a free quantity. The picker sets the quantity itself: two units give "2", and
  // clearing them gives "" again.
  return (
    <li className="flex flex-wrap items-center gap-x-4 gap-y-2 py-3">
      <div className="min-w-40 grow basis-0">
        <p className="break-words font-semibold">
          <bdi>{name}</bdi>
        </p>
        <p className="text-ink-soft text-sm">
          {translate('vendu')} {formatQuantity(line.quantity)} {line.unit && unitAbbreviation(line)} ×{' '}
          <Money value={line.unitPrice} currency={false} />
        </p>
        {line.hasRecipe && <NotPreparedCheckbox name={name} checked={notPrepared} onChange={onNotPrepared} />}
      </div>
      {returnableSerials ? (
        <div className="w-full sm:w-72">
          <InStockSerialPicker
            productId={productId}
            units={returnableSerials}
            chosen={returned.serials}
            onChange={(serials) =>
              onReturned({ serials, quantity: serials.length ? `${serials.length}` : '' })
            }
          />
        </div>
      ) : (
        <AmountInput
          scale={QUANTITY_SCALE}
          placeholder="0"
          aria-label={translate('Quantité rendue — {name}', { name })}
          className="h-11 w-24 text-end"
          value={returned.quantity}
          onChange={(quantity) => onReturned({ ...returned, quantity })}
        />
      )}
    </li>
  );
}

function ReasonFields({ draft, change }: DraftProps) {
  // The code "other" changes only the label here; the text itself is not checked in this
  // component.
  return (
    <div className="mt-3 grid gap-4 sm:grid-cols-2">
      <ReturnReasonField value={draft.reasonCode} onChange={(reasonCode) => change({ reasonCode })} />
      <Field
        label={
          draft.reasonCode === 'other'
            ? translate('Précision (obligatoire)')
            : translate('Précision (facultatif)')
        }
      >
        <Input
          className="h-11"
          value={draft.reason}
          onChange={({ target }) => change({ reason: target.value })}
        />
      </Field>
    </div>
  );
}
