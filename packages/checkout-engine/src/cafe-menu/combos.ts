import { groupBy } from '@kavru/domain/group-by';
import type { Db } from '../store/db.ts';

/** A formule: one product from each of its slots, at one price. */
export interface Combo {
  comboId: string;
  nameFr: string;
  nameAr: string | null;
  /** Tax included. */
  price: string;
  sortOrder: number;
  active: boolean;
  slots: ComboSlot[];
}

export interface ComboSlot {
  slotId: string;
  nameFr: string;
  nameAr: string | null;
  sortOrder: number;
  choices: ComboChoice[];
}

export interface ComboChoice {
  productId: string;
  /** What the formule costs more with this product. */
  upcharge: string;
  sortOrder: number;
}

type ComboRow = Omit<Combo, 'active' | 'slots'> & { active: number };
type SlotRow = Omit<ComboSlot, 'choices'> & { comboId: string };
type ChoiceRow = ComboChoice & { slotId: string };

/** `@comboIds` is a JSON list, or null for all. */
const asked = (column: string): string =>
  `(@comboIds IS NULL OR ${column} IN (SELECT value FROM json_each(@comboIds)))`;

const COMBOS = `SELECT combo_id AS comboId, name_fr AS nameFr, name_ar AS nameAr, price, sort_order AS sortOrder, active
  FROM combo WHERE tenant_id = @tenantId AND ${asked('combo_id')} ORDER BY sort_order, rowid`;

const SLOTS = `SELECT combo_id AS comboId, slot_id AS slotId, name_fr AS nameFr, name_ar AS nameAr,
    sort_order AS sortOrder
  FROM combo_slot WHERE tenant_id = @tenantId AND ${asked('combo_id')} ORDER BY sort_order, rowid`;

const CHOICES = `SELECT c.slot_id AS slotId, c.product_id AS productId, c.upcharge, c.sort_order AS sortOrder
  FROM combo_slot s CROSS JOIN combo_slot_choice c ON c.slot_id = s.slot_id
  WHERE s.tenant_id = @tenantId AND ${asked('s.combo_id')} ORDER BY c.sort_order, c.rowid`;

/** The tenant's formules, the inactive ones too: all of them, or those that are named. */
export function listCombos(db: Db, tenantId: string, comboIds?: readonly string[]): Combo[] {
  const which = { tenantId, comboIds: comboIds ? JSON.stringify(comboIds) : null };
  const choices = groupBy(
    db.all<ChoiceRow>(CHOICES, which),
    (row) => row.slotId,
    ({ productId, upcharge, sortOrder }) => ({ productId, upcharge, sortOrder }),
  );
  const slots = groupBy(
    db.all<SlotRow>(SLOTS, which),
    (row) => row.comboId,
    ({ comboId: _, ...slot }) => ({ ...slot, choices: choices.get(slot.slotId) ?? [] }),
  );
  return db
    .all<ComboRow>(COMBOS, which)
    .map((row) => ({ ...row, active: row.active === 1, slots: slots.get(row.comboId) ?? [] }));
}

export function readCombo(db: Db, tenantId: string, comboId: string): Combo | null {
  return listCombos(db, tenantId, [comboId])[0] ?? null;
}

/** What decides whether a product can be part of a formule. */
export interface Component {
  active: boolean;
  /** At this till's outlet. */
  listed: boolean;
  byPiece: boolean;
  taxInclusive: boolean;
}

const COMPONENTS = `SELECT p.product_id, p.active, COALESCE(o.listed, 1) AS listed, p.unit, t.inclusive
  FROM json_each(?) asked CROSS JOIN product p ON p.product_id = asked.value
  LEFT JOIN tax_category t ON t.tax_category_id = p.tax_category_id
  LEFT JOIN outlet_product_override o ON o.product_id = p.product_id
  WHERE p.tenant_id = ?`;

/** A product that the tenant does not have is missing in the result. */
export function readComponents(
  db: Db,
  tenantId: string,
  productIds: readonly string[],
): Map<string, Component> {
  const rows = db.all<{
    product_id: string;
    active: number;
    listed: number;
    unit: string;
    inclusive: number | null;
  }>(COMPONENTS, JSON.stringify([...new Set(productIds)]), tenantId);
  return new Map(
    rows.map((row) => [
      row.product_id,
      {
        active: row.active === 1,
        listed: row.listed === 1,
        byPiece: row.unit === 'piece',
        taxInclusive: row.inclusive === 1,
      },
    ]),
  );
}

/** The products of all slots, in their order. */
export function productsOf(slots: readonly { choices: readonly { productId: string }[] }[]): string[] {
  return slots.flatMap((slot) => slot.choices.map((choice) => choice.productId));
}
