/*
 * Rebuilds the pricing plan of an existing order from its own lines, without reading the menu. One
 * pass gathers the lines of each formule instance, and a second gives each line its options,
 * formule place, note and names as the order recorded them.
 */
import { Fixed } from '@kavru/decimal/fixed';
import type { RevisionLine } from '../../order-book/order-records.ts';
import type { ComboInstance } from './combo-instances.ts';
import { type CafePlan, normaliseKitchenNote, optionDelta } from './pricing-plan.ts';

/** The café plan of an order that was priced before, made from the order alone: the menu may have changed since. */
export function frozenCafePlan(lines: readonly RevisionLine[], scale: number): CafePlan {
  const instances = new Map<string, ComboInstance>();
  for (const [index, { combo, input }] of lines.entries()) {
    if (!combo) continue;
    // The first line of an instance gives its price and quantity; later ones only add their index.
    const instance = instances.get(combo.instanceId);
    if (instance) instance.lineIndexes.push(index);
    else {
      instances.set(combo.instanceId, {
        instanceId: combo.instanceId,
        comboPrice: combo.comboPrice,
        quantity: Fixed.fromString(input.quantity, 3),
        lineIndexes: [index],
      });
    }
  }
  // Lines keep their order, since the instances point to them by index. The formule share stays
  // null, even for a line that belongs to a formule.
  return {
    cafeMode: true,
    lines: lines.map((line, index) => ({
      deltas: line.modifiers.map((option) => optionDelta(option, scale)),
      modifiers: line.modifiers.length > 0 ? line.modifiers : null,
      combo: line.combo,
      comboShare: null,
      kitchenNote: normaliseKitchenNote(line.input.kitchenNote, index),
      cafeLineId: line.input.cafeLineId ?? null,
      nameFr: line.nameFr,
      nameAr: line.nameAr,
    })),
    instances: [...instances.values()],
  };
}
