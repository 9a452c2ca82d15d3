import type { Answer, Body } from '../routes.ts';

/** Has the tips only for whoever may know the expected cash. */
type ShiftAnswer = Answer<'GET /api/shift'>;
export type Shift = NonNullable<ShiftAnswer['shift']>;
export type ShiftTips = NonNullable<ShiftAnswer['tips']>;
export type CashMovementKind = Body<'POST /api/shift/cash'>['kind'];
