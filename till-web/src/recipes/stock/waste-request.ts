/*
 * Checks a waste draft and turns it into the body to post, without its request id. It stops at the
 * first problem: number of lines, then the note, then each line from the top, so one refusal is
 * reported at a time. Ingredients and made products go through different quantity rules.
 */
import { RECIPE_LINES_MAX } from '@kavru/domain/input-limits';
import type { Body } from '../../api/routes.ts';
import { markTranslatable } from '../../language/translate.ts';
import {
  type Checked,
  parseIngredientQuantity,
  parseLineQuantity,
  parseNote,
  refused,
  thousandths,
} from '../quantities.ts';
import type { WasteTarget } from '../waste-choices.ts';

/** In thousandths. */
const MADE_PRODUCTS_MAX = 500_000n;

/**
 * The figures 30 and 500 are written out in these texts, so they must be changed along with the
 * limits they describe.
 */
const PROBLEMS = markTranslatable({
  noLine: 'Ajoutez au moins une ligne.',
  tooMany: '30 lignes au plus.',
  noArticle: 'Ligne {n} : choisissez un ingrédient ou un produit.',
  line: 'Ligne {n} : {p}',
  productsMax: '500 au plus pour un produit préparé.',
});

export interface WasteDraft {
  code: string;
  note: string;
  lines: readonly { productId: string; quantity: string; target: WasteTarget }[];
}

export function buildWasteRequest(
  draft: WasteDraft,
): Checked<{ body: Omit<Body<'POST /api/cafe/waste'>, 'requestId'> }> {
  if (draft.lines.length === 0) return refused(PROBLEMS.noLine);
  if (draft.lines.length > RECIPE_LINES_MAX) return refused(PROBLEMS.tooMany);
  const note = parseNote(draft.note);
  if ('problem' in note) return note;

  const lines = [];
  for (const [place, { productId, quantity, target }] of draft.lines.entries()) {
    // Comes before the quantity, because a line without an article has no real target to read it
    // by.
    if (productId === '') return refused(PROBLEMS.noArticle, { n: place + 1 });
    const read = parseWasteQuantity(quantity, target);
    // The quantity's own problem is set inside the line's message: a fault at index 1 reads "Ligne
    // 2 : …".
    if ('problem' in read) return refused(PROBLEMS.line, { n: place + 1, p: read.problem });
    lines.push({ productId, quantity: read.qty });
  }
  return { body: { code: draft.code, ...note, lines } };
}

function parseWasteQuantity(text: string, target: WasteTarget): Checked<{ qty: string }> {
  if (target.kind === 'ingredient') return parseLineQuantity(text, target.unit);
  // Made products are counted as pieces. The limit itself passes: 500 is 500,000 thousandths and
  // is accepted, 501 is refused. A text already refused has no `qty` and keeps its own problem.
  const read = parseIngredientQuantity(text, 'piece');
  return 'qty' in read && thousandths(read.qty) > MADE_PRODUCTS_MAX ? refused(PROBLEMS.productsMax) : read;
}
