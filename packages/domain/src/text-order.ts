/** Orders names as a French dictionary does. One collator for all: making one costs more than a thousand comparisons. */
export const compareFrench: (a: string, b: string) => number = new Intl.Collator('fr').compare;

/** The order of ids and instants, the same in every language. */
export function compareCodes(a: string, b: string): number {
  return Number(a > b) - Number(a < b);
}
