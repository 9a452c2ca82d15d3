/** Orders names as a French dictionary does. One collator for all: making one costs more than a thousand comparisons. */
export const compareFrench: (a: string, b: string) => number = new Intl.Collator('fr').compare;
