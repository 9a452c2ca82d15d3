import type { Db } from './store/db.ts';

// Small questions about this till that several areas ask.

const LOCAL_OUTLET = `SELECT outlet_id FROM device_identity
  WHERE tenant_id = ? AND revoked_at IS NULL ORDER BY enrolled_at DESC LIMIT 1`;

/** The outlet this till stands in: that of the device enrolled last and not revoked. */
export function localOutletId(db: Db, tenantId: string): string | null {
  return db.get<{ outlet_id: string }>(LOCAL_OUTLET, tenantId)?.outlet_id ?? null;
}

// Copies of other tills' sales stand under another tenant key, so neither query counts them.

const COUNT_DOCUMENTS = `SELECT (SELECT COUNT(*) FROM sale WHERE tenant_id = @tenantId)
  + (SELECT COUNT(*) FROM "return" WHERE tenant_id = @tenantId) AS documents`;

/** Sales and returns of the tenant on this till. To know whether there are any, ask `hasPostedDocuments`. */
export function postedDocumentCount(db: Db, tenantId: string): number {
  return db.get<{ documents: number }>(COUNT_DOCUMENTS, { tenantId })!.documents;
}

const ANY_DOCUMENT = `SELECT EXISTS (SELECT 1 FROM sale WHERE tenant_id = @tenantId)
  OR EXISTS (SELECT 1 FROM "return" WHERE tenant_id = @tenantId) AS any_document`;

/** From the first sale or return on, the tenant's currency and country are fixed. */
export function hasPostedDocuments(db: Db, tenantId: string): boolean {
  return db.get<{ any_document: number }>(ANY_DOCUMENT, { tenantId })!.any_document === 1;
}

const ANY_OPEN_SHIFT = `SELECT EXISTS
  (SELECT 1 FROM register_shift WHERE tenant_id = ? AND status = 'open') AS any_open`;

/** Whether any register of the tenant has an open shift on this till. */
export function hasOpenShift(db: Db, tenantId: string): boolean {
  return db.get<{ any_open: number }>(ANY_OPEN_SHIFT, tenantId)!.any_open === 1;
}
