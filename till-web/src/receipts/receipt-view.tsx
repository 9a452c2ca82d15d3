import type { Receipt } from '../api/records/documents.ts';
import { METHOD_LABELS } from '../checkout/tenders/tender-labels.ts';
import { isZeroDecimal } from '../format/money.ts';
import { markTranslatable, translate } from '../language/translate.ts';
import type { PaperRef } from '../ui/print-area.ts';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import {
  AmountRow,
  BigTotal,
  CurrencyNote,
  NumberAndDate,
  Paper,
  PaperHead,
  Rule,
  TaxRows,
} from './paper.tsx';
import { ReceiptLines } from './receipt-lines.tsx';
import { tenderDetailText } from './tender-details.ts';

const ORDER_MODE_LABELS = markTranslatable({
  sur_place: 'SUR PLACE',
  emporter: 'À EMPORTER',
  livraison: 'LIVRAISON',
});

/** A sale as the customer reads it on paper. The browser prints it when there is no receipt printer. */
export function ReceiptView({
  ref,
  receipt,
  paperWidth,
  className,
}: {
  ref?: PaperRef;
  receipt: Receipt;
  /** In millimetres. */
  paperWidth?: number | undefined;
  className?: string;
}) {
  const { store, order } = receipt;
  return (
    <Paper ref={ref} label={translate('receipt::Reçu')} paperWidth={paperWidth} className={className}>
      <PaperHead store={store} copy={receipt.copy}>
        <p>{translate('Reçu de caisse')}</p>
      </PaperHead>
      <Rule />
      <NumberAndDate number={receipt.saleNumber} posted={receipt} />
      {receipt.staffName && (
        <p>
          {translate('Caissier :')} <bdi>{receipt.staffName}</bdi>
        </p>
      )}
      {receipt.priceGroup && (
        <p>
          {translate('Tarif client :')} <bdi>{receipt.priceGroup}</bdi>
        </p>
      )}
      {order && <CafeOrder order={order} />}
      <Rule />
      <ReceiptLines lines={receipt.lines} priceGroup={receipt.priceGroup} />
      <Totals receipt={receipt} />
      <Rule />
      <Payments receipt={receipt} />
      <Rule />
      <footer className="text-center">
        <p>
          <bdi>{store.footer || translate('Merci de votre visite !')}</bdi>
        </p>
        {receipt.demoNotice && <p className="font-bold">{receipt.demoNotice}</p>}
      </footer>
    </Paper>
  );
}

/** The order number is what the customer listens for. */
function CafeOrder({ order }: { order: NonNullable<Receipt['order']> }) {
  const { number, ref, mode, label, addition } = order;
  // "A-012" must not be torn at its hyphen.
  const unbroken = String(ref ?? number).replace('-', '\u2011');
  return (
    <div className="py-2 text-center">
      <p className="text-balance font-bold text-2xl">{translate('COMMANDE N° {n}', { n: unbroken })}</p>
      <p className="font-bold">{translate(ORDER_MODE_LABELS[mode])}</p>
      {label && (
        <p>
          <bdi>{label}</bdi>
        </p>
      )}
      {addition && (
        <>
          <p className="font-bold">{translate('AJOUT À LA COMMANDE')}</p>
          <p>
            {translate('Reçu initial N°')} <LeftToRight>{addition.originalReceiptNumber}</LeftToRight>
          </p>
        </>
      )}
    </div>
  );
}

function Totals({ receipt }: { receipt: Receipt }) {
  const { promotionBasket, basketDiscount, tip } = receipt;
  return (
    <>
      {promotionBasket && (
        <AmountRow amount={promotionBasket.total} className="mt-1.5">
          {translate('Dont promo')} (<bdi>{promotionBasket.name}</bdi>)
        </AmountRow>
      )}
      {basketDiscount && (
        <AmountRow amount={basketDiscount.total} className="mt-1.5">
          {translate('Dont remise')} (<bdi>{basketDiscount.label}</bdi>)
        </AmountRow>
      )}
      <Rule />
      <TaxRows subtotal={receipt.subtotal} vatByRate={receipt.vatByRate} />
      <BigTotal amount={receipt.total}>{translate('TOTAL')}</BigTotal>
      {tip && (
        <>
          <AmountRow amount={tip.amount}>
            {tip.method === 'external_terminal'
              ? translate('Pourboire carte (hors TVA)')
              : translate('Pourboire (hors TVA)')}
          </AmountRow>
          <AmountRow amount={tip.totalPaid} className="font-bold">
            {translate('Total payé')}
          </AmountRow>
        </>
      )}
      <CurrencyNote />
    </>
  );
}

function Payments({ receipt }: { receipt: Receipt }) {
  const { tenders, changeGiven, receivableAmount, loyaltyPoints } = receipt;
  return (
    <>
      {tenders.map((tender, place) => {
        const detail = tenderDetailText(tender);
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: a posted payment never changes, and may hold two equal parts.
          <div key={place}>
            <AmountRow amount={tender.amount}>{translate(METHOD_LABELS[tender.method])}</AmountRow>
            {detail && (
              <p className="ps-3">
                <bdi>{detail}</bdi>
              </p>
            )}
          </div>
        );
      })}
      {!isZeroDecimal(changeGiven) && (
        <AmountRow amount={changeGiven}>{translate('Monnaie rendue')}</AmountRow>
      )}
      {!isZeroDecimal(receivableAmount) && (
        <AmountRow amount={receivableAmount}>{translate('Ajouté au crédit client')}</AmountRow>
      )}
      {receipt.lines.some((line) => line.adjusted) && (
        <p>{translate('* prix ou remise accordé par le gérant')}</p>
      )}
      {Boolean(loyaltyPoints) && (
        <p>
          {translate('Points fidélité gagnés :')} {loyaltyPoints}
        </p>
      )}
    </>
  );
}
