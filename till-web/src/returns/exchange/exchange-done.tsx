import { useEffect, useRef } from 'react';
import type { ExchangeAmounts, ExchangeAnswer } from '../../api/records/returns.ts';
import { ChangeBox } from '../../checkout/tenders/cash-fields.tsx';
import { amountWithUnit, currencyUnitMark, useLocale } from '../../format/locale.ts';
import { isZeroDecimal, toMinorUnits } from '../../format/money.ts';
import { translate } from '../../language/translate.ts';
import { CreditNoteView } from '../../receipts/credit-note.tsx';
import { PaperTray } from '../../receipts/paper.tsx';
import { ReceiptView } from '../../receipts/receipt-view.tsx';
import { Button } from '../../ui/buttons/button.tsx';
import { PrintButton } from '../../ui/buttons/print-button.tsx';
import { Modal } from '../../ui/dialogs/dialogs.tsx';
import { Alert } from '../../ui/notices.tsx';
import { usePrintArea } from '../../ui/print-area.ts';
import { recordedEarlier } from '../../ui/sending/recorded-earlier.ts';
import { noteUnread } from '../../ui/taps-and-scans/double-tap.ts';
import { FigureRow } from '../../ui/values/figures.tsx';
import { Money } from '../../ui/values/money.tsx';

export interface RecordedExchange {
  exchange: ExchangeAnswer;
  /** An attempt whose answer got lost was booked; what was changed afterwards is not in it. */
  beforeChanges: boolean;
}

/** The recorded exchange: what changes hands now, and the two documents that the customer takes along. */
export function ExchangeDone({
  exchange,
  beforeChanges,
  onClose,
}: RecordedExchange & { onClose: () => void }) {
  const { scale } = useLocale();
  const documents = useRef<HTMLDivElement>(null);
  usePrintArea(documents, { rollMm: 80 });
  // The Enter that confirmed the exchange, pressed again, would close this before the change is handed out.
  useEffect(() => noteUnread('key'), []);
  const givesBack = !isZeroDecimal(exchange.netRefund);
  const result = givesBack ? exchange.netRefund : exchange.netDue;
  return (
    <Modal
      title={translate('Échange enregistré')}
      width={560}
      onClose={onClose}
      footer={
        <>
          <PrintButton paper={documents} size="touch">
            {translate("Imprimer le reçu et l'avoir")}
          </PrintButton>
          <Button size="touch" variant="primary" autoFocus onClick={onClose}>
            {translate('Terminé')}
          </Button>
        </>
      }
    >
      {beforeChanges && (
        <Alert className="mb-3 text-base">
          {`${recordedEarlier(amountWithUnit(result))} ${translate('Réglez la différence à part.')}`}
        </Alert>
      )}
      <ExchangeAmountRows
        amounts={exchange}
        offCarnet={exchange.return.refundToCredit}
        label={givesBack ? translate('À rendre au client') : translate('Payé par le client')}
        result={result}
      />
      {!isZeroDecimal(exchange.receipt.changeGiven) && (
        <div className="mt-3">
          <ChangeBox change={toMinorUnits(exchange.receipt.changeGiven, scale)} scale={scale} />
        </div>
      )}
      <PaperTray className="mt-4 max-h-[50vh]">
        <div ref={documents} className="max-w-full space-y-4">
          <ReceiptView receipt={exchange.receipt} />
          <CreditNoteView creditNote={exchange.creditNote} />
        </div>
      </PaperTray>
    </Modal>
  );
}

/** Both sides of an exchange, and what remains between them. */
export function ExchangeAmountRows({
  amounts,
  offCarnet = '0',
  label,
  result,
}: {
  amounts: ExchangeAmounts;
  /** The part of the refund that the customer had not paid yet. */
  offCarnet?: string | undefined;
  label: string;
  result: string;
}) {
  return (
    <dl>
      {!isZeroDecimal(offCarnet) && (
        <FigureRow label={translate('Déduit du carnet du client')} className="px-3 py-1">
          <Money value={offCarnet} currency={false} />
        </FigureRow>
      )}
      <FigureRow label={translate('Remboursé (articles rendus)')} className="px-3 py-1">
        <Money value={amounts.refundTotal} currency={false} />
      </FigureRow>
      <FigureRow label={translate('Nouveaux articles')} className="px-3 py-1">
        <Money value={amounts.newTotal} currency={false} />
      </FigureRow>
      <div className="mt-2 flex flex-wrap items-baseline justify-between gap-x-4 rounded-key bg-brand-wash px-3 py-2">
        <dt className="font-semibold text-lg">{label}</dt>
        <dd className="font-bold text-2xl">
          <Money value={result} currency={false} />{' '}
          <span className="font-normal text-base">{currencyUnitMark()}</span>
        </dd>
      </div>
    </dl>
  );
}
