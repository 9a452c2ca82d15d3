import { isBatchCount } from '@kavru/domain/cafe/batch-figures';
import { formatScaled } from '../../format/exact-numbers.ts';

/** A typed number of production batches in thousandths: 0.5 to 20 in steps of 0.5, else `null`. */
export function parseBatchCount(text: string): bigint | null {
  const parts = /^([0-9]{1,2})(?:[.,]([0-9]{0,3}))?$/.exec(text.trim());
  if (!parts) return null;
  const thousandths = BigInt(parts[1]!) * 1000n + BigInt((parts[2] ?? '').padEnd(3, '0'));
  return isBatchCount(thousandths) ? thousandths : null;
}

export function batchCountText(text: string): string | null {
  const thousandths = parseBatchCount(text);
  return thousandths === null ? null : formatScaled(thousandths, 3);
}
