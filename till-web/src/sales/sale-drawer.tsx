/*
 * Shows one sale in a drawer and starts what can follow it: reprint, return, exchange, tip
 * reversal or the refund of a café order. `SaleDetailDrawer` loads the detail, and `LoadedSale`
 * keeps the state of what is open on top of it. Body and footer switch together between the posted
 * sale and the return form. A return goes through `useReturn`, with an approval dialog in between
 * where a manager is needed, and ends with its credit note on screen. What was booked then reloads
 * the detail and is reported to the parent.
 */
import { useId, useMemo, useRef, useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { SaleDetail, SaleDetailLine } from '../api/records/sales.ts';
import { SaleDocumentsSection } from '../documents/sale-documents.tsx';
import { formatDateTime } from '../format/dates.ts';
import { inOneLine } from '../format/in-one-line.ts';
import { saleNumber } from '../format/short-id.ts';
import { currentLanguage, localizedName, translate } from '../language/translate.ts';
import { CreditNoteDialog } from '../receipts/credit-note.tsx';
import { ReprintButton, SaleReceiptPreview } from '../receipts/receipt-preview.tsx';
import { WhatsAppReceiptButton } from '../receipts/whatsapp-button.tsx';
import { ExchangeDialog } from '../returns/exchange/exchange-dialog.tsx';
import { PostReturnButton, ReturnForm } from '../returns/return-form.tsx';
import { isMoreThanLeft } from '../returns/return-request.ts';
import { SaleLines } from '../returns/sale-lines.tsx';
import { type PostedCreditNote, useReturn } from '../returns/use-return.ts';
import { ApprovalDialog } from '../staff/approval-dialog.tsx';
import { Button } from '../ui/buttons/button.tsx';
import { Drawer } from '../ui/dialogs/dialogs.tsx';
import { LoadState } from '../ui/load-state.tsx';
import type { PaperRef } from '../ui/print-area.ts';
import { CafeRefundButton } from './cafe-refund-button.tsx';
import { CreditNotes, SaleSummary } from './sale-summary.tsx';
import { TipReversal } from './tip-reversal.tsx';

/**
 * Shared by the loading and the loaded drawer, so that the width does not jump when the detail
 * arrives.
 */
const WIDTH = 520;

interface SaleDrawerProps {
  saleId: string;
  onClose: () => void;
  /** Something was given back: lists of sales may look different now. */
  onChanged: () => void;
}

/** One sale of this till with everything that can be done about it afterwards. */
export function SaleDetailDrawer({ saleId, onClose, onChanged }: SaleDrawerProps) {
  // The detail is tested before the error: while there is one, `LoadedSale` stays mounted. If it
  // were unmounted during a reload, a half-typed return would be lost.
  const { data: detail, error, reload } = useApiData(() => tillApi.sale(saleId), [saleId]);
  if (detail) {
    return <LoadedSale detail={detail} onClose={onClose} onChanged={onChanged} reload={reload} />;
  }
  return (
    <Drawer title={translate('Ticket')} width={WIDTH} onClose={onClose}>
      <LoadState data={detail} error={error} />
    </Drawer>
  );
}

function LoadedSale({
  detail,
  onClose,
  onChanged,
  reload,
}: Omit<SaleDrawerProps, 'saleId'> & { detail: SaleDetail; reload: () => Promise<void> }) {
  const { sale, staffName } = detail;
  // The button that posts the return sits in the footer, outside the form, and is tied to it by
  // this id.
  const formId = useId();
  // Filled by the receipt preview in the body and used by the reprint button in the footer. Both
  // are there only while no return is being typed.
  const receipt = useRef<HTMLElement>(null);
  const arabicNames = useArabicNames();
  // `||` rather than `??`, so that an empty name also gives way to the product id.
  const nameOf = ({ nameFr, productId }: SaleDetailLine) =>
    localizedName({ nameFr, nameAr: arabicNames.get(productId) ?? null }) || productId;

  const [returning, setReturning] = useState(false);
  const [exchanging, setExchanging] = useState(false);
  // Only the id is certain. A return just posted brings its note, notice and warning along; one
  // opened from the list of earlier credit notes has the id alone.
  const [creditNote, setCreditNote] = useState<
    Pick<PostedCreditNote, 'returnId'> & Partial<PostedCreditNote>
  >();

  // The reload is not awaited: the parent hears of the change at once, whatever becomes of the
  // reload.
  function changed(): void {
    void reload();
    onChanged();
  }
  // Kept while the drawer is open: whoever leaves the return and comes back finds what was typed.
  const form = useReturn({
    sale,
    // `useRefund` asks this only before it calls a manager. A request from someone who may refund
    // alone is posted without it.
    isImpossible: (lines) => isMoreThanLeft(detail, lines),
    // Quantities are left out: going from 2 to 3 on a line without serials leaves this value
    // equal, while another serial changes it.
    boundBy: ({ lines, notPreparedLineIds }) => [lines.map((line) => line.serials), notPreparedLineIds],
    // `useReturn` has emptied the draft by now, so the next return on this sale starts blank.
    onPosted(posted) {
      setCreditNote(posted);
      setReturning(false);
      changed();
    },
  });

  // The drawer cannot be closed while a return is being posted, since the credit note in the
  // answer is shown from here. The café refund button needs the refusal as well as the order id,
  // because the id is replaced only by the next refusal and would otherwise outlive the one it
  // belongs to.
  return (
    <Drawer
      title={translate('Ticket {id}', { id: saleNumber(sale) })}
      sub={inOneLine([formatDateTime(sale.postedAt), staffName])}
      width={WIDTH}
      onClose={() => !form.busy && onClose()}
      footer={
        returning ? (
          <>
            <Button size="touch" variant="ghost" disabled={form.busy} onClick={() => setReturning(false)}>
              {translate('Annuler')}
            </Button>
            <PostReturnButton formId={formId} form={form} />
          </>
        ) : (
          <SaleActions
            sale={sale}
            receipt={receipt}
            onReturn={() => setReturning(true)}
            onExchange={() => setExchanging(true)}
            onRefunded={changed}
          />
        )
      }
    >
      {returning ? (
        <div className="grid gap-3">
          <ReturnForm id={formId} detail={detail} nameOf={nameOf} form={form} />
          {form.refusal && form.cafeOrderId && (
            <CafeRefundButton orderId={form.cafeOrderId} onChanged={changed}>
              {translate('Ouvrir le remboursement de la commande')}
            </CafeRefundButton>
          )}
        </div>
      ) : (
        <SaleAsPosted
          detail={detail}
          receipt={receipt}
          nameOf={nameOf}
          onTipReversed={reload}
          onOpenCreditNote={(returnId) => setCreditNote({ returnId })}
        />
      )}
      {form.asked && (
        <ApprovalDialog
          kind="return"
          request={form.asked}
          onClose={form.cancelApproval}
          onApproved={form.approve}
        />
      )}
      {creditNote && <CreditNoteDialog {...creditNote} onClose={() => setCreditNote(undefined)} />}
      {exchanging && (
        <ExchangeDialog
          sale={sale}
          arabicNames={arabicNames}
          returnCount={detail.returns.length}
          onClose={() => {
            setExchanging(false);
            // An exchange whose answer got lost may be booked.
            void reload();
          }}
          onDone={changed}
        />
      )}
    </Drawer>
  );
}

function SaleAsPosted({
  detail,
  receipt,
  nameOf,
  onTipReversed,
  onOpenCreditNote,
}: {
  detail: SaleDetail;
  receipt: PaperRef;
  nameOf: (line: SaleDetailLine) => string;
  /**
   * This is the plain `reload`: a reversed tip refreshes this sale without calling `onChanged`.
   */
  onTipReversed: () => Promise<void>;
  onOpenCreditNote: (returnId: string) => void;
}) {
  const { sale } = detail;
  const { saleId } = sale;
  // A sale that came from a café order gets no documents section.
  return (
    <div className="grid gap-5">
      <SaleLines detail={detail} nameOf={nameOf} />
      <SaleSummary sale={sale} />
      {sale.tip && (
        <TipReversal
          saleId={saleId}
          tip={sale.tip}
          reversal={detail.tipReversal}
          onReversed={onTipReversed}
        />
      )}
      {!sale.cafeOrderId && <SaleDocumentsSection saleId={saleId} customerId={sale.customerId} />}
      <CreditNotes returns={detail.returns} onOpen={onOpenCreditNote} />
      <SaleReceiptPreview ref={receipt} saleId={saleId} />
    </div>
  );
}

/**
 * A sale from a café order offers the refund of that order in place of return and exchange; the
 * two ways exclude each other. Reprint and WhatsApp are there for both.
 */
function SaleActions({
  sale,
  receipt,
  onReturn,
  onExchange,
  onRefunded,
}: {
  sale: SaleDetail['sale'];
  receipt: PaperRef;
  onReturn: () => void;
  onExchange: () => void;
  onRefunded: () => void;
}) {
  // The order is named by its reference, else by its number, else by nothing.
  const { saleId } = sale;
  return (
    <div className="grid w-full grid-cols-2 gap-1.5 sm:flex sm:flex-wrap sm:*:grow">
      <ReprintButton paper={receipt} saleId={saleId} />
      <WhatsAppReceiptButton saleId={saleId} />
      {sale.cafeOrderId ? (
        <CafeRefundButton orderId={sale.cafeOrderId} onChanged={onRefunded}>
          {translate('Rembourser la commande N° {n}', { n: sale.orderRef ?? sale.orderNumber ?? '' })}
        </CafeRefundButton>
      ) : (
        <>
          <Button onClick={onExchange}>{translate('Échanger')}</Button>
          <Button variant="primary" onClick={onReturn}>
            {translate('Retour')}
          </Button>
        </>
      )}
    </div>
  );
}

/** By product. Archived ones count too: they were sold. It takes the whole catalogue, so only a reader of Arabic asks. */
function useArabicNames(): ReadonlyMap<string, string> {
  // Hooks have to run on every render, so the condition sits inside the loader, which gives
  // undefined without a request. As a dependency, it loads the catalogue once the language becomes
  // Arabic.
  const wanted = currentLanguage() === 'ar';
  const { data } = useApiData(async () => (wanted ? tillApi.catalogue(true) : undefined), [wanted]);
  // The map is empty until the catalogue is there. Products without an Arabic name are left out,
  // and `nameOf` then passes null for them.
  return useMemo(
    () => new Map(data?.products.flatMap(({ productId, nameAr }) => (nameAr ? [[productId, nameAr]] : []))),
    [data],
  );
}
