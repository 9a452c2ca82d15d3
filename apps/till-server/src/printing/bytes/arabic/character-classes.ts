/** How a letter connects: not at all, to the one before it, on both sides, or only by letting others connect. */
export type JoiningType = 'T' | 'R' | 'D' | 'C' | 'U';

/** What a character does to the direction of a line, in the terms of the Unicode bidirectional algorithm. */
export type BidiClass = 'EN' | 'AN' | 'WS' | 'ES' | 'ET' | 'CS' | 'AL' | 'L' | 'ON';

const TATWEEL = '\u0640';
export const ZWJ = '\u200d';
export const ZWNJ = '\u200c';

const TRANSPARENT = /^[\u064b-\u065f\u0670\u06d6-\u06ed]$/;
const RIGHT_JOINING = /^[\u0622-\u0625\u0627\u0629\u062f-\u0632\u0648]$/;
const DUAL_JOINING =
  /^[\u0626\u0628\u062a-\u062e\u0633-\u063a\u0641-\u0647\u0649\u064a\u067e\u0686\u06a4\u06ad\u06af]$/;

export function joiningType(character: string): JoiningType {
  if (TRANSPARENT.test(character)) return 'T';
  if (RIGHT_JOINING.test(character)) return 'R';
  if (DUAL_JOINING.test(character)) return 'D';
  return character === TATWEEL || character === ZWJ ? 'C' : 'U';
}

export function bidiClass(character: string): BidiClass {
  if (/^[0-9]$/.test(character)) return 'EN';
  if (/^[\u0660-\u0669]$/.test(character)) return 'AN';
  if (character === ' ') return 'WS';
  if (/^[+-]$/.test(character)) return 'ES';
  if (/^[#$%°€]$/.test(character)) return 'ET';
  if (/^[,.:/\u060c]$/.test(character)) return 'CS';
  // Unicode shares the tatweel between scripts; as a left-to-right letter it would tear its word apart.
  if (character === TATWEEL || /^\p{Script=Arabic}$/u.test(character)) return 'AL';
  return /^\p{L}$/u.test(character) ? 'L' : 'ON';
}
