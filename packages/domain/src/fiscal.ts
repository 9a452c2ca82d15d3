import { messageOf } from './error-text.ts';
import { isRecord } from './json-values.ts';

const FISCAL_STATES = ['not_required', 'issued', 'pending', 'rejected'] as const;
type FiscalState = (typeof FISCAL_STATES)[number];

const REFERENCE_MAX = 200;
const MESSAGE_MAX = 1000;
const ISO_INSTANT = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}(:\d{2}(\.\d+)?)?(Z|[+-]\d{2}:\d{2})?$/;

/** An issued receipt or sales document, as a tax authority would hear of it. */
export interface FiscalDocument {
  kind: 'sale' | 'invoice' | 'quote' | 'delivery_note';
  id: string;
  tenantId: string;
  number?: string | null;
  /** Decimal text. */
  total: string;
  /** The instant of issue. */
  at: string;
}

export interface FiscalResult {
  state: FiscalState;
  at: string;
  /** The authority's reference. */
  reference?: string;
  message?: string;
}

/** The hook through which an issued document is reported to a tax authority. */
export interface FiscalAdapter {
  kind: string;
  outageMode: string;
  onDocumentIssued(document: FiscalDocument): FiscalResult;
  status(document: FiscalDocument): FiscalResult;
}

/** An adapter name that a country pack holds and this build does not. */
export class UnknownFiscalAdapterError extends Error {
  readonly adapter: unknown;

  constructor(adapter: unknown) {
    super(`unknown fiscal adapter: ${JSON.stringify(adapter)}`);
    this.adapter = adapter;
  }
}

const notRequired = (document: FiscalDocument): FiscalResult => ({ state: 'not_required', at: document.at });

const NONE: FiscalAdapter = {
  kind: 'none',
  outageMode: 'none',
  onDocumentIssued: notRequired,
  status: notRequired,
};

const FISCAL_ADAPTERS: ReadonlyMap<string, FiscalAdapter> = new Map([[NONE.kind, NONE]]);

export function fiscalAdapter(name: string): FiscalAdapter {
  const adapter = FISCAL_ADAPTERS.get(name);
  if (adapter === undefined) throw new UnknownFiscalAdapterError(name);
  return adapter;
}

/**
 * What to store with a document that is being issued, or null when nothing needs reporting. An unknown adapter
 * stops the issue; an adapter that fails does not: the document is issued and its report stays pending.
 */
export function fiscalOnIssue(adapterName: string, document: FiscalDocument): FiscalResult | null {
  return resultOfIssue(fiscalAdapter(adapterName), document);
}

/** `fiscalOnIssue` for an adapter at hand. */
export function resultOfIssue(adapter: FiscalAdapter, document: FiscalDocument): FiscalResult | null {
  try {
    const result = adapter.onDocumentIssued(document);
    return result.state === 'not_required' ? null : result;
  } catch (error) {
    const message = messageOf(error);
    return { state: 'pending', message, at: document.at };
  }
}

/** Says what is wrong with a result that is reported later, or null when it is valid. */
export function invalidFiscalResult(value: unknown): string | null {
  if (!isRecord(value)) return 'fiscal must be an object';

  const { state, at, reference, message } = value;
  if (!FISCAL_STATES.some((known) => known === state)) {
    return `fiscal.state ${JSON.stringify(state)} is unknown`;
  }
  if (typeof at !== 'string' || !ISO_INSTANT.test(at) || Number.isNaN(Date.parse(at))) {
    return 'fiscal.at must be an ISO instant';
  }
  if (!isAbsentOrText(reference, REFERENCE_MAX)) return 'fiscal.reference must be text';
  if (!isAbsentOrText(message, MESSAGE_MAX)) return 'fiscal.message must be text';
  return null;
}

function isAbsentOrText(value: unknown, maxLength: number): boolean {
  return value === undefined || (typeof value === 'string' && value.length <= maxLength);
}
