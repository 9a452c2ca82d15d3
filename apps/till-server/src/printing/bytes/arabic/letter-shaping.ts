import { type BidiClass, bidiClass, type JoiningType, joiningType, ZWJ, ZWNJ } from './character-classes.ts';
import { GLYPHS } from './glyph-table.generated.ts';

/** One glyph of a text, still in the order in which it is read. */
export interface ShapedItem {
  /** The glyph's key in the table. */
  key: string;
  cls: BidiClass;
}

const LAM = '\u0644';
const ALEFS: ReadonlySet<string> = new Set(['\u0622', '\u0623', '\u0625', '\u0627']);

/** Letters that were typed in the form in which they are drawn, ligatures among them. */
const PRESENTATION_FORM = /^[\ufb50-\ufdff\ufe70-\ufefe]$/;
const DIRECTION_CONTROL = /^[\u200e\u200f\u202a-\u202e\u2066-\u2069\ufeff]$/;

/** Gives every letter the form that its neighbours ask for. Vowel marks are never printed. */
export function shape(text: string): ShapedItem[] {
  const characters = [...text].flatMap(plainCharacters).filter((character) => joiningType(character) !== 'T');
  const types = characters.map(joiningType);
  const items: ShapedItem[] = [];
  for (let at = 0; at < characters.length; at++) {
    const character = characters[at]!;
    if (character === ZWJ || character === ZWNJ) continue;

    const following = characters[at + 1];
    const joinsPrevious = joinsForward(types[at - 1]);
    if (character === LAM && following !== undefined && ALEFS.has(following)) {
      items.push(item(`${LAM}${following}:${joinsPrevious ? 'f' : 's'}`, character));
      at += 1;
    } else {
      items.push(item(character + formOf(types[at]!, joinsPrevious, joinsBack(types[at + 1])), character));
    }
  }
  return items;
}

function plainCharacters(character: string): string[] {
  if (DIRECTION_CONTROL.test(character)) return [];
  if (/^\s$/.test(character)) return [' '];
  return [...character.normalize(PRESENTATION_FORM.test(character) ? 'NFKC' : 'NFC')];
}

function joinsForward(type: JoiningType | undefined): boolean {
  return type === 'D' || type === 'C';
}

function joinsBack(type: JoiningType | undefined): boolean {
  return type === 'D' || type === 'R' || type === 'C';
}

function formOf(type: JoiningType, joinsPrevious: boolean, joinsNext: boolean): string {
  if (type === 'R') return joinsPrevious ? ':f' : ':s';
  if (type !== 'D') return '';
  if (joinsPrevious) return joinsNext ? ':m' : ':f';
  return joinsNext ? ':i' : ':s';
}

function item(key: string, character: string): ShapedItem {
  return GLYPHS.has(key) ? { key, cls: bidiClass(character) } : { key: '?', cls: 'ON' };
}
