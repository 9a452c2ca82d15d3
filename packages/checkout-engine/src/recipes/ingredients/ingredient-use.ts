import { groupBy } from '@kavru/domain/group-by';
import type { Db } from '../../store/db.ts';
import { idList } from '../stock-items.ts';

/** What needs an ingredient. */
export interface IngredientUse {
  /** Those whose recipe or formula names it, sorted. */
  products: string[];
  /** Those whose defaults name it, sorted. */
  options: string[];
  /** The units in which recipes and options count it. */
  units: string[];
}

interface Reference {
  ingredientId: string;
  productId: string | null;
  optionId: string | null;
  unit: string | null;
}

const liveEffects = (ingredient: string, unit: string) => `SELECT id.value, e.product_id,
    CASE WHEN e.product_id IS NULL THEN e.option_id END, e.${unit}
  FROM json_each(@ids) id CROSS JOIN recipe_option_effect e ON e.${ingredient} = id.value
    LEFT JOIN recipe r ON r.product_id = e.product_id LEFT JOIN modifier_option o ON o.option_id = e.option_id
  WHERE e.tenant_id = @tenantId AND CASE WHEN e.product_id IS NULL THEN o.active ELSE r.active END = 1`;

// A formula that counts in an old unit shows that itself.
const REFERENCES = `SELECT id.value AS ingredientId, l.product_id AS productId, NULL AS optionId, l.unit
  FROM json_each(@ids) id CROSS JOIN recipe_line l ON l.ingredient_id = id.value
    CROSS JOIN recipe r ON r.product_id = l.product_id WHERE r.tenant_id = @tenantId AND r.active = 1
  UNION ALL ${liveEffects('ingredient_id', 'ingredient_unit')}
  UNION ALL ${liveEffects('target_ingredient_id', 'target_unit')}
  UNION ALL SELECT id.value, l.product_id, NULL, NULL
  FROM json_each(@ids) id CROSS JOIN cafe_preparation_line l ON l.ingredient_id = id.value
    CROSS JOIN cafe_preparation f ON f.product_id = l.product_id WHERE f.tenant_id = @tenantId AND f.active = 1`;

/** Reads the uses of these ingredients now. Removed recipes and formulas and inactive options need nothing. */
export function readUses(
  db: Db,
  tenantId: string,
  ingredientIds: readonly string[],
): (ingredientId: string) => IngredientUse {
  const references = groupBy(
    db.all<Reference>(REFERENCES, { ids: idList(ingredientIds), tenantId }),
    (reference) => reference.ingredientId,
  );
  return (ingredientId) => {
    const distinct = (field: keyof Reference) =>
      [...new Set(references.get(ingredientId)?.flatMap((reference) => reference[field] ?? []))].sort();
    return { products: distinct('productId'), options: distinct('optionId'), units: distinct('unit') };
  };
}
