import { Fixed } from '@kavru/decimal/fixed';
import { isFilledText } from '@kavru/domain/json-values';
import { isPlainAmount } from '@kavru/domain/money';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { type Component, productsOf, readComponents } from './combos.ts';
import { hasFrenchName, type MenuEntryInput } from './menu-entries.ts';

export interface ComboInput extends MenuEntryInput {
  /** Absent for a new formule. */
  comboId?: string | undefined;
  price: string;
  active?: boolean | undefined;
  /** A stored slot that is not listed is deleted. */
  slots: readonly ComboSlotInput[];
}

export interface ComboSlotInput extends MenuEntryInput {
  /** Absent for a new slot. */
  slotId?: string | undefined;
  choices: readonly ComboChoiceInput[];
}

export interface ComboChoiceInput {
  productId: string;
  upcharge?: string | null | undefined;
  sortOrder?: number | undefined;
}

export type ComboFault =
  | 'name'
  | 'price'
  | 'no_slot'
  | 'empty_slot'
  | 'duplicate_choice'
  | 'upcharge'
  | 'component_unknown'
  | 'component_inactive'
  | 'component_not_piece'
  | 'component_tax_exclusive'
  | 'unknown_combo'
  | 'unknown_slot';

export class ComboInvalidError extends Error {
  readonly reason: ComboFault;

  constructor(reason: ComboFault, message: string) {
    super(message);
    this.reason = reason;
  }
}

function refuse(reason: ComboFault, message: string): never {
  throw new ComboInvalidError(reason, message);
}

/** Refuses a formule at its first fault. An inactive one may name products that could not be sold in it. */
export function validateCombo(db: Db, tenantId: string, combo: ComboInput): void {
  if (!hasFrenchName(combo)) refuse('name', 'a formule needs a French name');
  if (!isPlainAmount(combo.price) || Fixed.fromString(combo.price, moneyScaleIn(db, tenantId)).isZero()) {
    refuse('price', 'the formule price must be an amount > 0 with at most 2 decimals');
  }
  if (!isFilledList(combo.slots)) refuse('no_slot', 'a formule needs at least one slot');
  for (const slot of combo.slots) validateSlot(slot);

  const productIds = productsOf(combo.slots);
  const components = readComponents(db, tenantId, productIds);
  for (const productId of productIds) {
    const component = components.get(productId);
    if (!component) refuse('component_unknown', `unknown product ${productId}`);
    if (combo.active !== false) validateComponent(productId, component);
  }
}

function validateSlot(slot: ComboSlotInput): void {
  if (!hasFrenchName(slot)) refuse('name', 'every slot needs a French name');
  if (!isFilledList(slot.choices)) refuse('empty_slot', `slot "${slot.nameFr}" needs at least one product`);
  const listed = new Set<string>();
  for (const choice of slot.choices) {
    if (!isFilledText(choice?.productId)) refuse('component_unknown', 'every choice needs a product');
    if (listed.has(choice.productId))
      refuse('duplicate_choice', `slot "${slot.nameFr}" lists a product twice`);
    listed.add(choice.productId);
    if (choice.upcharge != null && !isPlainAmount(choice.upcharge)) {
      refuse('upcharge', 'an upcharge must be an amount ≥ 0 with at most 2 decimals');
    }
  }
}

function validateComponent(productId: string, { active, byPiece, taxInclusive }: Component): void {
  if (!active) refuse('component_inactive', `product ${productId} is inactive`);
  if (!byPiece) refuse('component_not_piece', `product ${productId} is not sold by the piece`);
  if (!taxInclusive) {
    refuse(
      'component_tax_exclusive',
      `product ${productId} is in a tax-exclusive category (formule prices are tax-inclusive)`,
    );
  }
}

function isFilledList(value: unknown): boolean {
  return Array.isArray(value) && value.length > 0;
}
