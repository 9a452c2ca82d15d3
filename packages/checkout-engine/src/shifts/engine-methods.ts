/*
 * Binds the shift functions to an engine: reading the open shift needs only the database, the
 * three that write need the whole context.
 */
import { withContext, withDb } from '../contexts.ts';
import { recordCashMovement } from './cash-movements.ts';
import { getOpenShift } from './shift-record.ts';
import { closeShift, openShift } from './shifts.ts';

export const shiftMethods = {
  getOpenShift: withDb(getOpenShift),

  openShift: withContext(openShift),
  recordCashMovement: withContext(recordCashMovement),
  closeShift: withContext(closeShift),
};
