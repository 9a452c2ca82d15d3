import { MAD_SCALE } from '@kavru/domain/money';
import { type ChosenOption, optionUnits } from './option-keys.ts';

// Every sale says by which rules it was priced, so that its amounts can be checked years later.

const CALCULATION_VERSION = 'kavru-calc-2026.2';
const CALCULATION_VERSION_CAFE = 'kavru-calc-2026.3';
const CALCULATION_VERSION_CAFE_OPTIONS = 'kavru-calc-2026.4';
export const CALCULATION_VERSION_TIPS_MODE_TAX = 'kavru-calc-2026.5';
const CALCULATION_VERSION_GROUP_PRICES = 'kavru-calc-2026.6';
const CALCULATION_VERSION_SCALE = 'kavru-calc-2026.7';

/** A requested line, which says how often an option is taken, or a priced one, which says what it costs. */
export interface VersionedLine {
  modifiers?: readonly (ChosenOption & { priceDelta?: string })[] | null | undefined;
  combo?: object | null | undefined;
}

export interface BasketRules {
  scale?: number;
  groupPriced?: boolean;
  tip?: boolean;
  /** At least one line was taxed at the rate of its order mode. */
  modeRated?: boolean;
}

/** The newest rule that the basket made use of gives the label. */
export function calculationVersionFor(lines: readonly VersionedLine[], rules: BasketRules = {}): string {
  if (rules.scale !== undefined && rules.scale !== MAD_SCALE) return CALCULATION_VERSION_SCALE;
  if (rules.groupPriced) return CALCULATION_VERSION_GROUP_PRICES;
  if (rules.tip || rules.modeRated) return CALCULATION_VERSION_TIPS_MODE_TAX;

  const options = lines.flatMap((line) => line.modifiers ?? []);
  if (options.some((option) => optionUnits(option) > 1 || option.priceDelta?.startsWith('-'))) {
    return CALCULATION_VERSION_CAFE_OPTIONS;
  }
  return options.length > 0 || lines.some((line) => line.combo != null)
    ? CALCULATION_VERSION_CAFE
    : CALCULATION_VERSION;
}
