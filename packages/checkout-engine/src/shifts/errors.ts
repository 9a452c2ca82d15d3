import { PermissionDeniedError } from '../errors.ts';

export class ShiftAlreadyOpenError extends Error {}
export class NoOpenShiftError extends Error {}
/** Only who opened the shift, or a holder of the right to close any shift, may close it. */
export class ShiftCloseNotAllowedError extends PermissionDeniedError {}
