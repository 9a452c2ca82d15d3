/** Bold words of the French help that are no text of the till's catalogues. */
export const NOT_LABELS: ReadonlySet<string> = new Set([
  // Stressed words
  'Quittez puis relancez',
  'pas',
  'votre',
  'un seul client',
  'une vente à la fois',
  'mobile marocain',
]);
