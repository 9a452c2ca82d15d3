/*
 * Reads and replaces the effects an option has by default, which are the rows of
 * recipe_option_effect without a product id. A save checks the staff member and the device first,
 * then reads the stored list, validates the new one and compares the two in one transaction before
 * it writes. The insert and audit helpers take effects with or without a product id, so they suit
 * a recipe's own effects as well.
 */
import { canonicalJson } from '@kavru/domain/canonical-json';
import { OPTION_EFFECTS_MAX } from '@kavru/domain/input-limits';
import { assertCafeEnabled } from '../../cafe/pack-switch.ts';
import type { EngineContext, StaffRequest } from '../../context-types.ts';
import { getDevice } from '../../devices/identity.ts';
import type { Db } from '../../store/db.ts';
import { insertRecord } from '../../store/insert-record.ts';
import { withTransaction } from '../../store/transaction.ts';
import { RecipeInvalidError } from '../errors.ts';
import { recipeManager } from '../gates.ts';
import { optionState } from '../sold-out-options.ts';
import { cleanEffects, type EffectInput, effectEntries } from './effect-rules.ts';
import { type OptionEffect, optionDefaults } from './recipe-plan.ts';

/** What an option does to every recipe that says nothing about it. */
export interface OptionDefaults {
  optionId: string;
  effects: OptionEffect[];
}

export function getOptionEffects(db: Db, tenantId: string, optionId: string): OptionDefaults {
  assertCafeEnabled(db, tenantId);
  // An inactive option passes here, so its stored defaults can still be read; it is the save that
  // refuses it.
  if (optionState(db, tenantId, optionId) === 'unknown') {
    throw new RecipeInvalidError('recipe_effect_invalid', { optionId, reason: 'option_unknown' });
  }
  return { optionId, effects: optionDefaults(db, tenantId, [optionId]) };
}

export interface SaveOptionEffects extends StaffRequest {
  optionId: string;
  effects: readonly EffectInput[];
}

const DELETE_DEFAULTS =
  'DELETE FROM recipe_option_effect WHERE option_id = ? AND product_id IS NULL AND tenant_id = ?';

/** Replaces them whole. The same list again changes nothing, so it needs neither request id nor version. */
export function saveOptionEffects(ctx: EngineContext, p: SaveOptionEffects): OptionDefaults {
  const { db } = ctx;
  const { tenantId, optionId } = p;
  const by = recipeManager(ctx, p, 'edit café option effects');
  getDevice(db, p.deviceId, tenantId);

  return withTransaction(db, () => {
    // This read also repeats the café switch and unknown-option checks inside the transaction.
    const stored = getOptionEffects(db, tenantId, optionId);
    if (optionState(db, tenantId, optionId) === 'inactive') {
      throw new RecipeInvalidError('recipe_effect_invalid', { optionId, reason: 'option_inactive' });
    }
    const entries = effectEntries(p.effects, OPTION_EFFECTS_MAX);
    const effects = cleanEffects(db, tenantId, entries, { productId: null, optionId });
    // The order of the list counts in this comparison. Saving what was just read stops here,
    // before the delete, and leaves no audit entry.
    if (canonicalJson(effects) === canonicalJson(stored.effects)) return stored;

    // The delete takes all defaults of the option, so it has to run before the insert or it would
    // remove the new rows too. Effects that belong to a recipe have a product id and stay.
    db.run(DELETE_DEFAULTS, optionId, tenantId);
    insertEffects(db, tenantId, effects);
    ctx.audit({
      ...by,
      action: 'cafe.option_effects_saved',
      subjectType: 'modifier_option',
      subjectId: optionId,
      detail: { effects: effects.map(auditedEffect) },
    });
    return { optionId, effects };
  });
}

export function insertEffects(db: Db, tenantId: string, effects: readonly OptionEffect[]): void {
  // The effect's own productId decides whether the row is a default or belongs to a recipe; the
  // tenant is added because OptionEffect does not carry it.
  for (const effect of effects) insertRecord(db, 'recipe_option_effect', { ...effect, tenantId });
}

export function auditedEffect(effect: OptionEffect): (string | null)[] {
  const { optionId, kind, targetIngredientId, ingredientId, quantity, factor } = effect;
  // Quantity and factor share the last place, and the kind tells which one it is: scaling milk by
  // 2 ends in "milk", null, "2".
  return [optionId, kind, targetIngredientId, ingredientId, quantity ?? factor];
}
