/** What went wrong, whatever was thrown. */
export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

/** The class of a refusal, as the audit trail names it. */
export function classNameOf(refusal: unknown): string {
  return refusal instanceof Error ? refusal.constructor.name : 'Error';
}
