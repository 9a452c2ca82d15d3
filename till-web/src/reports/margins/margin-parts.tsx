/*
 * Holds the pieces the margin report tabs share: download links, a day threshold selector, a
 * product card that can be unfolded, and cells for cost, quantity and last sale. They get their
 * data from the tab that uses them; the one state kept here is whether the product card is
 * unfolded.
 */
import { useState } from 'react';
import { type MarginFileOptions, marginCsvUrl } from '../../api/calls/margins-api.ts';
import { formatReceiptDate } from '../../format/dates.ts';
import { formatQuantity } from '../../format/money.ts';
import { unitAbbreviation } from '../../format/units.ts';
import { translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { DownloadLink } from '../../ui/buttons/download-link.tsx';
import { Select } from '../../ui/forms/fields.tsx';
import { type Column, textColumn } from '../../ui/lists/column-table.tsx';
import { Badge } from '../../ui/notices.tsx';
import { LeftToRight } from '../../ui/values/left-to-right.tsx';
import { Money } from '../../ui/values/money.tsx';
import { ReportCard, type ReportCardProps } from '../report-parts.tsx';

const DAY_THRESHOLD_CHOICES = [30, 60, 90, 180, 365];
/**
 * Must be one of the choices above, or the selector would have no option matching its starting
 * value.
 */
export const USUAL_THRESHOLD_DAYS = 60;
/**
 * The button that folds the list again has 25 written in its text, so changing this number means
 * changing that text and its translations too.
 */
const FIRST_PRODUCTS = 25;

/**
 * Both links carry the same options, so the two formats cover the same selection. CSV is what the
 * URL builder gives when no format is named.
 */
export function ReportFileLinks({ file, ...options }: MarginFileOptions & { file: string }) {
  return (
    <div className="flex gap-2">
      <DownloadLink href={marginCsvUrl(file, options)}>CSV</DownloadLink>
      <DownloadLink href={marginCsvUrl(file, options, 'xlsx')}>Excel</DownloadLink>
    </div>
  );
}

export function ThresholdSelect({
  label,
  days,
  onChange,
  choiceText,
}: {
  label: string;
  days: number;
  onChange: (days: number) => void;
  choiceText: (days: number) => string;
}) {
  // The value belongs to the parent, which must pass the new number back for the choice to stick.
  // A select yields text, so "90" is turned into the number 90 first.
  return (
    <Select
      className="w-auto text-sm"
      aria-label={label}
      value={days}
      onChange={(event) => onChange(Number(event.target.value))}
    >
      {DAY_THRESHOLD_CHOICES.map((choice) => (
        <option key={choice} value={choice}>
          {choiceText(choice)}
        </option>
      ))}
    </Select>
  );
}

/** The first products, and all of them for whoever asks. */
export function ProductsCard<Row>({ rows, ...card }: Omit<ReportCardProps<Row>, 'title' | 'empty'>) {
  const [all, setAll] = useState(false);
  // Title and empty text come after the spread, so they win over anything in the card's props.
  // With 40 rows the first 25 show and the button offers all 40; with 25 or fewer there is no
  // button.
  return (
    <ReportCard
      {...card}
      title={translate('Par produit')}
      empty={translate('Aucune vente sur la période')}
      rows={all ? rows : rows.slice(0, FIRST_PRODUCTS)}
    >
      {rows.length > FIRST_PRODUCTS && (
        <div className="border-line border-t p-3 text-center">
          <Button onClick={() => setAll(!all)}>
            {all
              ? translate('Afficher les 25 premiers')
              : translate('Afficher les {n} produits', { n: rows.length })}
          </Button>
        </div>
      )}
    </ReportCard>
  );
}

/**
 * Null means the cost is unknown and gets a warning badge. A cost of zero is a real amount and is
 * shown as money, so the two must not be merged.
 */
export function Cost({ value }: { value: string | null }) {
  return value === null ? (
    <Badge tone="warn">{translate('Sans coût')}</Badge>
  ) : (
    <Money value={value} currency={false} />
  );
}

export function QuantityWithUnit({ quantity, of }: { quantity: string; of: { unit: string } }) {
  // The number alone is forced left to right; the unit follows the direction of the page, and the
  // two never break across lines.
  return (
    <span className="whitespace-nowrap">
      <LeftToRight>{formatQuantity(quantity)}</LeftToRight> {unitAbbreviation(of)}
    </span>
  );
}

/**
 * Asks only for the date field, so it fits different kinds of row. A row without a date reads as
 * never sold rather than as an empty cell.
 */
export function lastSaleColumn(secondary = false): Column<{ lastSaleDate: string | null }> {
  return textColumn(
    translate('Dernière vente'),
    ({ lastSaleDate }) => (lastSaleDate ? formatReceiptDate(lastSaleDate) : translate('Jamais')),
    { right: true, secondary },
  );
}
