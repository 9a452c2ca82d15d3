// Merchants write one thing in many ways. Two texts that fold alike mean the same.

/** Without capitals, accents and surplus blanks. */
export function foldText(text: string): string {
  return text
    .toLowerCase()
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/\s+/g, ' ')
    .trim();
}

/** The title of a column, also without signs: "N° ticket" is "n ticket". */
export function foldHeader(header: string): string {
  return foldText(foldText(header).replace(/[^a-z0-9' ]/g, ' '));
}

/** A person's name, in any script, folded and without signs. A name of signs alone gives the empty key. */
export function nameKey(name: string): string {
  return foldText(foldText(name).replace(/[^\p{L}\p{N}' ]/gu, ' '));
}
