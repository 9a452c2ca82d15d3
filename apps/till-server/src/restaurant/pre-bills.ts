import type { CheckBill } from '@kavru/checkout-engine/restaurant/check-bill';
import { revisionDocumentId } from '../kitchen/document-ids.ts';
import { hasPrinter, type KitchenTill, kick } from '../kitchen/kitchen-till.ts';
import type { CopyKind } from '../printing/documents/receipt-record.ts';
import type { PrintJobStatus } from '../printing/queue/print-job.ts';
import { loadPrinterSettings } from '../printing/settings/printer-settings.ts';
import { buildPreBillData, type PreBillData, preBillToEscPos } from './pre-bill-layout.ts';

/** Without a receipt printer, the screen shows the bill. */
export type BillPrint =
  | { jobId: string; status: PrintJobStatus; fallback: null; bill: PreBillData }
  | { printed: false; fallback: 'screen'; bill: PreBillData };

/** Asking again while the bill is still on its way prints nothing more. */
export function enqueueBill(till: KitchenTill, bill: CheckBill, staffId: string): BillPrint {
  const { engine, config, storeName, printQueue } = till;
  const { timeZone, currency } = engine.getLocaleSettings(config.tenantId);
  const at = new Date().toISOString();
  const dataOf = (copy: CopyKind) => buildPreBillData(bill, { copy, storeName, timeZone, at });
  if (!hasPrinter(till)) return { printed: false, fallback: 'screen', bill: dataOf('original') };

  const documentId = revisionDocumentId(bill.order.orderId, bill.revision.revision);
  const { paperWidth } = loadPrinterSettings(config.dbPath);
  const render = (copy: CopyKind) => ({ bytes: preBillToEscPos(dataOf(copy), { paperWidth, currency }) });
  const { jobId, status, copy } =
    printQueue
      .jobsOf('pre_bill', documentId)
      .find((job) => job.status === 'queued' || job.status === 'printing') ??
    printQueue.enqueue({ kind: 'pre_bill', documentId, wantOriginal: true, staffId, render });
  kick(till);
  return { jobId, status, fallback: null, bill: dataOf(copy) };
}
