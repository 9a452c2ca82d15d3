import { type ShapedItem, shape } from './letter-shaping.ts';

/** A class while the line is being resolved: Arabic letters have become plain right-to-left ones. */
type Resolved = ShapedItem['cls'] | 'R';

export interface LineLayout {
  /** Whether the line as a whole reads from right to left. */
  rtl: boolean;
  /** The glyphs' keys as they stand on paper, from left to right. */
  glyphs: string[];
}

/** What is drawn the other way round when it is read from right to left. */
const MIRROR: ReadonlyMap<string, string> = new Map(
  ['()', '[]', '{}', '<>', '«»'].flatMap(([open = '', close = '']) => [
    [open, close],
    [close, open],
  ]),
);

/** A stretch that was set apart: it reads in its own direction, and the line takes it for one sign. */
const ISOLATE = /\u2068([^\u2068\u2069]*)\u2069/;

interface LineItem extends ShapedItem {
  /** The glyphs of a stretch, in the order in which they are seen. */
  isolated?: string[];
}

/** Puts a line's glyphs in the order in which they are seen. */
export function layoutLine(text: string, forceRtl?: boolean): LineLayout {
  const items = text
    .split(ISOLATE)
    .flatMap<LineItem>((piece, at) =>
      at % 2 === 0 ? shape(piece) : { key: '', cls: 'ON', isolated: layoutLine(piece).glyphs },
    );
  const rtl = forceRtl ?? items.find(({ cls }) => cls === 'L' || cls === 'AL')?.cls === 'AL';
  const resolved = levels(items, rtl);
  const glyphs = items.map(
    ({ key, isolated }, at) => isolated ?? [resolved[at]! % 2 === 1 ? (MIRROR.get(key) ?? key) : key],
  );
  return { rtl, glyphs: reorder(glyphs, resolved).flat() };
}

/** Reverses every run of a level or more, from the deepest level up to the lowest odd one. */
function reorder<Item>(items: readonly Item[], resolved: readonly number[]): Item[] {
  const ordered = items.map((item, at) => ({ item, level: resolved[at]! }));
  for (let level = Math.max(0, ...resolved); level >= 1; level--) {
    for (const { start, end } of runs(ordered, (one) => one.level >= level)) {
      ordered.splice(start, end - start, ...ordered.slice(start, end).reverse());
    }
  }
  return ordered.map(({ item }) => item);
}

/**
 * The embedding level of each glyph: odd ones read from right to left. This is the Unicode bidirectional
 * algorithm for one line without explicit embeddings; the names in brackets are its rules.
 */
function levels(items: readonly ShapedItem[], rtl: boolean): number[] {
  const base = rtl ? 1 : 0;
  const edge = rtl ? 'R' : 'L';
  const classes: Resolved[] = items.map(({ cls }) => cls);
  resolveNumbers(classes, edge);
  resolveNeutrals(classes, edge);

  const result = classes.map((cls) => {
    if (cls === 'R') return 1;
    return cls === 'L' ? base * 2 : 2;
  });
  // (L1) Spaces at the end of the line belong to the line, not to its last word.
  for (let at = items.length - 1; at >= 0 && items[at]!.cls === 'WS'; at--) result[at] = base;
  return result;
}

function resolveNumbers(classes: Resolved[], edge: 'L' | 'R'): void {
  // (W2, W3) Digits after an Arabic word belong to it.
  let strong: Resolved = edge;
  for (const [at, cls] of classes.entries()) {
    if (cls === 'L' || cls === 'AL') strong = cls;
    if (cls === 'EN' && strong === 'AL') classes[at] = 'AN';
    if (cls === 'AL') classes[at] = 'R';
  }
  // (W4) A single separator between two numbers joins them.
  for (let at = 1; at < classes.length - 1; at++) {
    const [before, cls, after] = [classes[at - 1]!, classes[at], classes[at + 1]];
    if (before !== after) continue;
    if ((cls === 'ES' && before === 'EN') || (cls === 'CS' && (before === 'EN' || before === 'AN'))) {
      classes[at] = before;
    }
  }
  // (W5) Signs such as "%" belong to the number that they touch.
  for (const { start, end } of runs(classes, (cls) => cls === 'ET')) {
    if (classes[start - 1] === 'EN' || classes[end] === 'EN') classes.fill('EN', start, end);
  }
  // (W6, W7) What is left is punctuation, and digits in a Latin text read like its letters.
  strong = edge;
  for (const [at, cls] of classes.entries()) {
    if (cls === 'ES' || cls === 'ET' || cls === 'CS') classes[at] = 'ON';
    if (cls === 'L' || cls === 'R') strong = cls;
    if (cls === 'EN' && strong === 'L') classes[at] = 'L';
  }
}

/** (N1, N2) Spaces and punctuation read like both their neighbours, or else like the line. */
function resolveNeutrals(classes: Resolved[], edge: 'L' | 'R'): void {
  const direction = (cls: Resolved | undefined): 'L' | 'R' => {
    if (cls === undefined) return edge;
    return cls === 'L' ? 'L' : 'R';
  };
  for (const { start, end } of runs(classes, (cls) => cls === 'WS' || cls === 'ON')) {
    const before = direction(classes[start - 1]);
    classes.fill(before === direction(classes[end]) ? before : edge, start, end);
  }
}

/** The longest stretches whose members all match, found before anything is changed. */
function runs<Item>(
  list: readonly Item[],
  matches: (item: Item) => boolean,
): { start: number; end: number }[] {
  const found: { start: number; end: number }[] = [];
  for (const [at, item] of list.entries()) {
    if (!matches(item)) continue;
    const last = found.at(-1);
    if (last?.end === at) last.end = at + 1;
    else found.push({ start: at, end: at + 1 });
  }
  return found;
}
