/*
 * Issues invoices and delivery notes for recorded sales. Both entry points hand issueDocument a
 * callback that gathers the content: the addressee, the net lines of the sales and, for an
 * invoice, their payments. Each sale is looked up under the tenant of the request, and one that
 * already stands on an invoice that is not void cannot be invoiced again. A document without lines
 * is refused, so goods that were all returned give neither paper.
 */
import type { EngineContext } from '../context-types.ts';
import { getSaleById } from '../sales/sale-record.ts';
import type { Sale } from '../sales/sale-types.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { netLines } from './document-lines.ts';
import { documentsForSale, type SalesDocument } from './document-record.ts';
import { SaleAlreadyInvoicedError, SalesDocumentNotFoundError } from './errors.ts';
import { addresseeOf, type IssueRequest, issueDocument } from './issue.ts';
import { paymentsOf } from './payment-summary.ts';

// The papers of sales that have been posted.

export interface IssueInvoice extends IssueRequest {
  saleIds: readonly string[];
  /** Without it, the first customer that one of the sales names. */
  customerId?: string | null | undefined;
}

const MAX_INVOICED_SALES = 50;

/** A sale stands on one invoice at most, until that one is voided. */
export function issueInvoice(ctx: EngineContext, params: IssueInvoice): SalesDocument {
  const { db } = ctx;
  const { tenantId } = params;
  return issueDocument(ctx, 'invoice', params, () => {
    // Repeated ids collapse before the limits are tested: 60 ids that name 40 sales pass, and no
    // sale adds its lines twice.
    const saleIds = [...new Set(params.saleIds)];
    if (saleIds.length === 0) throw new RangeError('an invoice covers at least one sale');
    if (saleIds.length > MAX_INVOICED_SALES) {
      throw new RangeError(`an invoice covers at most ${MAX_INVOICED_SALES} sales`);
    }
    const addressee = addresseeOf(db, params, { nameRequired: true });
    const sales = saleIds.map((saleId) => saleToInvoice(db, tenantId, saleId));
    // Lines and sales follow the posting time, not the order of the request. The same order
    // decides which customer is picked below.
    sales.sort((a, b) => Date.parse(a.postedAt) - Date.parse(b.postedAt));
    const lines = sales.flatMap((sale) => netLines(db, tenantId, sale));
    if (lines.length === 0)
      throw new RangeError('everything on these sales was returned: nothing left to invoice');
    // The addressee's own customer wins, then the earliest posted sale that names one, then null.
    // If the 9:00 sale names nobody, the 10:00 one C1 and the 11:00 one C2, the result is C1.
    const customerId = addressee.customerId ?? sales.find((sale) => sale.customerId)?.customerId ?? null;
    return {
      ...addressee,
      customerId,
      lines,
      sales,
      payments: paymentsOf(sales, moneyScaleIn(db, tenantId)),
    };
  });
}

function saleToInvoice(db: Db, tenantId: string, saleId: string): Sale {
  const sale = postedSale(db, tenantId, saleId);
  // Delivery notes and void invoices do not block a sale; only a standing invoice does.
  const invoice = documentsForSale(db, tenantId, saleId).find(
    ({ kind, status }) => kind === 'invoice' && status !== 'void',
  );
  if (invoice) {
    throw new SaleAlreadyInvoicedError(
      `sale ${sale.receiptNumber ?? saleId} is already on invoice ${invoice.number}`,
    );
  }
  return sale;
}

export interface IssueDeliveryNote extends IssueRequest {
  saleId: string;
  showPrices?: boolean | undefined;
}

/** A sale may have any number of them, and an invoice too. */
export function issueDeliveryNote(ctx: EngineContext, params: IssueDeliveryNote): SalesDocument {
  const { db } = ctx;
  const { tenantId } = params;
  return issueDocument(ctx, 'delivery_note', params, () => {
    const addressee = addresseeOf(db, params, { nameRequired: false });
    const sale = postedSale(db, tenantId, params.saleId);
    const lines = netLines(db, tenantId, sale);
    if (lines.length === 0)
      throw new RangeError('everything on this sale was returned: nothing left to deliver');
    // Prices are shown unless the caller passes exactly false, so leaving the field out shows
    // them.
    const showPrices = params.showPrices !== false;
    return { ...addressee, customerId: sale.customerId, lines, sales: [sale], showPrices };
  });
}

/**
 * Turns a missing sale into the documents' own not-found error, so that neither issuer has to
 * handle null.
 */
function postedSale(db: Db, tenantId: string, saleId: string): Sale {
  const sale = getSaleById(db, tenantId, saleId);
  if (!sale) throw new SalesDocumentNotFoundError(`sale ${saleId} not found`);
  return sale;
}
