import { reads, writes } from '../contexts.ts';
import { recordCashMovement } from './cash-movements.ts';
import { getOpenShift } from './shift-record.ts';
import { closeShift, openShift } from './shifts.ts';

export const shiftMethods = {
  getOpenShift: reads(getOpenShift),

  openShift: writes(openShift),
  recordCashMovement: writes(recordCashMovement),
  closeShift: writes(closeShift),
};
