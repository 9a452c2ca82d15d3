/*
 * Draws the figures of a posted sale and the list of its credit notes. `SaleSummary` goes from the
 * net subtotal down to the total and then through the payments, leaving out rows that would say
 * nothing. `CreditNotes` makes each earlier return a button that hands its id to the caller.
 * Neither keeps state: both show the amounts as the sale detail gives them.
 */
import type { SaleDetail } from '../api/records/sales.ts';
import { METHOD_LABELS } from '../checkout/tenders/tender-labels.ts';
import { formatDateTime } from '../format/dates.ts';
import { inOneLine } from '../format/in-one-line.ts';
import { formatDecimal, isZeroDecimal } from '../format/money.ts';
import { shortId } from '../format/short-id.ts';
import { translate } from '../language/translate.ts';
import { tenderDetailText, tipText } from '../receipts/tender-details.ts';
import { RowButton } from '../ui/buttons/row-button.tsx';
import { SubsectionTitle } from '../ui/headers.tsx';
import { FigureRow } from '../ui/values/figures.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { Money } from '../ui/values/money.tsx';

/** What the sale came to and how it was paid. */
export function SaleSummary({ sale }: { sale: SaleDetail['sale'] }) {
  // These amounts are decimal strings, and "0.00" is truthy, hence `isZeroDecimal` below.
  // `basketDiscount` and `tip` are missing altogether when there were none, so a plain test is
  // enough for them.
  const { basketDiscount, receivableAmount, cashTendered, changeGiven, tip } = sale;
  // Cash shows as what was received and what was given back: 15.00 paid with 20.00 gives rows of
  // 20.00 and 5.00, and no row for the tender itself. Credit likewise shows through
  // `receivableAmount`, so listing those two tenders again would repeat them.
  return (
    <dl className="rounded-panel bg-paper-dim px-4 py-2 text-sm">
      <SummaryRow label={translate('Sous-total HT')} amount={sale.subtotal} />
      <SummaryRow label={translate('TVA')} amount={sale.taxTotal} />
      {basketDiscount && (
        <FigureRow
          label={translate('Remise ticket ({reason})', { reason: basketDiscount.reason ?? '' })}
          className="py-1"
        >
          <LeftToRight>-{formatDecimal(basketDiscount.total)}</LeftToRight>
        </FigureRow>
      )}
      <div className="my-1 flex items-baseline justify-between gap-4 border-line border-t pt-2 pb-1 font-bold text-xl">
        <dt>{translate('Total')}</dt>
        <dd>
          <Money value={sale.total} />
        </dd>
      </div>
      {!isZeroDecimal(receivableAmount) && (
        <SummaryRow label={translate('Crédit client')} amount={receivableAmount} />
      )}
      {sale.tenders.map((tender, place) => {
        // These have rows of their own.
        if (tender.method === 'cash' || tender.method === 'credit') return null;
        const label = translate(METHOD_LABELS[tender.method]);
        // Puts the method and the details of the payment into one label, which tells two payments
        // by the same method apart when their details differ.
        const name = inOneLine([label, tenderDetailText(tender)]);
        // biome-ignore lint/suspicious/noArrayIndexKey: a posted payment never changes, and may hold two equal parts.
        return <SummaryRow key={place} label={name} amount={tender.amount} />;
      })}
      {!isZeroDecimal(cashTendered) && (
        <SummaryRow label={translate('Espèces reçues')} amount={cashTendered} />
      )}
      {!isZeroDecimal(changeGiven) && <SummaryRow label={translate('Monnaie rendue')} amount={changeGiven} />}
      {tip && <SummaryRow label={tipText(tip)} amount={tip.amount} />}
    </dl>
  );
}

/**
 * Leaves the currency out; the total, which is drawn separately, keeps it.
 */
function SummaryRow({ label, amount }: { label: string; amount: string }) {
  return (
    <FigureRow label={label} className="py-1">
      <Money value={amount} currency={false} />
    </FigureRow>
  );
}

/** What was given back on this sale before. */
export function CreditNotes({
  returns,
  onOpen,
}: {
  returns: SaleDetail['returns'];
  /**
   * Gets the id alone, so the caller has to find the credit note from that.
   */
  onOpen: (returnId: string) => void;
}) {
  // Without returns the heading goes too, not just the list.
  if (returns.length === 0) return null;
  // A credit note without a number goes by the short id of its return. `filter(Boolean)` drops the
  // approver where there was none, so that no separator is left dangling. The refund total gets
  // its minus sign here: "12.00" is shown as "-12.00".
  return (
    <section>
      <SubsectionTitle>{translate('Avoirs')}</SubsectionTitle>
      <ul className="grid gap-2">
        {returns.map(({ returnId, creditNoteNumber, postedAt, approvedByName, refundTotal }) => (
          <li key={returnId}>
            <RowButton
              name={<bdi>{creditNoteNumber ?? shortId(returnId)}</bdi>}
              sub={[
                formatDateTime(postedAt),
                approvedByName && translate('validé par {name}', { name: approvedByName }),
              ]
                .filter(Boolean)
                .join(' · ')}
              end={<Money value={`-${refundTotal}`} currency={false} className="font-semibold" />}
              onClick={() => onOpen(returnId)}
            />
          </li>
        ))}
      </ul>
    </section>
  );
}
