/*
 * Gathers the takings of a period and breaks them down in several ways at once. `addDay` sends
 * each sale to the summary, its mode and its hour, and each of its lines to a product, a station,
 * the options and perhaps a formule; returns then go through the same tallies as refunds.
 * `figures` comes after the last day and turns the tallies into sorted rows of text. The per-day
 * memory of the summary makes order matter: all sales of a day must be added before that day is
 * ended.
 */
import { CAFE_ORDER_MODES } from '@kavru/domain/cafe/order-modes';
import { weekdayOf } from '@kavru/domain/cafe-report/periods';
import { compareCodes, compareFrench } from '@kavru/domain/text-order';
import { NO_QUANTITY, sumOfStored } from '../../amounts.ts';
import { type TipSummary, tipsOfDays } from '../../sales/tip-summaries.ts';
import { mapSliced, type Sliced, sortSliced } from '../../slices.ts';
import { moneyScaleIn } from '../../store/money-scale.ts';
import type { ShopDay } from '../active-days.ts';
import { tallyIn } from '../stored-figures.ts';
import { BusyHours, type Heatmap, type HourRow } from './busy-hours.ts';
import { ChosenOptions, type OptionRow } from './chosen-options.ts';
import { moneyOf, type Takings, TakingsTally, unitsOf } from './figures.ts';
import { stationFinder, stationsThenBuckets } from './line-station.ts';
import { LatestLabels, type Name, ProductNames, RETURNED, soldAt } from './product-names.ts';
import {
  type DayReturns,
  type LineRow,
  type Reading,
  type SaleRow,
  type SoldLineRow,
  salesInParts,
  salesWithLines,
} from './report-day.ts';
import { OrderTally, type SalesSummary, SummaryTally } from './sales-summary.ts';
import { readServing } from './stored-lines.ts';

/**
 * Gives both the allowed modes and the order of their rows. Sales that fit no known mode come
 * last.
 */
const MODE_ORDER = [...CAFE_ORDER_MODES, 'sans_commande'] as const;
type Mode = (typeof MODE_ORDER)[number];

interface ProductRow extends Name, Takings {
  productId: string;
  quantity: string;
  /**
   * A part of `quantity`, not an addition to it.
   */
  inFormuleQuantity: string;
  /**
   * Not taken off `quantity`, which stays as sold; only the takings are lowered by a return.
   */
  returnedQuantity: string;
}

export interface SalesFigures {
  /** Tips stand outside every other figure, and have the decimals of the shop's currency. */
  summary: SalesSummary & { tips?: TipSummary };
  products: ProductRow[];
  options: OptionRow[];
  formules: ({ comboId: string; units: string } & Name & Takings)[];
  stations: ({ station: string; quantity: string } & Takings)[];
  modes: ({ mode: Mode; orders: number; averageTicket: string | null } & Takings)[];
  hours: HourRow[];
  heatmap: Heatmap;
}

class UnitTally extends TakingsTally {
  quantity = NO_QUANTITY;
}

class ProductTally extends UnitTally {
  inFormule = NO_QUANTITY;
  returned = NO_QUANTITY;
}

/** The takings of a period by product, formule, station, mode and hour. */
export class SalesSection {
  private readonly reading: Reading;
  /**
   * Shared with the summary, which asks it for units, so names and units come from one copy of the
   * catalogue.
   */
  private readonly names: ProductNames;
  private readonly total = new SummaryTally();
  private readonly options: ChosenOptions;
  private readonly hours: BusyHours;
  private readonly products = new Map<string, ProductTally>();
  private readonly formules = new Map<string, UnitTally>();
  private readonly formuleNames = new LatestLabels<Name>();
  private readonly stations = new Map<string, UnitTally>();
  private readonly modes = new Map<Mode, OrderTally>();
  private readonly tips: TipSummary[] = [];

  constructor(reading: Reading) {
    this.reading = reading;
    this.names = new ProductNames(reading);
    this.options = new ChosenOptions(reading.skipped);
    this.hours = new BusyHours(reading.timeZone);
  }

  *addDay(day: ShopDay, returned: DayReturns): Sliced<void> {
    const { db, tenantId } = this.reading;
    // Asked for a single day at a time; `allTips` adds the days up.
    const tips = tipsOfDays(db, tenantId, day.date, day.date);
    const weekday = weekdayOf(day.date);
    const stationOf = stationFinder(this.reading);
    if (tips) this.tips.push(tips);
    // Runs for each day that is added, even one without a sale.
    this.hours.addDay(weekday);
    for (const picked of salesInParts(db, day)) {
      const { sales, lines } = salesWithLines(db, picked);
      for (const sale of sales) this.addSale(sale, weekday);
      for (const line of lines) {
        yield;
        // Finding its station may read an order.
        this.addSoldLine(line, day, stationOf(line));
      }
    }

    // Must wait for the last part of the day. An order paid by two sales that fall into different
    // parts counts once; ended between the parts, it would count twice.
    this.total.endDay();
    this.total.addReturns(returned);
    // A refund lowers the mode of the original sale but not its number of orders. When that sale
    // is not found, both `orderId` and `mode` are null and the refund falls under `sans_commande`.
    for (const back of returned.returns) this.modeOf(back).refund(moneyOf(back.refundTotal));
    // Used for its pauses alone; the list that it gives back is dropped.
    yield* mapSliced(returned.lines, (line) => this.addReturnedLine(line, stationOf(line)));
  }

  /**
   * The summary decides whether the sale is the first of its order that day, and the mode tally
   * takes over that answer, so the two count orders alike.
   */
  private addSale(sale: SaleRow, weekday: number): void {
    const { total, isFirstOfOrder } = this.total.addSale(sale);
    this.modeOf(sale).addSale(sale, total, isFirstOfOrder);
    this.hours.addSale(weekday, sale, total);
  }

  private addSoldLine(line: SoldLineRow, { date }: ShopDay, station: string): void {
    const [quantity, total, at] = [unitsOf(line.quantity), moneyOf(line.total), soldAt(date, line.postedAt)];
    const { serving, servings } = this.total.addLine(line, this.names);
    const product = this.productOf(line, at);
    // The full line goes to both, so products and stations are two views of the same takings and
    // must not be added together.
    for (const tally of [product, this.stationOf(station)]) {
      tally.quantity = tally.quantity.add(quantity);
      tally.sell(total);
    }
    this.options.addLine(line, quantity, at);
    const formule = this.formuleOf(line, serving, at);
    if (!formule) return;
    product.inFormule = product.inFormule.add(quantity);
    // Units come from `servings`, not from the line's quantity. A formule served twice and made of
    // three lines gives 2 for the first line and nothing for the other two: 2 units, not 6, while
    // the takings of all three lines are added.
    formule.quantity = formule.quantity.add(servings);
    formule.sell(total);
  }

  /**
   * Quantities sold stay untouched for the product, station and formule. A line of 3 with 1
   * returned keeps a quantity of 3 and a returned quantity of 1, and its refund lowers the
   * takings.
   */
  private addReturnedLine(line: LineRow, station: string): void {
    const [quantity, total] = [unitsOf(line.quantity), moneyOf(line.total)];
    const product = this.productOf(line, RETURNED);
    product.returned = product.returned.add(quantity);
    product.refund(total);
    this.stationOf(station).refund(total);
    this.options.addLine(line, quantity, RETURNED);
    this.formuleOf(line, line.comboJson === null ? null : readServing(line.comboJson), RETURNED)?.refund(
      total,
    );
  }

  /**
   * A sale without an order is `sans_commande` whatever its mode says. An order with an unknown
   * mode lands there too and is still counted as an order, since `OrderTally` looks only at the
   * order id.
   */
  private modeOf({ orderId, mode }: Pick<SaleRow, 'orderId' | 'mode'>): OrderTally {
    const known = orderId === null ? undefined : CAFE_ORDER_MODES.find((name) => name === mode);
    return tallyIn<Mode, OrderTally>(this.modes, known ?? 'sans_commande', () => new OrderTally());
  }

  /**
   * Notes the name with each line, sold or returned, so that the latest sale can decide it.
   */
  private productOf(line: LineRow, at: string): ProductTally {
    this.names.note(line, at);
    return tallyIn(this.products, line.productId, () => new ProductTally());
  }

  private stationOf(station: string): UnitTally {
    return tallyIn(this.stations, station, () => new UnitTally());
  }

  private formuleOf(
    line: LineRow,
    serving: ({ comboId: string } & Name) | null,
    at: string,
  ): UnitTally | null {
    if (!serving) {
      // Tells a line outside any formule from one whose formule cannot be read. Only the second is
      // reported as skipped; its takings still count for its product and station.
      if (line.comboJson !== null) this.reading.skipped.malformedCombos += 1;
      return null;
    }
    // Noted in the same call that opens the tally, and a first note is always kept. So `figures`
    // can rely on a name for every formule in the map.
    this.formuleNames.note(serving.comboId, at, { nameFr: serving.nameFr, nameAr: serving.nameAr });
    return tallyIn(this.formules, serving.comboId, () => new UnitTally());
  }

  *figures(): Sliced<SalesFigures> {
    const products = yield* bestFirst(this.products, (id) => this.names.nameOf(id));
    const formules = yield* bestFirst(this.formules, (id) => this.formuleNames.of(id)!);
    // Without any tips the spread adds nothing, and `tips` is absent rather than zero.
    return {
      summary: { ...this.total.summary(), ...(this.tips.length > 0 && { tips: this.allTips() }) },
      products: yield* mapSliced(products, ({ id, name, tally }) => ({
        productId: id,
        ...name,
        quantity: tally.quantity.toString(),
        inFormuleQuantity: tally.inFormule.toString(),
        returnedQuantity: tally.returned.toString(),
        ...tally.takings(),
      })),
      options: this.options.rows(),
      formules: formules.map(({ id, name, tally }) => ({
        comboId: id,
        ...name,
        units: tally.quantity.toString(),
        ...tally.takings(),
      })),
      stations: stationsThenBuckets([...this.stations.keys()]).map((station) => {
        const tally = this.stationOf(station);
        return { station, quantity: tally.quantity.toString(), ...tally.takings() };
      }),
      modes: MODE_ORDER.flatMap((mode) => {
        // A mode without a sale or return has no tally and gets no row.
        const tally = this.modes.get(mode);
        return tally
          ? { mode, orders: tally.orders, ...tally.takings(), averageTicket: tally.averageTicket() }
          : [];
      }),
      ...this.hours.figures(),
    };
  }

  private allTips(): TipSummary {
    // Tips are summed with the decimals of the shop's currency, which are looked up here and not
    // taken from the other tallies.
    const scale = moneyScaleIn(this.reading.db, this.reading.tenantId);
    const counted = (field: 'count' | 'reversals') => this.tips.reduce((sum, day) => sum + day[field], 0);
    const summed = (field: 'cash' | 'card' | 'total') => sumOfStored(this.tips, field, scale).toString();
    return {
      count: counted('count'),
      reversals: counted('reversals'),
      cash: summed('cash'),
      card: summed('card'),
      total: summed('total'),
    };
  }
}

/**
 * Puts the highest net takings first, so 120 comes before 80. Equal takings go by French name,
 * then by id, which is unique in the map and so keeps the order the same from one run to the next.
 */
function* bestFirst<Tally extends TakingsTally>(
  tallies: ReadonlyMap<string, Tally>,
  nameOf: (id: string) => Name,
): Sliced<{ id: string; name: Name; tally: Tally }[]> {
  // Names are found before sorting, once for each entry, because a name may need a catalogue read
  // and a sort compares the same entry many times.
  const named = yield* mapSliced([...tallies], ([id, tally]) => ({ id, name: nameOf(id), tally }));
  return yield* sortSliced(
    named,
    (a, b) =>
      b.tally.net.cmp(a.tally.net) || compareFrench(a.name.nameFr, b.name.nameFr) || compareCodes(a.id, b.id),
  );
}
