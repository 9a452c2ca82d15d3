/*
 * Draws the lines of a sale, one row each, with quantity, discount, serials and a note about
 * earlier returns under the name. Whether a line was returned is worked out from the whole
 * `detail`, since the line by itself does not tell. The caller decides what stands at the end of a
 * row and below it, so the same list can be read or filled in.
 */
import type { ReactNode } from 'react';
import type { SaleDetail, SaleDetailLine } from '../api/records/sales.ts';
import { serialWord } from '../basket/serials.ts';
import { formatDecimal } from '../format/money.ts';
import { unitAbbreviation } from '../format/units.ts';
import { translate } from '../language/translate.ts';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { Money } from '../ui/values/money.tsx';
import { LineRow, SoldQuantity } from './line-row.tsx';
import { returnedSoFar } from './return-request.ts';

/** The articles of a sale. While some are taken back, fields stand where the totals are. */
export function SaleLines({
  detail,
  nameOf,
  end = (line) => <Money value={line.lineTotal} currency={false} className="font-semibold" />,
  below,
}: {
  detail: SaleDetail;
  nameOf: (line: SaleDetailLine) => string;
  /**
   * Takes the place of the line total, which stands there when nothing is passed.
   */
  end?: (line: SaleDetailLine) => ReactNode;
  below?: (line: SaleDetailLine) => ReactNode;
}) {
  return (
    <ul>
      {detail.sale.lines.map((line) => (
        <LineRow
          key={line.lineId}
          name={nameOf(line)}
          details={<LineDetails line={line} returned={returnedSoFar(detail, line.lineId)} />}
          end={end(line)}
        >
          {below?.(line)}
        </LineRow>
      ))}
    </ul>
  );
}

function LineDetails({
  line,
  returned,
}: {
  line: SaleDetailLine;
  returned: ReturnType<typeof returnedSoFar>;
}) {
  // The discount is made negative before it is formatted: "2.50" goes to `formatDecimal` as
  // "-2.50". `returned` adds words for 'part' and 'all', and nothing otherwise.
  const { quantity, unitPrice, discountAmount, serials, serialKind } = line;
  return (
    <>
      <SoldQuantity
        quantity={quantity}
        unit={line.unit ? unitAbbreviation(line) : undefined}
        unitPrice={unitPrice}
      />
      {discountAmount && (
        <>
          {' · '}
          {translate('remise')} <LeftToRight>{formatDecimal(`-${discountAmount}`)}</LeftToRight>
        </>
      )}
      {returned === 'part' && ` · ${translate('déjà retourné en partie')}`}
      {returned === 'all' && ` · ${translate('déjà retourné')}`}
      {serials && serials.length > 0 && (
        <span className="block break-words">
          {serialWord(serialKind)} <LeftToRight>{serials.map(({ serial }) => serial).join(', ')}</LeftToRight>
        </span>
      )}
    </>
  );
}
