/*
 * Draws one ticket line as a button with its quantity, name, unit price, tags and total, and puts
 * the controls below it while it is open. The row has no state of its own: whether it is open and
 * which line is the latest come in as props, and a touch reports the line's key to actions.toggle.
 * The engine's figures may be missing. The unit price then falls back on the override or the
 * product, and the total shows a placeholder. The props go on whole to LineTags and LineControls,
 * which is why they extend those of the controls.
 */
import { type ReactNode, useEffect, useRef } from 'react';
import type { Discount, PricedLine } from '../../../api/records/sales.ts';
import { quantityNow } from '../../../basket/basket.ts';
import { serialWord } from '../../../basket/serials.ts';
import { formatDecimal, formatQuantity, NO_AMOUNT } from '../../../format/money.ts';
import { unitAbbreviation } from '../../../format/units.ts';
import { leftToRight, localizedName, translate } from '../../../language/translate.ts';
import { LeftToRight } from '../../../ui/values/left-to-right.tsx';
import { Money } from '../../../ui/values/money.tsx';
import { LineTag } from '../../../ui/values/tags.tsx';
import type { LatestLine } from '../use-ticket.ts';
import { LineControls, type LineControlsProps } from './line-controls.tsx';

export interface BasketLineRowProps extends LineControlsProps {
  /** What the engine said about this line, if it has said anything that still holds. */
  priced: PricedLine | undefined;
  /** Whether an answer is on its way. */
  pending: boolean;
  /**
   * Becomes a tag only when the engine has also sent a list price for this line.
   */
  priceGroupName: string | undefined;
  open: boolean;
  latest: LatestLine | null;
  options?: ReactNode;
  course?: ReactNode;
}

/** One line of the ticket. A touch opens its controls below it. */
export function BasketLineRow(props: BasketLineRowProps) {
  const { line, priced, pending, open, latest, actions, options, course } = props;
  const row = useRef<HTMLLIElement>(null);
  // Zero on a row that is not the latest. The number is also the badge's React key, so a changed
  // increase mounts a new badge and its just-added class starts afresh. Adding the same article
  // again shows this way, provided that the number differs from the one before.
  const increase = latest?.key === line.key ? latest.increase : 0;
  // Worked out once for both the badge and the unit price, so that the two cannot show different
  // quantities.
  const quantity = quantityNow(line, priced);

  // Runs when the increase changes and when the row opens or closes. With 'nearest' a row that is
  // already wholly in view does not scroll at all.
  useEffect(() => {
    // What was just added or opened must be in sight, however long the ticket is.
    if (increase > 0 || open) row.current?.scrollIntoView({ block: 'nearest' });
  }, [increase, open]);

  return (
    <li ref={row} className={`border-line border-b ${open ? 'bg-paper-dim' : ''}`}>
      <button
        type="button"
        aria-expanded={open}
        onClick={() => actions.toggle(line.key)}
        className="flex min-h-14 w-full items-start gap-3 px-3 py-2.5 text-start -outline-offset-3 hover:bg-paper-dim"
      >
        <QuantityBadge key={increase} quantity={quantity} latest={increase > 0} flash={!open} />
        <span className="min-w-0 grow">
          <span
            dir="auto"
            className={`break-words font-semibold leading-snug ${open ? 'block' : 'line-clamp-3'}`}
          >
            {localizedName(line.product)}
          </span>
          <UnitPrice line={line} quantity={quantity} priced={priced} />
          {options}
          {line.serials && (
            <span className="block break-words text-ink-soft text-sm">
              {serialWord(line.product.serialTracking)} <LeftToRight>{line.serials.join(', ')}</LeftToRight>
            </span>
          )}
          <LineTags {...props} />
        </span>
        <span className="shrink-0 pt-px font-semibold text-lg leading-snug">
          <LeftToRight>{priced ? formatDecimal(priced.lineTotal) : pending ? '…' : NO_AMOUNT}</LeftToRight>
        </span>
      </button>
      {course && <div className="px-3 pb-2">{course}</div>}
      {open && <LineControls {...props} />}
    </li>
  );
}

/** One width for "2" and "12,345", so that the names stand in a column. */
function QuantityBadge({ quantity, latest, flash }: { quantity: string; latest: boolean; flash: boolean }) {
  // More than four characters get the smaller type: "12,345" has six and shrinks, "2" does not. An
  // open row passes flash as false, so its badge takes the highlight colour without the just-added
  // class.
  const text = formatQuantity(quantity);
  return (
    <span
      className={`numeric mt-px grid h-7 min-w-11 shrink-0 place-content-center rounded-key font-bold ${text.length > 4 ? 'text-xs' : ''} ${latest ? `bg-brand-deep text-paper ${flash ? 'just-added' : ''}` : 'bg-counter'}`}
    >
      {text}
    </span>
  );
}

/** "3 pce × 12,00", and the list price crossed out where a group or promotion changed it. */
function UnitPrice({
  line,
  quantity,
  priced,
}: Pick<BasketLineRowProps, 'line' | 'priced'> & { quantity: string }) {
  // An override comes before the engine's price and that before the catalogue's, so a changed
  // price shows at once, even while no answer for the line is there.
  const { product, override } = line;
  // When present it is drawn struck through but hidden from screen readers, which get the same
  // price in words instead.
  const listPrice = priced?.listUnitPrice;
  // The catalogue on the screen may be older than the line's total.
  const price = override?.price ?? priced?.unitPrice ?? product.unitPrice;
  return (
    <span className="numeric block text-ink-soft text-sm">
      {formatQuantity(quantity)} {unitAbbreviation(product)} × <Money value={price} currency={false} />
      {listPrice && (
        <>
          {' '}
          <s aria-hidden>
            <Money value={listPrice} currency={false} />
          </s>
          <span className="sr-only">
            {translate('au lieu de {price}', { price: formatDecimal(listPrice) })}
          </span>
        </>
      )}
    </span>
  );
}

/**
 * The text of a tag is also its React key, so the tags of one line must all differ.
 */
function LineTags({ line, priced, priceGroupName }: BasketLineRowProps) {
  const { comp, override, discount, fromLabel, labelPrice } = line;
  const tags: string[] = [];
  if (priced?.listUnitPrice && priceGroupName) tags.push(translate('Tarif {name}', { name: priceGroupName }));
  if (comp) tags.push(`${translate('Offert')} · ${comp.reason}`);
  if (priced?.promotionName) {
    // Stays empty when the promotion has no discount amount. The filter below then drops it, and
    // the tag is the promotion's name without a trailing space.
    const amount = priced.promotionDiscount && leftToRight(`−${formatDecimal(priced.promotionDiscount)}`);
    tags.push([priced.promotionName, amount].filter(Boolean).join(' '));
  }
  // The label's price only chooses the wording here: without fromLabel it gives no tag.
  if (fromLabel) tags.push(labelPrice ? translate('Étiquette prix') : translate('Étiquette poids'));
  if (override) tags.push(translate('Prix modifié'));
  if (discount) tags.push(`${translate('Remise')} ${discountText(discount)}`);
  if (tags.length === 0) return null;
  return (
    <span className="mt-1 flex flex-wrap gap-1">
      {tags.map((tag) => (
        <LineTag key={tag}>{tag}</LineTag>
      ))}
    </span>
  );
}

/** "10 %", or an amount. */
export function discountText(discount: Discount): string {
  // A percentage is written like a quantity, an amount like a price but without its currency.
  return discount.kind === 'percent' ? `${formatQuantity(discount.value)} %` : formatDecimal(discount.value);
}
