/** "::MA", "::SN,CI" or, for everybody else, "::!MA". */
const OPENING = /^\s*::(!?)([A-Z]{2}(?:\s*,\s*[A-Z]{2})*)\s*$/;
const CLOSING = /^\s*::\s*$/;

/** A page as one country reads it: without the marker lines, and without what is written for other countries. */
export function filterCountryBlocks(body: string, country: string): string {
  const kept: string[] = [];
  let block: { applies: boolean } | undefined;
  for (const line of body.split('\n')) {
    const [, except, codes] = OPENING.exec(line) ?? [];
    if (codes !== undefined) {
      if (block) throw new Error(`help: a « ::${codes} » block opens inside another one`);
      const listed = codes.split(',').some((code) => code.trim() === country);
      block = { applies: except ? !listed : listed };
    } else if (CLOSING.test(line)) {
      if (!block) throw new Error('help: a « :: » closes no block');
      block = undefined;
    } else if (!block || block.applies) {
      kept.push(line);
    }
  }
  if (block) throw new Error('help: a country block is never closed');
  return kept.join('\n');
}
