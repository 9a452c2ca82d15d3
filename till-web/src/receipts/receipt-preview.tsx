import { IconPrinter } from '@tabler/icons-react';
import { useApiData } from '../api/api-data.ts';
import { tillApi } from '../api/calls/till-api.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { LoadState } from '../ui/load-state.tsx';
import type { PaperRef } from '../ui/print-area.ts';
import { PaperTray } from './paper.tsx';
import { ReceiptView } from './receipt-view.tsx';
import { useDocumentPrinter } from './use-document-printer.ts';

/** The receipt of an earlier sale, as a duplicate. */
export function SaleReceiptPreview({ ref, saleId }: { ref: PaperRef; saleId: string }) {
  const { data: receipt, error } = useApiData(() => tillApi.receipt(saleId), [saleId]);
  const { data: printer } = useApiData(() => tillApi.printer());
  if (error !== undefined || !receipt) return <LoadState data={receipt} error={error} />;
  return (
    <PaperTray className="">
      <ReceiptView ref={ref} receipt={receipt} paperWidth={printer?.paperWidth} />
    </PaperTray>
  );
}

export function ReprintButton({ paper, saleId }: { paper: PaperRef; saleId: string }) {
  const { busy, print } = useDocumentPrinter({
    paper,
    send: () => tillApi.printSale(saleId, 'duplicate'),
    printed: translate('Duplicata imprimé'),
    waiting: translate(
      "Imprimante injoignable : le reçu est en attente et sortira dès qu'elle répond (voir « Impression en attente »).",
    ),
  });
  return (
    <Button loading={busy} onClick={print}>
      {!busy && <IconPrinter aria-hidden size={18} />}
      {translate('Réimprimer')}
    </Button>
  );
}
