/*
 * Counts how often each menu option was sold and returned, and what its supplements came to.
 * `addLine` reads the options stored with a line and books them on the sold or the returned side,
 * while the option's label is noted apart. `rows` is called once the lines are in; it joins
 * tallies and labels by option id and sorts them.
 */
import type { Fixed } from '@kavru/decimal/fixed';
import { MAD_SCALE } from '@kavru/domain/money';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { compareCodes, compareFrench } from '@kavru/domain/text-order';
import { NO_QUANTITY, wholeQuantity } from '../../amounts.ts';
import { tallyIn } from '../stored-figures.ts';
import { NO_MONEY } from './figures.ts';
import { LatestLabels, RETURNED } from './product-names.ts';
import type { LineRow, Skipped } from './report-day.ts';
import { type ChosenOption, readOptions } from './stored-lines.ts';

/** Supplements are at the menu's prices, before any discount. A line with a forced price has none. */
export interface OptionRow extends Omit<ChosenOption, 'priceDelta' | 'times'> {
  /**
   * Comes from the label kept for the option. The supplement sums use the price stored with each
   * line, so they need not equal this price times the count.
   */
  priceDelta: string;
  /**
   * Includes the times under a forced price, which `timesChosenOverridden` counts once more on its
   * own.
   */
  timesChosen: string;
  timesChosenOverridden: string;
  timesReturned: string;
  supplementsGross: string;
  supplementsReturned: string;
}

const newSide = () => ({ times: NO_QUANTITY, forced: NO_QUANTITY, supplements: NO_MONEY });
/**
 * A function, since each option needs sides of its own to change. The zeros inside can be shared
 * because sums are assigned anew.
 */
const newTally = () => ({ sold: newSide(), returned: newSide() });

export class ChosenOptions {
  private readonly skipped: Skipped;
  private readonly tallies = new Map<string, ReturnType<typeof newTally>>();
  private readonly labels = new LatestLabels<ChosenOption>();

  constructor(skipped: Skipped) {
    this.skipped = skipped;
  }

  /** `at` is when the line was sold, or `RETURNED`. */
  addLine({ modifiersJson, overrideReason }: LineRow, quantity: Fixed, at: string): void {
    // A line without options is normal and is not counted as skipped, unlike one whose options
    // can't be read.
    if (modifiersJson === null) return;
    const options = readOptions(modifiersJson);
    if (!options) this.skipped.malformedModifiers += 1;
    for (const option of options ?? []) {
      this.labels.note(option.optionId, at, option);
      const side = tallyIn(this.tallies, option.optionId, newTally)[at === RETURNED ? 'returned' : 'sold'];
      // An option chosen 3 times on a line of quantity 2 counts 6 times. At a supplement of 5.00
      // that adds 30.00.
      const times = quantity.mul(wholeQuantity(option.times), QUANTITY_SCALE);
      side.times = side.times.add(times);
      if (overrideReason !== null) side.forced = side.forced.add(times);
      else side.supplements = side.supplements.add(times.mul(option.priceDelta, MAD_SCALE));
    }
  }

  /** The most chosen first. */
  rows(): OptionRow[] {
    // The label is there for each tally, because `addLine` notes it before it opens the tally.
    return [...this.tallies]
      .map(([optionId, tally]) => ({ ...tally, label: this.labels.of(optionId)! }))
      .sort((a, b) => b.sold.times.cmp(a.sold.times) || compareLabels(a.label, b.label))
      .map(({ label: { priceDelta, times: _times, ...names }, sold, returned }) => ({
        ...names,
        priceDelta: priceDelta.toString(),
        timesChosen: sold.times.toString(),
        timesChosenOverridden: sold.forced.toString(),
        timesReturned: returned.times.toString(),
        supplementsGross: sold.supplements.toString(),
        supplementsReturned: returned.supplements.toString(),
      }));
  }
}

/**
 * Ends with the option id, which is unique among the rows, so options with equal counts and names
 * still have a fixed order.
 */
function compareLabels(a: ChosenOption, b: ChosenOption): number {
  return (
    compareFrench(a.groupNameFr, b.groupNameFr) ||
    compareFrench(a.nameFr, b.nameFr) ||
    compareCodes(a.optionId, b.optionId)
  );
}
