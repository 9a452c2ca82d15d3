import { OPTION_QUANTITY_MAX } from '@kavru/domain/input-limits';
import { asText, isRecord, isWholeNumber } from '@kavru/domain/json-values';
import { isPriceDelta } from '@kavru/domain/money';
import { hasFrenchName, type MenuEntryInput } from './menu-entries.ts';

export interface ModifierGroupInput extends MenuEntryInput {
  /** Absent for a new group. */
  groupId?: string | undefined;
  minChoices: number;
  maxChoices: number;
  active?: boolean | undefined;
  /** A stored option that is not listed becomes inactive. */
  options: readonly ModifierOptionInput[];
}

export interface ModifierOptionInput extends MenuEntryInput {
  /** Absent for a new option. */
  optionId?: string | undefined;
  priceDelta: string;
  isDefault?: boolean | undefined;
  active?: boolean | undefined;
  /** Absent keeps what is stored, null clears it. */
  maxQuantity?: number | null | undefined;
  /** Absent keeps what is stored, null clears it. */
  station?: string | null | undefined;
}

export type ModifierGroupFault =
  | 'name'
  | 'name_taken'
  | 'min_max'
  | 'too_few_options'
  | 'delta'
  | 'max_quantity'
  | 'station'
  | 'defaults'
  | 'unknown_option'
  | 'unknown_group'
  | 'duplicate_link';

export class ModifierGroupInvalidError extends Error {
  readonly reason: ModifierGroupFault;

  constructor(reason: ModifierGroupFault, message: string) {
    super(message);
    this.reason = reason;
  }
}

function refuse(reason: ModifierGroupFault, message: string): never {
  throw new ModifierGroupInvalidError(reason, message);
}

/** Refuses a group at its first fault. `routing` is where its options may be sent. */
export function validateGroup(group: ModifierGroupInput, routing: readonly string[]): void {
  if (!isRecord(group)) refuse('name', 'a modifier group is required');
  if (!hasFrenchName(group)) refuse('name', 'a modifier group needs a French name');
  const { minChoices: min, maxChoices: max, options } = group;
  const most = Number.MAX_SAFE_INTEGER;
  if (!isWholeNumber(min, 0, most) || !isWholeNumber(max, Math.max(min, 1), most)) {
    refuse(
      'min_max',
      `choices must satisfy 0 ≤ min and max ≥ max(min, 1) (got min ${asText(min)}, max ${asText(max)})`,
    );
  }
  if (!Array.isArray(options as unknown)) refuse('too_few_options', 'options must be a list');

  const listed = new Set<string>();
  for (const option of options) {
    validateOption(option, routing);
    if (option.optionId != null) validateOptionId(option.optionId, listed);
  }

  const offered = options.filter((option) => option.active !== false);
  if (offered.filter((option) => option.isDefault).length > max) {
    refuse('defaults', `at most ${max} default option(s) allowed`);
  }
  if (offered.length < min) {
    refuse(
      'too_few_options',
      `the group requires ${min} choice(s) but has ${offered.length} active option(s)`,
    );
  }
}

function validateOption(option: ModifierOptionInput, routing: readonly string[]): void {
  if (!hasFrenchName(option)) refuse('name', 'every option needs a French name');
  const { maxQuantity, station } = option;
  const named = `option "${option.nameFr}"`;
  if (!isPriceDelta(option.priceDelta)) {
    refuse(
      'delta',
      `${named}: the price delta must be an amount (negative for a reduction) with at most 2 decimals`,
    );
  }
  if (maxQuantity != null && !isWholeNumber(maxQuantity, 1, OPTION_QUANTITY_MAX)) {
    refuse(
      'max_quantity',
      `${named}: the maximum quantity must be a whole number from 1 to ${OPTION_QUANTITY_MAX}`,
    );
  }
  if (station != null && !routing.includes(station)) {
    refuse('station', `${named}: unknown station ${JSON.stringify(station)}`);
  }
}

function validateOptionId(optionId: unknown, listed: Set<string>): void {
  if (typeof optionId !== 'string' || listed.has(optionId)) {
    refuse('unknown_option', `option id ${asText(optionId)} is listed twice`);
  }
  // In the key of a selection a star stands before the count.
  if (optionId.includes('*'))
    refuse('unknown_option', `option id ${optionId} is not an option of this group`);
  listed.add(optionId);
}
