import { SELLER_TEXT_MAX } from '@kavru/domain/input-limits';
import { asText, isWholeNumber } from '@kavru/domain/json-values';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { getDevice } from '../devices/identity.ts';
import { permittedAuthor } from '../input-rules.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { documentText } from './document-text.ts';

/** Each till has its own: two tills with the same prefixes issue the same numbers. */
export interface DocumentSettings {
  invoicePrefix: string;
  quotePrefix: string;
  deliveryNotePrefix: string;
  quoteValidityDays: number;
  legalName: string | null;
  /** Trade register number. */
  rc: string | null;
  /** Business tax number. */
  patente: string | null;
  /** Social security registration. */
  cnss: string | null;
  capital: string | null;
  bankDetails: string | null;
  footer: string | null;
}

const DEFAULT_DOCUMENT_SETTINGS: DocumentSettings = {
  invoicePrefix: 'F-',
  quotePrefix: 'D-',
  deliveryNotePrefix: 'BL-',
  quoteValidityDays: 30,
  legalName: null,
  rc: null,
  patente: null,
  cnss: null,
  capital: null,
  bankDetails: null,
  footer: null,
};

const PREFIXES = ['invoicePrefix', 'quotePrefix', 'deliveryNotePrefix'] as const;
const PREFIX_RE = /^[A-Za-z0-9][A-Za-z0-9/_-]{0,9}$/;
const MENTIONS = Object.keys(SELLER_TEXT_MAX) as (keyof typeof SELLER_TEXT_MAX)[];

const SETTINGS = 'SELECT settings_json FROM sales_document_setting WHERE tenant_id = ?';

export function getDocumentSettings(db: Db, tenantId: string): DocumentSettings {
  const row = db.get<{ settings_json: string }>(SETTINGS, tenantId);
  return { ...DEFAULT_DOCUMENT_SETTINGS, ...(row && JSON.parse(row.settings_json)) };
}

/** A field that is left out keeps its value. */
type SettingsChange = { readonly [Name in keyof DocumentSettings]?: unknown };

export interface SetDocumentSettings extends StaffRequest {
  settings: SettingsChange;
}

const SAVE_SETTINGS = `INSERT OR REPLACE INTO sales_document_setting
  (tenant_id, settings_json, updated_at, updated_by_staff_id) VALUES (?, ?, ?, ?)`;

export function setDocumentSettings(ctx: EngineContext, params: SetDocumentSettings): DocumentSettings {
  const { db } = ctx;
  const { tenantId, deviceId } = params;
  getDevice(db, deviceId, tenantId);
  const author = permittedAuthor(ctx, params, 'document.settings', 'change the invoice and quote settings');
  const settings = changed(getDocumentSettings(db, tenantId), params.settings);

  withTransaction(db, () => {
    db.run(SAVE_SETTINGS, tenantId, JSON.stringify(settings), new Date().toISOString(), author.staffId);
    ctx.audit({
      ...author,
      action: 'sales_document.settings_changed',
      subjectType: 'tenant',
      subjectId: tenantId,
      detail: settings,
    });
  });
  return settings;
}

function changed(current: DocumentSettings, change: SettingsChange): DocumentSettings {
  const next = { ...current };
  for (const key of PREFIXES) {
    if (change[key] === undefined) continue;
    next[key] = asText(change[key] ?? '').trim();
    if (!PREFIX_RE.test(next[key])) {
      throw new RangeError(`${key} is 1 to 10 letters, digits, « - », « / » or « _ »`);
    }
  }
  if (new Set(PREFIXES.map((key) => next[key])).size < PREFIXES.length) {
    throw new RangeError('invoices, quotes and delivery notes need different prefixes');
  }
  if (change.quoteValidityDays !== undefined) {
    next.quoteValidityDays = Number(asText(change.quoteValidityDays));
    if (!isWholeNumber(next.quoteValidityDays, 1, 365)) throw new RangeError('quoteValidityDays is 1 to 365');
  }
  for (const key of MENTIONS) {
    if (change[key] !== undefined) next[key] = documentText(change[key], key, SELLER_TEXT_MAX[key]);
  }
  return next;
}
