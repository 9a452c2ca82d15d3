import { IconCashRegister, IconCircleCheck, IconPrinter } from '@tabler/icons-react';
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import { errorMessage } from '../api/error-text.ts';
import type { PrinterSummary } from '../api/records/device.ts';
import type { CheckoutAnswer, Sale } from '../api/records/sales.ts';
import { tillApi } from '../api/till-api.ts';
import type { CafeSlots } from '../cafe/cafe-controller.ts';
import { isZeroDecimal } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { ReceiptView } from '../receipts/receipt-view.tsx';
import { WhatsAppReceiptButton } from '../receipts/whatsapp-dialog.tsx';
import { announce } from '../shell/window-events.ts';
import { Button } from '../ui/button.tsx';
import { isDialogOpen } from '../ui/dialog-stack.ts';
import { Money } from '../ui/money.tsx';
import { Alert } from '../ui/notices.tsx';
import { useToast } from '../ui/toasts.tsx';
import { PaperFeed } from './paper-feed.tsx';
import { shouldCaptureKey } from './selling-keys.ts';

/** Between two sales: what to hand back, and the receipt. Enter starts the next sale, and so does a scanned article. */
export function SaleDoneScreen({
  answer,
  orderDone,
  onNextSale,
}: {
  answer: CheckoutAnswer;
  orderDone: CafeSlots['orderDone'];
  /** Given what was scanned while this screen was shown. */
  onNextSale: (scanned?: string) => void;
}) {
  const { sale, receipt, order } = answer;
  const { printer, message, action, print, openDrawer } = useReceiptPrinter(sale.saleId);
  useNextSaleKeys(onNextSale);

  return (
    <div className="h-full overflow-y-auto overscroll-contain">
      <div className="mx-auto grid max-w-250 gap-8 p-4 md:p-6 lg:grid-cols-2">
        <section className="flex min-w-0 flex-col gap-5">
          <header className="flex items-start gap-3">
            <IconCircleCheck aria-hidden size={44} className="shrink-0 text-ok" />
            <div>
              <h2 className="font-bold text-2xl">{translate('Vente enregistrée')}</h2>
              <p className="text-ink-soft">
                {translate('Elle est sauvegardée sur ce poste et sera envoyée automatiquement.')}
              </p>
            </div>
          </header>
          {order !== undefined && order !== null && orderDone?.(order)}
          <SaleAmounts sale={sale} />
          {message && (
            // Below the buttons: a printer that stays silent is reported when the finger is on its way to them.
            <Alert className="order-last">
              {message}
              <button
                type="button"
                className="-mb-2.5 block min-h-11 text-start font-semibold underline underline-offset-2"
                onClick={() => window.print()}
              >
                {translate('Imprimer depuis le navigateur')}
              </button>
            </Alert>
          )}
          <div className="grid gap-2 sm:grid-cols-2">
            <Button
              variant="primary"
              size="xl"
              className="sm:col-span-2"
              autoFocus
              onClick={() => onNextSale()}
            >
              {translate('Nouvelle vente')}
            </Button>
            <Button
              size="xl"
              className="px-3 text-base"
              loading={action === 'print'}
              onClick={() => (printer?.configured ? void print() : window.print())}
            >
              {action !== 'print' && <IconPrinter aria-hidden size={20} />}
              {translate('Imprimer le reçu')}
            </Button>
            <WhatsAppReceiptButton receipt={receipt} saleId={sale.saleId} size="xl" />
            {printer?.configured && !isZeroDecimal(sale.cashTendered) && (
              <Button
                size="xl"
                className="px-3 text-base"
                loading={action === 'drawer'}
                onClick={() => void openDrawer()}
              >
                {action !== 'drawer' && <IconCashRegister aria-hidden size={20} />}
                {translate('Ouvrir le tiroir')}
              </Button>
            )}
          </div>
        </section>
        <PaperFeed>
          <ReceiptView receipt={receipt} paperWidth={printer?.paperWidth} />
        </PaperFeed>
      </div>
    </div>
  );
}

function SaleAmounts({ sale }: { sale: Sale }) {
  const { total, cashTendered, receivableAmount, tip, changeGiven } = sale;
  return (
    <dl className="rounded-panel border border-line bg-paper px-4">
      <Amount label={translate('Total')} value={total} />
      {!isZeroDecimal(cashTendered) && <Amount label={translate('Espèces reçues')} value={cashTendered} />}
      {!isZeroDecimal(receivableAmount) && (
        <Amount label={translate('Ajouté au crédit client')} value={receivableAmount} />
      )}
      {tip && (
        <Amount
          label={
            tip.method === 'cash'
              ? translate('Pourboire en espèces (hors TVA)')
              : translate('Pourboire par carte (hors TVA)')
          }
          value={tip.amount}
        />
      )}
      <div className="flex flex-wrap items-baseline justify-between gap-x-4 py-3">
        <dt className="font-semibold text-lg">{translate('Monnaie à rendre')}</dt>
        <dd>
          <Money value={changeGiven} className="font-bold text-amount" />
        </dd>
      </div>
    </dl>
  );
}

function Amount({ label, value }: { label: ReactNode; value: string }) {
  return (
    <div className="flex flex-wrap items-baseline justify-between gap-x-4 border-line border-b py-2.5">
      <dt className="text-ink-soft">{label}</dt>
      <dd>
        <Money value={value} className="font-semibold text-lg" />
      </dd>
    </div>
  );
}

/**
 * A scanner ends its code with Enter: the article is handed on, or it would leave the shop unpaid. A held key
 * repeats: the Enter that took the payment must not skip this screen.
 */
function useNextSaleKeys(onNextSale: (typed: string) => void): void {
  const typed = useRef('');
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (shouldCaptureKey(event)) typed.current += event.key;
    if (event.key !== 'Enter' || isDialogOpen()) return;
    event.preventDefault();
    if (!event.repeat) onNextSale(typed.current);
  });
  useEffect(() => {
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, []);
}

/** The receipt of one sale on paper, and the drawer. */
function useReceiptPrinter(saleId: string) {
  const toast = useToast();
  const [printer, setPrinter] = useState<PrinterSummary | null>(null);
  const [message, setMessage] = useState<string | null>(null);
  const [action, setAction] = useState<'print' | 'drawer' | null>(null);
  const printedOnce = useRef(false);

  async function run(started: 'print' | 'drawer', work: () => Promise<void>): Promise<void> {
    setAction(started);
    setMessage(null);
    try {
      await work();
    } catch (error) {
      setMessage(errorMessage(error));
    } finally {
      setAction(null);
    }
  }

  const print = () =>
    run('print', async () => {
      const { printed, copy } = await tillApi.printSale(
        saleId,
        printedOnce.current ? 'duplicate' : 'original',
      );
      printedOnce.current = true;
      if (printed) toast(copy === 'original' ? translate('Reçu imprimé') : translate('Duplicata imprimé'));
      else {
        setMessage(
          translate(
            "Imprimante injoignable : le reçu est en attente et sortira dès qu'elle répond (voir « Impression en attente »).",
          ),
        );
      }
      announce('kavru:print-jobs');
    });

  const openDrawer = () =>
    run('drawer', async () => {
      await tillApi.openDrawer(saleId);
      toast(translate('Tiroir ouvert'));
    });

  // biome-ignore lint/correctness/useExhaustiveDependencies: a receipt prints by itself once for each sale.
  useEffect(() => {
    // An effect that runs twice asks twice, but only the answer of the living one prints.
    let gone = false;
    tillApi.printer().then(
      (summary) => {
        if (gone) return;
        setPrinter(summary);
        if (summary.configured && summary.autoPrint) void print();
      },
      // Without a summary the browser prints.
      () => {},
    );
    return () => {
      gone = true;
    };
  }, [saleId]);

  return { printer, message, action, print, openDrawer };
}
