/*
 * Draws the two tables of a sales document: its lines, and its VAT rates beside the totals. Nearly
 * every figure is shown as the record holds it; the unit price before tax is the one worked out
 * for display, by unitPriceExclTax. DocumentLines asks showsPrices once and hands the answer down,
 * so that the price columns and the price details under a name come and go together.
 * DocumentTotals does not ask, so its caller decides whether totals belong on the sheet.
 */
import { imeiUnverified } from '@kavru/domain/check-digits';
import type { DocumentLine, SalesDocument } from '../api/records/documents.ts';
import { formatReceiptDate } from '../format/dates.ts';
import { currencyUnit } from '../format/locale.ts';
import { formatDecimal, formatPerUnit, formatQuantity } from '../format/money.ts';
import { UNIT_LABELS } from '../format/units.ts';
import { leftToRight, localizedName, translate } from '../language/translate.ts';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { Money } from '../ui/values/money.tsx';
import { showsPrices, unitPriceExclTax } from './document-texts.ts';

/** The first column holds words, the others figures. */
const TABLE =
  'border-collapse text-end [&_:is(th,td)]:px-2 [&_:is(th,td)]:py-1 [&_:is(th,td):first-child]:text-start';
const HEAD = 'bg-counter';
/**
 * A row is kept whole when the page breaks, so a long name with its serial numbers stays beside
 * its figures.
 */
const ROW = 'break-inside-avoid border-line border-b align-top';

/** On paper its head stands again at the top of every page. */
export function DocumentLines({ document }: { document: SalesDocument }) {
  // Head and body follow the same answer, since their cells must match in number: five columns
  // with prices, two without.
  const priced = showsPrices(document);
  return (
    <table className={`w-full ${TABLE}`}>
      <thead className={`whitespace-nowrap ${HEAD}`}>
        <tr>
          <th scope="col" className="w-full">
            {translate('Désignation')}
          </th>
          <th scope="col">{translate('Qté')}</th>
          {priced && (
            <>
              <th scope="col">{translate('PU HT')}</th>
              <th scope="col">{translate('TVA')}</th>
              <th scope="col">{translate('Montant HT')}</th>
            </>
          )}
        </tr>
      </thead>
      <tbody>
        {document.lines.map((line, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the lines of a document never change.
          <tr key={place} className={ROW}>
            <td className="wrap-anywhere">
              <Designation line={line} priced={priced} />
            </td>
            <td className="whitespace-nowrap">
              <LeftToRight>{formatQuantity(line.quantity)}</LeftToRight> {unitOf(line)}
            </td>
            {priced && (
              <>
                <td>
                  <LeftToRight className="whitespace-nowrap">
                    {formatPerUnit(unitPriceExclTax(line))}
                  </LeftToRight>
                </td>
                <td>
                  <Rate percent={line.taxRatePercent} />
                </td>
                <td>
                  <Money value={line.lineSubtotal} currency={false} />
                </td>
              </>
            )}
          </tr>
        ))}
      </tbody>
    </table>
  );
}

/**
 * A label on the line wins. Without one, kg and litre are named from UNIT_LABELS and any other
 * unit gives an empty text, so that a quantity of 3 pieces reads as a bare 3.
 */
function unitOf({ unit, unitLabel }: DocumentLine): string {
  return unitLabel ?? (unit === 'kg' || unit === 'litre' ? UNIT_LABELS[unit] : '');
}

/**
 * The rate is text and is printed as it came, without rounding. Number and sign share one
 * left-to-right run, so that a right-to-left sheet does not swap them.
 */
function Rate({ percent }: { percent: string }) {
  return <LeftToRight className="whitespace-nowrap">{percent} %</LeftToRight>;
}

/**
 * The name comes first, then the details in small print, one to a line. A detail that does not
 * apply leaves a falsy entry in the list, and the filter drops it before the join, so no blank
 * line appears. The line breaks show thanks to whitespace-pre-line.
 */
function Designation({ line, priced }: { line: DocumentLine; priced: boolean }) {
  // A line without serials counts as having an empty list, which the spread further down needs.
  const { sku, priceGroup, listUnitPrice, discount, serials = [], serialKind } = line;
  const currency = currencyUnit();
  // These figures go into translated sentences, which are plain text, so they are wrapped by the
  // function and not by the LeftToRight component.
  const amount = (value: string) => leftToRight(formatDecimal(value));
  // Prices in these sentences include tax (TTC), while the price column is before tax (HT), so the
  // two differ at any rate above zero. The price group is mentioned when both its name and the
  // list price are known, since the sentence compares the two prices.
  const details = [
    sku && leftToRight(sku),
    priced &&
      priceGroup &&
      listUnitPrice &&
      translate('Tarif {name} : {price} {currency} TTC au lieu de {list}', {
        name: priceGroup,
        price: amount(line.unitPrice),
        currency,
        list: amount(listUnitPrice),
      }),
    priced &&
      discount &&
      translate('Remise de {amount} {currency} TTC incluse', { amount: amount(discount), currency }),
    ...serials.map(({ serial, warrantyEndsOn }) => {
      // Any kind other than imei, or none at all, reads as a plain serial number.
      const word = serialKind === 'imei' ? translate('IMEI') : translate('N° de série');
      // A doubtful IMEI is still printed, with the doubt in brackets after it.
      const doubt = imeiUnverified(serial, serialKind ?? null) ? ` (${translate('IMEI non vérifié')})` : '';
      // The warranty belongs to each serial and not to the line, so two units sold together may
      // show different dates, or one of them none.
      const warranty = warrantyEndsOn
        ? ` · ${translate("garantie jusqu'au {date}", { date: formatReceiptDate(warrantyEndsOn) })}`
        : '';
      return `${word} ${leftToRight(serial)}${doubt}${warranty}`;
    }),
  ];
  return (
    <>
      <bdi>{localizedName(line)}</bdi>
      <div className="whitespace-pre-line text-[0.85em] text-ink-soft">
        {details.filter(Boolean).join('\n')}
      </div>
    </>
  );
}

/**
 * Nothing is added up here: the rates and the three totals are read from the document. The rate is
 * the key of its row, so each rate has to appear once in the list. The currency is switched off
 * for every amount but the final total.
 */
export function DocumentTotals({ document }: { document: SalesDocument }) {
  return (
    // Where both do not fit, the head of the rates breaks into lines. Amounts never do, and would be cut off.
    <div className="flex break-inside-avoid items-start justify-between gap-8">
      <table className={TABLE}>
        <thead className={HEAD}>
          <tr>
            <th scope="col">{translate('Taux TVA')}</th>
            <th scope="col">{translate('Base HT')}</th>
            <th scope="col">{translate('TVA')}</th>
          </tr>
        </thead>
        <tbody>
          {document.vat.map(({ ratePercent, base, tax }) => (
            <tr key={ratePercent} className={ROW}>
              <td>
                <Rate percent={ratePercent} />
              </td>
              <td>
                <Money value={base} currency={false} />
              </td>
              <td>
                <Money value={tax} currency={false} />
              </td>
            </tr>
          ))}
        </tbody>
      </table>
      <dl className="min-w-[42%] shrink-0 *:flex *:justify-between *:gap-4 *:px-2 *:py-1.5">
        <div>
          <dt>{translate('Total HT')}</dt>
          <dd>
            <Money value={document.subtotal} currency={false} />
          </dd>
        </div>
        <div>
          <dt>{translate('Total TVA')}</dt>
          <dd>
            <Money value={document.taxTotal} currency={false} />
          </dd>
        </div>
        <div className="border-ink border-t-2 bg-counter font-bold text-[1.2em]">
          <dt>{translate('Total TTC')}</dt>
          <dd>
            <Money value={document.total} />
          </dd>
        </div>
      </dl>
    </div>
  );
}
