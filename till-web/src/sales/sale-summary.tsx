import type { ReactNode } from 'react';
import type { SaleDetail, Tender } from '../api/records/sales.ts';
import { formatDateTime } from '../format/dates.ts';
import { formatDecimal, isZeroDecimal } from '../format/money.ts';
import { markTranslatable, translate } from '../language/translate.ts';
import { tenderDetailText } from '../receipts/tender-details.ts';
import { SubsectionTitle } from '../ui/headers.tsx';
import { Money } from '../ui/money.tsx';

/** Cash and credit have rows of their own. */
const SALE_TENDER_LABELS: ReadonlyMap<Tender['method'], string> = new Map([
  ['external_terminal', markTranslatable('Carte (TPE)')],
  ['cheque', markTranslatable('Chèque')],
  ['bank_transfer', markTranslatable('Virement')],
  ['loyalty', markTranslatable('Points fidélité')],
  ['mobile_money', markTranslatable('Mobile money')],
]);

/** What the sale came to and how it was paid. */
export function SaleSummary({ sale }: { sale: SaleDetail['sale'] }) {
  const { basketDiscount, receivableAmount, cashTendered, changeGiven, tip } = sale;
  return (
    <dl className="rounded-panel bg-paper-dim px-4 py-2 text-sm">
      <SummaryRow label={translate('Sous-total HT')} amount={sale.subtotal} />
      <SummaryRow label={translate('TVA')} amount={sale.taxTotal} />
      {basketDiscount && (
        <SummaryRow label={translate('Remise ticket ({reason})', { reason: basketDiscount.reason ?? '' })}>
          <bdi dir="ltr" className="numeric">
            -{formatDecimal(basketDiscount.total)}
          </bdi>
        </SummaryRow>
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
        const label = SALE_TENDER_LABELS.get(tender.method);
        if (!label) return null;
        const name = [translate(label), tenderDetailText(tender)].filter(Boolean).join(' · ');
        // biome-ignore lint/suspicious/noArrayIndexKey: a posted payment never changes, and may hold two equal parts.
        return <SummaryRow key={place} label={name} amount={tender.amount} />;
      })}
      {!isZeroDecimal(cashTendered) && (
        <SummaryRow label={translate('Espèces reçues')} amount={cashTendered} />
      )}
      {!isZeroDecimal(changeGiven) && <SummaryRow label={translate('Monnaie rendue')} amount={changeGiven} />}
      {tip && (
        <SummaryRow
          label={
            tip.method === 'cash'
              ? translate('Pourboire en espèces (hors TVA)')
              : translate('Pourboire par carte (hors TVA)')
          }
          amount={tip.amount}
        />
      )}
    </dl>
  );
}

function SummaryRow({ label, amount, children }: { label: string; amount?: string; children?: ReactNode }) {
  return (
    <div className="flex items-baseline justify-between gap-4 py-1">
      <dt className="min-w-0 break-words text-ink-soft">{label}</dt>
      <dd className="shrink-0">{children ?? <Money value={amount} currency={false} />}</dd>
    </div>
  );
}

/** What was given back on this sale before. */
export function CreditNotes({
  returns,
  onOpen,
}: {
  returns: SaleDetail['returns'];
  onOpen: (returnId: string) => void;
}) {
  if (returns.length === 0) return null;
  return (
    <section>
      <SubsectionTitle>{translate('Avoirs')}</SubsectionTitle>
      <ul className="grid gap-2">
        {returns.map(({ returnId, creditNoteNumber, postedAt, approvedByName, refundTotal }) => (
          <li key={returnId}>
            <button
              type="button"
              onClick={() => onOpen(returnId)}
              className="flex min-h-14 w-full items-center justify-between gap-3 rounded-key border border-line-strong px-3 py-2 text-start hover:bg-paper-dim"
            >
              <span className="min-w-0">
                <span className="block font-semibold">
                  <bdi>{creditNoteNumber ?? returnId.slice(0, 8)}</bdi>
                </span>
                <span className="block break-words text-ink-soft text-sm">
                  {formatDateTime(postedAt)}
                  {approvedByName && ` · ${translate('validé par {name}', { name: approvedByName })}`}
                </span>
              </span>
              <bdi dir="ltr" className="numeric shrink-0 font-semibold">
                {formatDecimal(`-${refundTotal}`)}
              </bdi>
            </button>
          </li>
        ))}
      </ul>
    </section>
  );
}
