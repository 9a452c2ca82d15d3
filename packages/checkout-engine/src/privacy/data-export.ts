/*
 * Collects a customer's record, balance, consents, ledger entries, sales and parked baskets into
 * one object and notes the export in the audit trail. The permission check and the loading of the
 * customer come first, so a refused request reads none of the history. Each list has its own
 * query, restricted to tenant and customer.
 */
import type { EngineContext } from '../context-types.ts';
import { type Consent, listConsents } from '../customers/consent.ts';
import type { LedgerEntry } from '../customers/credit-ledger.ts';
import { getCustomerBalanceInternal } from '../customers/credit-ledger.ts';
import { type CustomerRequest, openCustomer } from './customer-request.ts';

/** Everything that the shop holds about a customer, in the form in which the customer gets it. */
export interface CustomerDataExport {
  exportedAt: string;
  customer: {
    customerId: string;
    displayName: string;
    phone: string | null;
    creditCeiling: string | null;
    active: boolean;
    createdAt: string;
    /**
     * Null as long as the identity is there; once it is set, `displayName` holds the pseudonym and
     * `phone` is null.
     */
    anonymizedAt: string | null;
    balance: string;
  };
  consents: Consent[];
  ledger: ExportedEntry[];
  sales: ExportedSale[];
  parkedBaskets: ExportedBasket[];
}

/**
 * The type argument of `db.all` does not convert anything, so the column aliases in the query must
 * match these keys exactly.
 */
type ExportedEntry = Pick<LedgerEntry, 'entryId' | 'kind' | 'amount' | 'saleId' | 'note' | 'occurredAt'>;

interface ExportedSale {
  saleId: string;
  receiptNumber: string | null;
  businessDate: string;
  total: string;
  receivableAmount: string;
}

interface ExportedBasket {
  draftId: string;
  status: string;
  label: string | null;
  createdAt: string;
}

/** The plus signs make SQLite go by the customer: otherwise it would read the whole shop's history in order of time. */
const LEDGER = `SELECT entry_id AS entryId, kind, amount, sale_id AS saleId, note, occurred_at AS occurredAt
  FROM customer_ledger_entry WHERE tenant_id = ? AND customer_id = ? ORDER BY +occurred_at, rowid`;
/**
 * Sales posted at the same moment keep a stable order through `rowid`.
 */
const SALES = `SELECT sale_id AS saleId, receipt_number AS receiptNumber, business_date AS businessDate, total,
    receivable_amount AS receivableAmount
  FROM sale WHERE tenant_id = ? AND customer_id = ? ORDER BY +posted_at, rowid`;
const PARKED_BASKETS = `SELECT draft_id AS draftId, status, label, created_at AS createdAt
  FROM sale_draft WHERE tenant_id = ? AND customer_id = ? ORDER BY created_at, rowid`;

/** Also for a customer who was anonymised: what is left then names nobody. */
export function exportCustomerData(ctx: EngineContext, params: CustomerRequest): CustomerDataExport {
  const { db } = ctx;
  const { tenantId, customerId } = params;
  const { author, customer } = openCustomer(ctx, params, "export a customer's personal data");
  // One timestamp serves both the export and its audit event, so the two can be matched.
  const exportedAt = new Date().toISOString();
  const data: CustomerDataExport = {
    exportedAt,
    customer: {
      customerId,
      displayName: customer.display_name,
      phone: customer.phone,
      creditCeiling: customer.credit_ceiling,
      active: customer.active === 1,
      createdAt: customer.created_at,
      anonymizedAt: customer.anonymized_at,
      balance: getCustomerBalanceInternal(ctx.db, tenantId, customerId).toString(),
    },
    consents: listConsents(ctx.db, tenantId, customerId),
    ledger: db.all<ExportedEntry>(LEDGER, tenantId, customerId),
    sales: db.all<ExportedSale>(SALES, tenantId, customerId),
    parkedBaskets: db.all<ExportedBasket>(PARKED_BASKETS, tenantId, customerId),
  };
  // Comes after all the reads, so an export that fails halfway is not recorded as made. The event
  // names the customer but carries none of the exported data.
  ctx.audit({
    ...author,
    action: 'customer.data_exported',
    subjectType: 'customer',
    subjectId: customerId,
    occurredAt: exportedAt,
  });
  return data;
}
