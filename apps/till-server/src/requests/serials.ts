import type { ImeiOverride } from '@kavru/checkout-engine/approvals/imei-override';
import { isRecord, isTextList, type JsonRecord } from '@kavru/domain/json-values';
import { badField, isPresent, opt } from '../http/fields.ts';

export const MAX_SERIALS = 10_000;

/** Serial numbers as they were scanned; the engine brings them into their form and judges them. */
export function parseSerials(value: unknown): string[] {
  if (isTextList(value) && value.length <= MAX_SERIALS) return value;
  throw badField('serials must be a list of text');
}

/** Why phones come in whose IMEI fails its check digit. Empty when nobody asks for that. */
export function parseImeiOverride(body: JsonRecord): { imeiOverride?: ImeiOverride } {
  const asked = body.imeiOverride;
  if (!isPresent(asked)) return {};
  if (!isRecord(asked) || (asked.reason !== undefined && typeof asked.reason !== 'string')) {
    throw badField('imeiOverride must be { reason, approvalId? }');
  }
  const { approvalId } = asked;
  if (isPresent(approvalId) && typeof approvalId !== 'string') {
    throw badField('imeiOverride.approvalId must be text');
  }
  return { imeiOverride: { reason: asked.reason ?? '', approvalId: opt(approvalId) } };
}
