/*
 * Draws the count sheet as a table with one row for each ingredient: the expected stock, the
 * fields for the counted quantity and the difference between them. It keeps no state of its own. A
 * keystroke builds a new entry in the fields, the sheet puts it into a copy of the entries map,
 * and the owner of the draft gets the whole map and renders again. Each row parses its entry while
 * rendering, so the error or the difference follows the typing.
 */
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { useId } from 'react';
import type { CountSheetRow } from '../../api/records/recipes.ts';
import { formatShortDateTime } from '../../format/dates.ts';
import { baseUnitLabel } from '../../format/units.ts';
import { localizedLabel } from '../../language/localized-names.ts';
import { localizedName, markTranslatable, translate } from '../../language/translate.ts';
import { AmountInput } from '../../ui/forms/amount-input.tsx';
import { FieldError } from '../../ui/forms/fields.tsx';
import { problemMessage } from '../../ui/forms/problems.ts';
import { Table, TableCell, TableHeaderCell, TableRow } from '../../ui/lists/table.tsx';
import { Badge } from '../../ui/notices.tsx';
import { BaseUnitQuantity } from '../../ui/values/tags.tsx';
import { PackQuantity } from '../cost-cells.tsx';
import { quantityDelta, typedScale } from '../quantities.ts';
import { type CountDraft, type CountEntry, NOT_COUNTED, parseCountEntry } from './count-request.ts';

type Entries = CountDraft['entries'];

/**
 * Its columns keep their widths: the fields stay where they are while differences come and go beside them. The one that
 * gets the focus comes up from under the buttons below.
 */
export function CountSheet({
  rows,
  entries,
  onChange,
}: {
  rows: readonly CountSheetRow[];
  /**
   * Keyed by product id. A product that is absent here is drawn with two blank fields.
   */
  entries: Entries;
  /**
   * Receives the complete map, with the entries of the other rows unchanged, so the caller can
   * replace its own copy.
   */
  onChange: (entries: Entries) => void;
}) {
  return (
    <Table className="table-fixed **:scroll-mb-20">
      <thead>
        <tr>
          <TableHeaderCell>{translate('Ingrédient')}</TableHeaderCell>
          <TableHeaderCell right secondary>
            {translate('Théorique')}
          </TableHeaderCell>
          <TableHeaderCell className="w-[55%] sm:w-[38%]">{translate('Compté')}</TableHeaderCell>
          <TableHeaderCell right secondary>
            {translate('Écart')}
          </TableHeaderCell>
        </tr>
      </thead>
      <tbody>
        {rows.map((row) => (
          <SheetRow
            key={row.productId}
            row={row}
            entry={entries[row.productId] ?? NOT_COUNTED}
            // Packs typed before their pack was withdrawn have no field left in which to correct them.
            onChange={(entry) =>
              onChange({ ...entries, [row.productId]: row.pack ? entry : { ...entry, packs: '' } })
            }
          />
        ))}
      </tbody>
    </Table>
  );
}

/**
 * Shared by the row and its fields. The change handler takes a full entry, so a field has to pass
 * on the text of the other one.
 */
interface RowProps {
  row: CountSheetRow;
  entry: CountEntry;
  onChange: (entry: CountEntry) => void;
}

function SheetRow({ row, entry, onChange }: RowProps) {
  const errorId = useId();
  // Uses the same parser as the final request, so a row that shows no error here will not be
  // refused there for its quantity. Packs left over from a withdrawn pack show as a problem until
  // the first edit of the row clears them.
  const read = parseCountEntry(entry, row);
  // Used twice below: under the name on narrow screens only, and in the column of expected
  // quantities.
  const expected = <PackQuantity qty={row.expected} unit={row.unit} packs={row.pack ? [row.pack] : []} />;
  // Is false while the entry has a problem, which React renders as nothing, so an error never
  // stands beside a difference worked out from bad input.
  const difference = 'qty' in read && <Difference row={row} counted={read.qty} />;
  return (
    <TableRow>
      <TableCell>
        <bdi className="wrap-anywhere font-semibold">{localizedName(row)}</bdi>
        <p className="sm:hidden">{expected}</p>
        <p className="text-ink-soft text-xs">
          {row.lastCountedAt ? (
            translate('Dernier comptage : {date}', { date: formatShortDateTime(row.lastCountedAt) })
          ) : (
            <Badge>{translate('comptage initial')}</Badge>
          )}
        </p>
      </TableCell>
      <TableCell right secondary>
        {expected}
      </TableCell>
      <TableCell>
        <CountFields
          row={row}
          entry={entry}
          onChange={onChange}
          errorId={'problem' in read ? errorId : undefined}
        />
        {'problem' in read && <FieldError id={errorId}>{problemMessage(read.problem)}</FieldError>}
        <p className="mt-1 text-xs sm:hidden">{difference}</p>
      </TableCell>
      <TableCell right secondary>
        {difference}
      </TableCell>
    </TableRow>
  );
}

/**
 * The error id is undefined while the entry is valid, so the fields do not refer to a message that
 * is not on the page. Both fields share one id because the problem concerns the entry as a whole.
 */
function CountFields({ row, entry, onChange, errorId }: RowProps & { errorId: string | undefined }) {
  const name = localizedName(row);
  // Stays empty for a row without a pack, and the pack field is then left out; the loose quantity
  // is the only one to type.
  const pack = row.pack && localizedLabel(row.pack);
  const unit = baseUnitLabel(row.unit);
  return (
    <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
      {pack && (
        <span className="flex items-center gap-2">
          <AmountInput
            aria-label={translate('Compté en « {pack} » — {name}', { pack, name })}
            aria-describedby={errorId}
            className="w-20 shrink-0"
            scale={QUANTITY_SCALE}
            value={entry.packs}
            onChange={(packs) => onChange({ ...entry, packs })}
          />
          <span>
            × <bdi>{pack}</bdi> +
          </span>
        </span>
      )}
      <span className="flex items-center gap-2">
        <AmountInput
          aria-label={translate('Compté en {unit} — {name}', { unit, name })}
          aria-describedby={errorId}
          className="w-20"
          scale={typedScale(row.unit)}
          value={entry.loose}
          onChange={(loose) => onChange({ ...entry, loose })}
        />
        {unit}
      </span>
    </div>
  );
}

/**
 * Keyed by the sign that quantityDelta returns. The words are only marked here and translated at
 * render, because this table is built once, when the module loads.
 */
const DIFFERENCES = {
  zero: { words: markTranslatable('aucun écart'), colour: 'text-ink-soft' },
  minus: { words: markTranslatable('écart : manque'), colour: 'font-semibold text-bad' },
  plus: { words: markTranslatable('écart : surplus'), colour: 'font-semibold text-ok' },
};

function Difference({ row, counted }: { row: CountSheetRow; counted: string | null }) {
  // Not counted is told apart from a count of zero: a typed 0 goes on to the comparison and can
  // show a shortage.
  if (counted === null) return <span className="text-ink-soft">{translate('non compté')}</span>;
  // The counted quantity comes first, so 11.5 counted against 12 expected has the sign minus and
  // reads as a shortage.
  const { delta, sign } = quantityDelta(counted, row.expected);
  const { words, colour } = DIFFERENCES[sign];
  return (
    <span className={colour}>
      {translate(words)} <BaseUnitQuantity qty={delta} unit={row.unit} />
    </span>
  );
}
