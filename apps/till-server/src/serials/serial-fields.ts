import type { ImeiOverride } from '@kavru/checkout-engine/approvals/imei-override';
import { isRecord, isTextList } from '@kavru/domain/json-values';
import type { Sent } from '../http/declared-fields.ts';
import { badField, isPresent, optionalText } from '../http/fields.ts';

export const MAX_SERIALS = 10_000;

/** Serial numbers as they were scanned; the engine brings them into their form and judges them. */
export function parseSerials(value: Sent<readonly string[]>): string[] {
  if (isTextList(value) && value.length <= MAX_SERIALS) return value;
  throw badField('serials must be a list of text');
}

/** Why phones come in whose IMEI fails its check digit. Undefined when nobody asks for that. */
export function parseImeiOverride(
  asked: Sent<{ reason: string; approvalId?: string | null } | null | undefined>,
): ImeiOverride | undefined {
  if (!isPresent(asked)) return undefined;
  if (!isRecord(asked) || (asked.reason !== undefined && typeof asked.reason !== 'string')) {
    throw badField('imeiOverride must be { reason, approvalId? }');
  }
  const { approvalId } = asked;
  if (isPresent(approvalId) && typeof approvalId !== 'string') {
    throw badField('imeiOverride.approvalId must be text');
  }
  return { reason: asked.reason ?? '', approvalId: optionalText(approvalId) };
}
