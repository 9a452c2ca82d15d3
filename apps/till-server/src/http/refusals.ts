import { StoreClosedError } from '@kavru/checkout-engine/store/connection';
import { StorageFullError } from '@kavru/checkout-engine/store/transaction';
import { type RefusalRow, row, rows } from './refusal-rows.ts';

/** What any route may meet. */
export const generalRefusals: readonly RefusalRow[] = [
  // Input that the engine cannot read, and a body that is no JSON.
  row(422, 'invalid_value', RangeError),
  row(422, 'invalid_value', SyntaxError),
  ...rows(503, StoreClosedError),
  ...rows(507, StorageFullError),
];
