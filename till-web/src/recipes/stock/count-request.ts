/*
 * Keeps the typed texts of a stock count as a draft in local storage and turns them, together with
 * the rows of the sheet, into the body of a count request. The draft holds raw text, so half-typed
 * or invalid input survives a reload. Each entry is parsed while it is shown and again when the
 * request is built. Parsing gives a value or a problem to display, and a null quantity means not
 * counted, which is not a count of zero.
 */
import { COUNT_LINES_MAX } from '@kavru/domain/input-limits';
import { isRecord } from '@kavru/domain/json-values';
import type { CountSheetRow } from '../../api/records/recipes.ts';
import type { Body } from '../../api/routes.ts';
import { localStore } from '../../base/storage.ts';
import { markTranslatable } from '../../language/translate.ts';
import { parsePacksAndLoose } from '../purchase-packs.ts';
import { type Checked, parseNote, quantityDelta, refused, thousandths } from '../quantities.ts';

const COUNT_DRAFT_KEY = 'kavru.recettes.count.draft';
/** In thousandths. */
const COUNT_QUANTITY_MAX = 1_000_000_000n;

const PROBLEMS = markTranslatable({
  invalid: 'Quantité invalide.',
  tooLarge: '1 000 000 unités de stock au plus.',
  line: 'Ligne {n} : {p}',
  noLine: 'Saisissez au moins une quantité comptée.',
  tooMany: '200 lignes au plus.',
});

export interface CountEntry {
  packs: string;
  loose: string;
}

export const NOT_COUNTED: CountEntry = { packs: '', loose: '' };

/** An unfinished sheet, which outlives a reload of the page. */
export interface CountDraft {
  entries: Readonly<Record<string, CountEntry>>;
  note: string;
}

export const EMPTY_COUNT: CountDraft = { entries: {}, note: '' };

export function readCountDraft(): CountDraft {
  const stored = localStore.readJson(COUNT_DRAFT_KEY);
  // A wrong outer shape discards the draft, whereas a damaged entry or text only loses its own
  // value.
  if (!isRecord(stored) || !isRecord(stored.entries)) return EMPTY_COUNT;
  const textOf = (value: unknown) => (typeof value === 'string' ? value : '');
  const entries = Object.entries(stored.entries).map(([productId, entry]) => [
    productId,
    isRecord(entry) ? { packs: textOf(entry.packs), loose: textOf(entry.loose) } : NOT_COUNTED,
  ]);
  return { entries: Object.fromEntries(entries), note: textOf(stored.note) };
}

export function writeCountDraft(draft: CountDraft): void {
  const texts = [draft.note, ...Object.values(draft.entries).flatMap(({ packs, loose }) => [packs, loose])];
  // Saving a draft of blank texts removes the key, so a reset to the empty draft also clears
  // storage.
  if (texts.some((text) => text.trim() !== '')) localStore.write(COUNT_DRAFT_KEY, JSON.stringify(draft));
  else localStore.remove(COUNT_DRAFT_KEY);
}

type CountedRow = Pick<CountSheetRow, 'productId' | 'unit' | 'expected'> & {
  pack: { factor: string } | null;
};

export function parseCountEntry(
  entry: CountEntry,
  { unit, pack }: CountedRow,
): Checked<{ qty: string | null }> {
  // Without a pack there is no factor to convert by, so leftover pack text is refused and not
  // silently dropped.
  if (!pack && entry.packs.trim() !== '') return refused(PROBLEMS.invalid);
  const read = parsePacksAndLoose(entry, unit, pack);
  // The limit is inclusive: 1 000 000 units pass, 1 000 000.001 do not. An uncounted entry is
  // compared as zero and keeps its null.
  return 'qty' in read && thousandths(read.qty ?? '0') > COUNT_QUANTITY_MAX
    ? refused(PROBLEMS.tooLarge)
    : read;
}

export interface CountRequest {
  body: Omit<Body<'POST /api/cafe/counts'>, 'requestId'>;
  /** How many counted lines differ from the sheet. */
  corrections: number;
}

export function buildCountRequest(sheet: readonly CountedRow[], draft: CountDraft): Checked<CountRequest> {
  const lines = [];
  let corrections = 0;
  for (const [place, row] of sheet.entries()) {
    const read = parseCountEntry(draft.entries[row.productId] ?? NOT_COUNTED, row);
    // The number shown counts from one, and the count tab uses it to find the row again.
    if ('problem' in read) return refused(PROBLEMS.line, { n: place + 1, p: read.problem });
    if (read.qty === null) continue;
    lines.push({ productId: row.productId, counted: read.qty });
    // A line that matches the sheet is still sent. With 12 expected on two rows and 12 and 11.5
    // counted, there are two lines and one correction.
    if (quantityDelta(read.qty, row.expected).sign !== 'zero') corrections += 1;
  }
  if (lines.length === 0) return refused(PROBLEMS.noLine);
  if (lines.length > COUNT_LINES_MAX) return refused(PROBLEMS.tooMany);
  const note = parseNote(draft.note);
  return 'problem' in note ? note : { body: { ...note, lines }, corrections };
}
