import { Fixed } from '@kavru/decimal/fixed';
import { newId } from '@kavru/domain/ids-and-hashes';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { withTransaction } from '../store/transaction.ts';
import { namesOf, sortOrderOf } from './menu-entries.ts';
import { menuEditor } from './menu-lock.ts';
import {
  type ModifierGroupInput,
  ModifierGroupInvalidError,
  type ModifierOptionInput,
  validateGroup,
} from './option-group-rules.ts';
import { type ModifierGroup, type ModifierOption, readGroup } from './option-groups.ts';
import { routingValues } from './stations.ts';

export interface SaveModifierGroup extends StaffRequest {
  group: ModifierGroupInput;
}

const OTHER_GROUP_OF_NAME = `SELECT 1 FROM modifier_group
  WHERE tenant_id = ? AND name_fr = ? AND active = 1 AND group_id <> ?`;

export const WRITE_GROUP = `INSERT INTO modifier_group
  (group_id, tenant_id, name_fr, name_ar, min_choices, max_choices, sort_order, active, updated_at)
  VALUES (@groupId, @tenantId, @nameFr, @nameAr, @minChoices, @maxChoices, @sortOrder, @active, @now)
  ON CONFLICT (group_id) DO UPDATE SET name_fr = @nameFr, name_ar = @nameAr, min_choices = @minChoices,
    max_choices = @maxChoices, sort_order = @sortOrder, active = @active, updated_at = @now`;

/** Creates or changes a group with its options. Nothing is ever deleted: old orders still name it. */
export function saveModifierGroup(ctx: EngineContext, p: SaveModifierGroup): ModifierGroup {
  const { db } = ctx;
  const { tenantId, group } = p;
  const author = menuEditor(ctx, p, 'edit café options');
  validateGroup(group, routingValues(db, tenantId));
  const { nameFr, nameAr } = namesOf(group);
  const { minChoices, maxChoices } = group;
  const active = group.active !== false;

  return withTransaction(db, () => {
    const stored = group.groupId ? readGroup(db, tenantId, group.groupId) : null;
    if (group.groupId && !stored) {
      throw new ModifierGroupInvalidError('unknown_group', `unknown modifier group ${group.groupId}`);
    }
    const groupId = stored?.groupId ?? newId();
    if (active && db.get(OTHER_GROUP_OF_NAME, tenantId, nameFr, groupId)) {
      throw new ModifierGroupInvalidError(
        'name_taken',
        `an active option group named "${nameFr}" already exists`,
      );
    }
    db.run(WRITE_GROUP, {
      groupId,
      tenantId,
      nameFr,
      nameAr,
      minChoices,
      maxChoices,
      sortOrder: sortOrderOf(group, stored?.sortOrder ?? 0),
      active: Number(active),
      now: new Date().toISOString(),
    });
    const deactivated = writeOptions(db, { tenantId, groupId }, group.options, stored?.options ?? []);
    const options = group.options.length;
    ctx.audit({
      ...author,
      action: 'cafe.modifier_group_saved',
      subjectType: 'modifier_group',
      subjectId: groupId,
      detail: { created: !stored, nameFr, minChoices, maxChoices, active, options, deactivated },
    });
    return readGroup(db, tenantId, groupId)!;
  });
}

// The sold-out mark of an option is not among these columns: it outlives every save.
export const WRITE_OPTION = `INSERT INTO modifier_option
  (option_id, tenant_id, group_id, name_fr, name_ar, price_delta, is_default, sort_order, active, max_quantity, station)
  VALUES
  (@optionId, @tenantId, @groupId, @nameFr, @nameAr, @priceDelta, @isDefault, @sortOrder, @active, @maxQuantity, @station)
  ON CONFLICT (option_id) DO UPDATE SET name_fr = @nameFr, name_ar = @nameAr, price_delta = @priceDelta,
    is_default = @isDefault, sort_order = @sortOrder, active = @active, max_quantity = @maxQuantity, station = @station`;

export const DEACTIVATE_OPTION = 'UPDATE modifier_option SET active = 0 WHERE option_id = ?';

/** Gives how many of the stored options were left out, and are inactive for it. */
function writeOptions(
  db: Db,
  group: { tenantId: string; groupId: string },
  options: readonly ModifierOptionInput[],
  stored: readonly ModifierOption[],
): number {
  const scale = moneyScaleIn(db, group.tenantId);
  const leftOut = new Map(stored.map((option) => [option.optionId, option]));
  for (const [position, option] of options.entries()) {
    const before = option.optionId ? leftOut.get(option.optionId) : undefined;
    if (option.optionId && !before) {
      throw new ModifierGroupInvalidError(
        'unknown_option',
        `option ${option.optionId} is not an option of this group`,
      );
    }
    const { maxQuantity = before?.maxQuantity ?? null, station = before?.station ?? null } = option;
    const optionId = before?.optionId ?? newId();
    db.run(WRITE_OPTION, {
      ...group,
      ...namesOf(option),
      optionId,
      priceDelta: Fixed.fromString(option.priceDelta, scale).toString(),
      isDefault: Number(option.isDefault === true),
      sortOrder: sortOrderOf(option, position),
      active: Number(option.active !== false),
      maxQuantity: maxQuantity === 1 ? null : maxQuantity,
      station,
    });
    leftOut.delete(optionId);
  }
  for (const optionId of leftOut.keys()) db.run(DEACTIVATE_OPTION, optionId);
  return leftOut.size;
}
