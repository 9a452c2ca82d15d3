/*
 * Draws the editable lines of a purchase document: a product, how much of it and at what cost. The
 * lines belong to the parent; each edit is a partial change that goes up through `onChange`.
 * `countingOf` decides whether a line asks for serial numbers, packs or a plain quantity.
 * `goodsOf` uses the same function when sending, so what is asked for is also what is read.
 */
import { COST_SCALE, QUANTITY_SCALE } from '@kavru/domain/scales';
import type { StockedProduct } from '../api/records/catalogue.ts';
import { translate } from '../language/translate.ts';
import { SerialListField } from '../serials/serial-list-field.tsx';
import { InStockSerialPicker } from '../serials/units-picker.tsx';
import { PackEquivalentLine, PackSelect, packFieldLabels } from '../stock/entries/pack-fields.tsx';
import { AmountField } from '../ui/forms/amount-input.tsx';
import { LineList } from '../ui/forms/line-list.tsx';
import { ProductField } from './goods-fields.tsx';
import {
  countingOf,
  emptyPurchaseLine,
  type LineRules,
  NO_PRODUCT,
  type PurchaseLine,
  type TypedGoods,
} from './purchase-lines.ts';

/**
 * The scale for the price of a whole pack; a cost per unit is typed at `COST_SCALE`.
 */
const PACK_PRICE_SCALE = 2;

/**
 * Choosing a product spreads `NO_PRODUCT` before the new id, so pack and serial numbers of the
 * former product go while quantity and cost stay. The order matters: spread last, it would empty
 * the id again.
 */
export function PurchaseLinesEditor({
  lines,
  onChange,
  rules,
  costLabel,
}: {
  lines: readonly PurchaseLine[];
  onChange: (lines: readonly PurchaseLine[]) => void;
  /**
   * The full `StockedProduct` is needed because `ProductField` lists name and code; counting alone
   * gets by with less.
   */
  rules: LineRules<StockedProduct>;
  costLabel: string;
}) {
  return (
    <LineList lines={lines} onChange={onChange} newLine={emptyPurchaseLine}>
      {(line, change) => (
        <>
          <ProductField
            products={rules.products}
            value={line.productId}
            onChange={(productId) => change({ ...NO_PRODUCT, productId })}
          />
          <AmountsOfGoods
            {...{ line, change, rules, costLabel }}
            quantityLabel={translate('Quantité')}
            costHint={rules.costRequired ? undefined : translate('Facultatif.')}
          />
        </>
      )}
    </LineList>
  );
}

/** How much of a product, and at what cost: inside a `LineBox`. */
export function AmountsOfGoods({
  line,
  change,
  rules,
  quantityLabel,
  costLabel,
  costHint,
  expectedUnits,
}: {
  line: TypedGoods;
  change: (changes: Partial<TypedGoods>) => void;
  rules: LineRules;
  quantityLabel: string;
  costLabel: string;
  costHint?: string | undefined;
  /** How many serial numbers there should be. */
  expectedUnits?: number;
}) {
  // `unit` is undefined until a known product is chosen, which hides the pack choice. With a
  // `serialKind` no packs are offered and `pack` is undefined, so the cost is then per unit.
  // Without a `serialMode` in the rules `serialKind` is null, and the plain quantity field
  // appears.
  const { unit, serialKind, offeredPacks, pack } = countingOf(line, rules);
  // With a pack the same two fields mean the count of packs and the price of one, so their labels
  // change too.
  const labels = pack ? packFieldLabels(pack) : { count: quantityLabel, price: costLabel };
  return (
    <>
      {unit && (
        <PackSelect
          className="col-span-full"
          packs={offeredPacks}
          packId={line.packId}
          unit={unit}
          onChange={(packId) => change({ packId })}
        />
      )}
      {serialKind && rules.serialMode === 'in' && (
        <SerialListField
          kind={serialKind}
          expected={expectedUnits}
          value={line.serialText}
          onChange={(serialText) => change({ serialText })}
        />
      )}
      {serialKind && rules.serialMode === 'out' && (
        <div className="col-span-full">
          <InStockSerialPicker
            productId={line.productId}
            chosen={line.serialPick}
            onChange={(serialPick) => change({ serialPick })}
          />
        </div>
      )}
      {!serialKind && (
        <AmountField
          label={labels.count}
          scale={QUANTITY_SCALE}
          value={line.quantity}
          onChange={(quantity) => change({ quantity })}
        />
      )}
      <AmountField
        label={labels.price}
        hint={costHint}
        scale={pack ? PACK_PRICE_SCALE : COST_SCALE}
        value={line.cost}
        onChange={(cost) => change({ cost })}
      />
      {pack && unit && <PackEquivalentLine pack={pack} count={line.quantity} price={line.cost} unit={unit} />}
    </>
  );
}
