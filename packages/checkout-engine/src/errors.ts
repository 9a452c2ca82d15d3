/**
 * The refusals that any area may raise. An area keeps its own in its `errors.ts`, or beside the function that raises
 * them. The class names are part of the till's contract: answer codes are made from them. Callers test for a class,
 * never for a message.
 */

/** A record, session or device belongs to another tenant or device, or the device epoch is not the enrolled one. */
export class TenantIsolationError extends Error {
  override readonly name = 'TenantIsolationError';
}

/** The acting account lacks a permission. */
export class PermissionDeniedError extends Error {}
