import type { Sent } from '../http/declared-fields.ts';
import { badField, optionalText } from '../http/fields.ts';

/** The revision that the screen showed. The text "3" is revision 3. */
export function revisionOf(value: Sent<number>): number {
  const revision = Number(optionalText(value));
  if (Number.isInteger(revision) && revision >= 1) return revision;
  throw badField("baseRevision must be the order's revision number");
}
