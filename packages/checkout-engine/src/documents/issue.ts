import { packIssuesCompliantDocuments } from '@kavru/domain/country-packs';
import { fiscalOnIssue } from '@kavru/domain/fiscal';
import { newId } from '@kavru/domain/ids-and-hashes';
import { DOCUMENT_NOTE_MAX } from '@kavru/domain/input-limits';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { getCustomerRow } from '../customers/customer-records.ts';
import { getDevice } from '../devices/identity.ts';
import { businessDateNow, getCountryPack } from '../locale/settings.ts';
import type { Sale } from '../sales/sale-types.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { withTransaction } from '../store/transaction.ts';
import { type Buyer, type BuyerRequest, normalizeBuyer } from './buyer.ts';
import { type DocumentLine, totalsOf } from './document-lines.ts';
import { findDocument, getDocument, type SalesDocument, type SalesDocumentKind } from './document-record.ts';
import { getDocumentSettings } from './document-settings.ts';
import { documentText } from './document-text.ts';
import { SalesDocumentStateError } from './errors.ts';
import type { DocumentPayment } from './payment-summary.ts';

// What invoices, quotes and delivery notes have in common. Whoever is signed in may issue them.

export interface IssueRequest extends StaffRequest {
  /** Chosen by the caller: a request that is sent again gets the first document, and no second number. */
  documentId?: string | null | undefined;
  buyer?: BuyerRequest | null | undefined;
  note?: string | null | undefined;
}

/** Whom a document is for, and what they are told. */
export interface Addressee {
  buyer: Buyer;
  customerId: string | null;
  note: string | null;
}

export function addresseeOf(
  db: Db,
  request: IssueRequest & { customerId?: string | null | undefined },
  { nameRequired }: { nameRequired: boolean },
): Addressee {
  const { tenantId, customerId } = request;
  const buyer = normalizeBuyer(request.buyer, { nameRequired, pack: getCountryPack(db, tenantId) });
  if (customerId) getCustomerRow(db, customerId, tenantId);
  return {
    buyer,
    customerId: customerId || null,
    note: documentText(request.note, 'note', DOCUMENT_NOTE_MAX),
  };
}

/** What differs from one kind of document to the next. */
export interface DocumentContent extends Addressee {
  lines: DocumentLine[];
  sales?: readonly Sale[];
  payments?: DocumentPayment[];
  validUntil?: string;
  showPrices?: boolean;
  /** What a quote was priced from. It stays on the till. */
  basket?: object;
}

/** Who issues, and on which business day. */
export interface Issuer {
  staffId: string;
  businessDate: string;
}

interface Issue extends Issuer {
  tenantId: string;
  deviceId: string;
  registerId: string;
  documentId: string;
  kind: SalesDocumentKind;
  issuedAt: string;
}

const ID_TAKEN = 'SELECT 1 FROM sales_document WHERE document_id = ?';

/** `compose` checks the request and gives the content. It is not asked when the document exists already. */
export function issueDocument(
  ctx: EngineContext,
  kind: SalesDocumentKind,
  request: IssueRequest,
  compose: (issuer: Issuer) => DocumentContent,
): SalesDocument {
  const { db } = ctx;
  const { tenantId, deviceId } = request;
  const { registerId } = getDevice(db, deviceId, tenantId);
  const { staffId } = ctx.auth(request.sessionId, tenantId, deviceId);
  const documentId = request.documentId || newId();

  return withTransaction(db, () => {
    const known = findDocument(db, tenantId, documentId);
    if (known?.kind === kind) return known;
    if (db.get(ID_TAKEN, documentId))
      throw new SalesDocumentStateError(`document id ${documentId} is already used`);

    const now = new Date();
    const issuer = { staffId, businessDate: businessDateNow(db, tenantId, now.getTime()) };
    const issue = {
      ...issuer,
      tenantId,
      deviceId,
      registerId,
      documentId,
      kind,
      issuedAt: now.toISOString(),
    };
    insertDocument(db, issue, compose(issuer));
    const document = getDocument(db, tenantId, documentId);
    announce(ctx, issue, document);
    return document;
  });
}

const PREFIX_OF = {
  invoice: 'invoicePrefix',
  quote: 'quotePrefix',
  delivery_note: 'deliveryNotePrefix',
} as const;

const DRAW_NUMBER = `INSERT INTO sales_document_counter (register_id, kind, last_number) VALUES (?, ?, 1)
  ON CONFLICT (register_id, kind) DO UPDATE SET last_number = last_number + 1
  RETURNING last_number`;

/** The count belongs to register and kind, and goes on under a new prefix. An issue that fails gives its number back. */
function nextNumber(db: Db, { tenantId, registerId, kind }: Issue): string {
  const { last_number } = db.get<{ last_number: number }>(DRAW_NUMBER, registerId, kind)!;
  return getDocumentSettings(db, tenantId)[PREFIX_OF[kind]] + String(last_number).padStart(6, '0');
}

const INSERT_DOCUMENT = `INSERT INTO sales_document
  (document_id, tenant_id, device_id, register_id, kind, number, status, business_date, issued_at,
   issued_by_staff_id, customer_id, buyer_json, lines_json, vat_json, subtotal, tax_total, total, sales_json,
   payments_json, basket_json, valid_until, show_prices, note, demo_watermark, fiscal_json)
  VALUES
  (@documentId, @tenantId, @deviceId, @registerId, @kind, @number, 'issued', @businessDate, @issuedAt,
   @staffId, @customerId, @buyer, @lines, @vat, @subtotal, @taxTotal, @total, @sales,
   @payments, @basket, @validUntil, @showPrices, @note, @demoWatermark, @fiscal)`;
const COVER_SALE = 'INSERT INTO sales_document_sale (document_id, sale_id, kind) VALUES (?, ?, ?)';

function insertDocument(db: Db, issue: Issue, content: DocumentContent): void {
  const { tenantId, documentId, kind, issuedAt } = issue;
  const { sales = [], payments = [], validUntil = null, showPrices = true, basket } = content;
  const { vat, ...totals } = totalsOf(content.lines, moneyScaleIn(db, tenantId));
  const number = nextNumber(db, issue);
  const pack = getCountryPack(db, tenantId);
  const reported = { kind, id: documentId, tenantId, number, total: totals.total, at: issuedAt };
  const fiscal = fiscalOnIssue(pack.fiscal.adapter, reported);
  const covered = sales.map(({ saleId, receiptNumber, businessDate }) => ({
    saleId,
    receiptNumber,
    businessDate,
  }));
  db.run(INSERT_DOCUMENT, {
    ...issue,
    ...totals,
    number,
    customerId: content.customerId,
    buyer: JSON.stringify(content.buyer),
    lines: JSON.stringify(content.lines),
    vat: JSON.stringify(vat),
    sales: JSON.stringify(covered),
    payments: JSON.stringify(payments),
    basket: basket ? JSON.stringify(basket) : null,
    validUntil,
    showPrices: Number(showPrices),
    note: content.note,
    demoWatermark: Number(!packIssuesCompliantDocuments(pack)),
    fiscal: fiscal && JSON.stringify(fiscal),
  });
  for (const { saleId } of sales) db.run(COVER_SALE, documentId, saleId, kind);
}

function announce(ctx: EngineContext, issue: Issue, document: SalesDocument): void {
  const { tenantId, deviceId, staffId, registerId } = issue;
  const { documentId, kind, number, total, sales } = document;
  ctx.audit({
    tenantId,
    deviceId,
    staffId,
    action: 'sales_document.issued',
    subjectType: 'sales_document',
    subjectId: documentId,
    detail: { kind, number, total, saleIds: sales.map(({ saleId }) => saleId) },
  });
  ctx.enqueue({
    tenantId,
    deviceId,
    aggregateId: documentId,
    eventType: 'sales_document.issued',
    payload: { document: { ...document, registerId } },
    occurredAt: document.issuedAt,
  });
}
