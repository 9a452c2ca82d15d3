const ARABIC = /[\u0600-\u06ff\u0750-\u077f\u08a0-\u08ff\ufb50-\ufdff\ufe70-\ufeff]/;

/** Whether some of the text reads from right to left. A printer's own letters cannot show it. */
export function hasArabic(text: string): boolean {
  return ARABIC.test(text);
}

/**
 * The text as part of a longer line. After Arabic letters a number reads as theirs, so "طاولة 3 · 4 couv."
 * would be table 4: the marks (first strong isolate) let the text read in a direction of its own.
 */
export function setApart(text: string): string {
  return hasArabic(text) ? `\u2068${text}\u2069` : text;
}
