/*
 * Maps the engine's shift errors to answers: a close that is not allowed gives 403, a clash with
 * the current state gives 409.
 */
import {
  NoOpenShiftError,
  ShiftAlreadyOpenError,
  ShiftCloseNotAllowedError,
} from '@kavru/checkout-engine/shifts/errors';
import { OpenCafeOrdersError } from '@kavru/checkout-engine/shifts/shifts';
import { type RefusalRow, row, rows } from '../http/refusal-rows.ts';

export const shiftRefusals: readonly RefusalRow[] = [
  row(409, 'cafe_open_orders', OpenCafeOrdersError, 'count', 'numbers'),
  ...rows(403, ShiftCloseNotAllowedError),
  ...rows(409, ShiftAlreadyOpenError, NoOpenShiftError),
];
