/*
 * Ties three menu errors of the engine to refusals: 409 when the cloud manages the menu, 422 when
 * a combo or a modifier group is invalid.
 */
import { ComboInvalidError } from '@kavru/checkout-engine/cafe-menu/combo-rules';
import { CafeMenuCloudManagedError } from '@kavru/checkout-engine/cafe-menu/menu-lock';
import { ModifierGroupInvalidError } from '@kavru/checkout-engine/cafe-menu/option-group-rules';
import { type RefusalRow, row } from '../http/refusal-rows.ts';

export const cafeMenuRefusals: readonly RefusalRow[] = [
  row(409, 'cafe_menu_cloud_managed', CafeMenuCloudManagedError, 'version'),
  row(422, 'combo_invalid', ComboInvalidError, 'reason'),
  row(422, 'modifier_group_invalid', ModifierGroupInvalidError, 'reason'),
];
