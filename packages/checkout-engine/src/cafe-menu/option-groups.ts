import { groupBy } from '@kavru/domain/group-by';
import type { Db } from '../store/db.ts';

/** What a cashier picks from when a product goes on a line: a size, a milk, extra shots. */
export interface ModifierGroup {
  groupId: string;
  nameFr: string;
  nameAr: string | null;
  /** From 1 on, the product is not sold without a choice. */
  minChoices: number;
  maxChoices: number;
  sortOrder: number;
  active: boolean;
  options: ModifierOption[];
}

/** The two optional fields are left out where they do not apply, never set to null. */
export interface ModifierOption {
  optionId: string;
  nameFr: string;
  nameAr: string | null;
  /** Added to the unit price; negative for a reduction. */
  priceDelta: string;
  isDefault: boolean;
  sortOrder: number;
  active: boolean;
  /** Only when one line may take the option more than once. */
  maxQuantity?: number;
  /** Only when the option is prepared elsewhere than its line. */
  station?: string;
}

interface GroupRow {
  group_id: string;
  name_fr: string;
  name_ar: string | null;
  min_choices: number;
  max_choices: number;
  sort_order: number;
  active: number;
}

interface OptionRow {
  option_id: string;
  group_id: string;
  name_fr: string;
  name_ar: string | null;
  price_delta: string;
  is_default: number;
  sort_order: number;
  active: number;
  max_quantity: number | null;
  station: string | null;
}

const GROUPS = 'SELECT * FROM modifier_group WHERE tenant_id = ?';
const OPTIONS = 'SELECT * FROM modifier_option WHERE tenant_id = ?';

const ALL_GROUPS = `${GROUPS} ORDER BY sort_order, rowid`;
const ALL_OPTIONS = `${OPTIONS} ORDER BY sort_order, rowid`;
const ONE_GROUP = `${GROUPS} AND group_id = ?`;
const OPTIONS_OF_GROUP = `${OPTIONS} AND group_id = ? ORDER BY sort_order, rowid`;

/** Every group with every option, the inactive ones too. */
export function listGroups(db: Db, tenantId: string): ModifierGroup[] {
  const options = groupBy(db.all<OptionRow>(ALL_OPTIONS, tenantId), (row) => row.group_id, optionFromRow);
  return db
    .all<GroupRow>(ALL_GROUPS, tenantId)
    .map((row) => groupFromRow(row, options.get(row.group_id) ?? []));
}

export function readGroup(db: Db, tenantId: string, groupId: string): ModifierGroup | null {
  const row = db.get<GroupRow>(ONE_GROUP, tenantId, groupId);
  if (!row) return null;
  return groupFromRow(row, db.all<OptionRow>(OPTIONS_OF_GROUP, tenantId, groupId).map(optionFromRow));
}

function groupFromRow(row: GroupRow, options: ModifierOption[]): ModifierGroup {
  return {
    groupId: row.group_id,
    nameFr: row.name_fr,
    nameAr: row.name_ar,
    minChoices: row.min_choices,
    maxChoices: row.max_choices,
    sortOrder: row.sort_order,
    active: row.active === 1,
    options,
  };
}

function optionFromRow(row: OptionRow): ModifierOption {
  const maxQuantity = row.max_quantity ?? 1;
  return {
    optionId: row.option_id,
    nameFr: row.name_fr,
    nameAr: row.name_ar,
    priceDelta: row.price_delta,
    isDefault: row.is_default === 1,
    sortOrder: row.sort_order,
    active: row.active === 1,
    ...(maxQuantity > 1 && { maxQuantity }),
    ...(row.station !== null && { station: row.station }),
  };
}
