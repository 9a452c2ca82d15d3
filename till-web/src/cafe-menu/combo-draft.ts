/*
 * Converts a formule between its stored record and the texts of a form. `comboToForm` fills the
 * draft, and `comboFormToBody` checks it and builds the request body, step by step, giving up at
 * the first problem. Amounts stay as typed until then, when `toMoneyText` reads them with the
 * decimals of the currency.
 */
import type { Combo } from '../api/records/cafe.ts';
import type { Body, Item } from '../api/routes.ts';
import { newUuid } from '../base/new-uuid.ts';
import { decimalForField, isZeroDecimal } from '../format/money.ts';
import { markTranslatable } from '../language/translate.ts';
import { type Checked, refused } from '../recipes/quantities.ts';
import { toMoneyText } from './typed-money.ts';

const PROBLEMS = markTranslatable({
  name: 'Le nom de la formule est obligatoire.',
  price: 'Le prix de la formule doit être un montant > 0, 2 décimales au plus.',
  noStep: 'Ajoutez au moins une étape.',
  stepName: 'Chaque étape doit avoir un nom.',
  noProduct: "L'étape « {name} » n'a aucun produit.",
  upcharge: "Supplément invalide dans l'étape « {name} ».",
});

export interface StepForm {
  /**
   * Identifies the step while it is edited: the `slotId` of a saved step, a new UUID otherwise. It
   * is not sent; `slotId` is.
   */
  key: string;
  /** Only once it is saved. */
  slotId?: string;
  nameFr: string;
  nameAr: string;
  /**
   * `upcharge` is the text as typed, and blank means no supplement.
   */
  choices: readonly { productId: string; upcharge: string }[];
}

export interface ComboDraft {
  comboId?: string;
  nameFr: string;
  nameAr: string;
  price: string;
  active: boolean;
  slots: readonly StepForm[];
}

export const newStepForm = (): StepForm => ({ key: newUuid(), nameFr: '', nameAr: '', choices: [] });

/**
 * Without a combo the draft is active and has one blank step ready to fill. A stored upcharge of
 * zero becomes a blank field.
 */
export function comboToForm(combo: Combo | undefined): ComboDraft {
  if (!combo) return { nameFr: '', nameAr: '', price: '', active: true, slots: [newStepForm()] };
  return {
    comboId: combo.comboId,
    nameFr: combo.nameFr,
    nameAr: combo.nameAr ?? '',
    price: decimalForField(combo.price),
    active: combo.active,
    slots: combo.slots.map(({ slotId, nameFr, nameAr, choices }) => ({
      key: slotId,
      slotId,
      nameFr,
      nameAr: nameAr ?? '',
      choices: choices.map(({ productId, upcharge }) => ({
        productId,
        upcharge: isZeroDecimal(upcharge) ? '' : decimalForField(upcharge),
      })),
    })),
  };
}

type ComboBody = Body<'POST /api/cafe/combos'>;

export function comboFormToBody(
  { comboId, active, ...form }: ComboDraft,
  scale: number,
): Checked<{ body: ComboBody }> {
  const nameFr = form.nameFr.trim();
  if (nameFr === '') return refused(PROBLEMS.name);
  const price = toMoneyText(form.price, scale);
  // `null` is a text that is no valid amount. '0,00' is a valid one, so zero needs its own test.
  if (price === null || isZeroDecimal(price)) return refused(PROBLEMS.price);
  if (form.slots.length === 0) return refused(PROBLEMS.noStep);

  const slots = [];
  // The place in the list becomes `sortOrder`, counted from 0, so reordering the draft is all it
  // takes to reorder the steps.
  for (const [sortOrder, step] of form.slots.entries()) {
    const read = stepToBody(step, scale);
    if ('problem' in read) return read;
    slots.push({ ...read.slot, sortOrder });
  }
  return {
    body: { ...(comboId && { comboId }), nameFr, nameAr: form.nameAr.trim() || null, price, active, slots },
  };
}

function stepToBody(
  { slotId, ...step }: StepForm,
  scale: number,
): Checked<{ slot: Item<ComboBody['slots']> }> {
  const name = step.nameFr.trim();
  if (name === '') return refused(PROBLEMS.stepName);
  if (step.choices.length === 0) return refused(PROBLEMS.noProduct, { name });

  const choices = [];
  for (const [sortOrder, { productId, upcharge: typed }] of step.choices.entries()) {
    const upcharge = toMoneyText(typed, scale);
    // `toMoneyText` gives `null` for a blank field too, and only the typed text tells the two
    // apart: '' passes as no supplement, '-1' is refused.
    if (upcharge === null && typed.trim() !== '') return refused(PROBLEMS.upcharge, { name });
    // A blank upcharge leaves the key out of the body.
    choices.push({ productId, ...(upcharge && { upcharge }), sortOrder });
  }
  return { slot: { ...(slotId && { slotId }), nameFr: name, nameAr: step.nameAr.trim() || null, choices } };
}
