/*
 * Draws one line of the ticket as a button that opens and closes the controls beneath it. The line
 * itself belongs to the parent: each edit goes out through actions, mostly by the line's key, and
 * comes back as new props. Amounts come from the engine's answer in priced, and until there is one
 * the row shows a placeholder for the total and the best unit price it knows. State kept here is
 * limited to which dialog is open and the text being typed as a quantity.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react';
import type { Discount, PricedLine } from '../api/records/sales.ts';
import { decimalForField, formatDecimal, formatQuantity, NO_AMOUNT } from '../format/money.ts';
import { unitAbbreviation } from '../format/units.ts';
import { leftToRight, localizedName, translate } from '../language/translate.ts';
import { stepPieceQuantity } from '../rules/quantities.ts';
import { Button } from '../ui/button.tsx';
import { NumberInput } from '../ui/fields.tsx';
import { LeftToRight } from '../ui/left-to-right.tsx';
import { Money } from '../ui/money.tsx';
import { LineTag } from '../ui/tags.tsx';
import type { BasketLine, LineChange } from './basket.ts';
import { DiscountDialog, PriceOverrideDialog } from './line-dialogs.tsx';
import { QuantityStepper, SerialChips } from './quantity-controls.tsx';
import { serialWord } from './serials.ts';
import { isScannedCode, readQuantity } from './typed-values.ts';
import type { LatestLine } from './use-ticket.ts';

/**
 * These govern setting a discount or a price. Taking either one off needs just one of the two
 * rights, whichever it is.
 */
export interface LineRights {
  discount: boolean;
  price: boolean;
}

export interface LineActions {
  toggle: (key: string) => void;
  /**
   * A change names only what differs; null as discount or override takes it off the line.
   */
  change: (key: string, change: LineChange) => void;
  remove: (key: string) => void;
  /**
   * Gets the whole line where the others get its key.
   */
  addUnit: (line: BasketLine) => void;
  removeUnit: (key: string, serial: string) => void;
  /** A scanner wrote into the quantity field. */
  scan: (code: string) => void;
}

export interface BasketLineRowProps {
  line: BasketLine;
  /** What the engine said about this line, if it has said anything that still holds. */
  priced: PricedLine | undefined;
  /** Whether an answer is on its way. */
  pending: boolean;
  priceGroupName: string | undefined;
  rights: LineRights;
  open: boolean;
  latest: LatestLine | null;
  actions: LineActions;
  /**
   * Without it the button for options and note is not drawn.
   */
  openOptions?: (() => void) | undefined;
  options?: ReactNode;
  course?: ReactNode;
}

/** One line of the ticket. A touch opens its controls below it. */
export function BasketLineRow(props: BasketLineRowProps) {
  const { line, priced, pending, open, latest, actions, options, course } = props;
  const row = useRef<HTMLLIElement>(null);
  // Zero unless this line was the last one added to. The number also serves as the badge's key, so
  // going from 1 to 2 mounts a new badge and its flash plays again.
  const increase = latest?.key === line.key ? latest.increase : 0;

  // With "nearest" a row that is already in sight does not move, and one outside is scrolled only
  // as far as needed.
  useEffect(() => {
    // What was just added or opened must be in sight, however long the ticket is.
    if (increase > 0 || open) row.current?.scrollIntoView({ block: 'nearest' });
  }, [increase, open]);

  // The total is never worked out here: it is the engine's, or dots while an answer is awaited, or
  // the sign for no amount. The course sits outside the button, so touching it does not open or
  // close the line, whereas a touch on the options does.
  return (
    <li ref={row} className={`border-line border-b ${open ? 'bg-paper-dim' : ''}`}>
      <button
        type="button"
        aria-expanded={open}
        onClick={() => actions.toggle(line.key)}
        className="flex min-h-14 w-full items-start gap-3 px-3 py-2.5 text-start -outline-offset-3 hover:bg-paper-dim"
      >
        <QuantityBadge key={increase} quantity={line.quantity} latest={increase > 0} flash={!open} />
        <span className="min-w-0 grow">
          <span
            dir="auto"
            className={`break-words font-semibold leading-snug ${open ? 'block' : 'line-clamp-3'}`}
          >
            {localizedName(line.product)}
          </span>
          <UnitPrice line={line} priced={priced} />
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

/**
 * The latest line keeps its strong colour while open but does not flash then.
 */
function QuantityBadge({ quantity, latest, flash }: { quantity: string; latest: boolean; flash: boolean }) {
  return (
    <span
      className={`numeric mt-px grid h-7 min-w-9 shrink-0 place-content-center rounded-key px-1.5 font-bold ${latest ? `bg-brand-deep text-paper ${flash ? 'just-added' : ''}` : 'bg-counter'}`}
    >
      {formatQuantity(quantity)}
    </span>
  );
}

/** "3 pce × 12,00", and the list price crossed out where a group or promotion changed it. */
function UnitPrice({ line, priced }: Pick<BasketLineRowProps, 'line' | 'priced'>) {
  const { product, override } = line;
  const listPrice = priced?.listUnitPrice;
  // With modifiers or a list price the product's own price is not what the customer pays, so the
  // engine's unit price is preferred.
  const engineDecides = line.modifiers?.length || listPrice;
  // A price set by hand wins, even before the engine has answered. Next comes the engine's price
  // where it decides, then the product's. For a product at 12.00 that a group gets for 10.00, the
  // engine sends 12.00 as list price and 10.00 as unit price: the row shows 10.00 with 12.00
  // crossed out. If modifiers are chosen but no answer is there yet, the product's price stands
  // in.
  const price = override?.price ?? (engineDecides ? priced?.unitPrice : undefined) ?? product.unitPrice;
  return (
    <span className="numeric block text-ink-soft text-sm">
      {formatQuantity(line.quantity)} {unitAbbreviation(product)} × <Money value={price} currency={false} />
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

function LineTags({ line, priced, priceGroupName }: BasketLineRowProps) {
  const { comp, override, discount, fromLabel, labelPrice } = line;
  // Shown in the order they are pushed. The text is also the React key, so two tags of one line
  // must not read the same.
  const tags: string[] = [];
  // A group name alone is not enough: the tag appears only when the engine also reports a list
  // price.
  if (priced?.listUnitPrice && priceGroupName) tags.push(translate('Tarif {name}', { name: priceGroupName }));
  if (comp) tags.push(`${translate('Offert')} · ${comp.reason}`);
  if (priced?.promotionName) {
    // The minus sign and the number are kept together for right-to-left languages. Without a
    // discount amount the tag is just the promotion's name.
    const amount = priced.promotionDiscount && leftToRight(`−${formatDecimal(priced.promotionDiscount)}`);
    tags.push([priced.promotionName, amount].filter(Boolean).join(' '));
  }
  if (fromLabel) tags.push(labelPrice ? translate('Étiquette prix') : translate('Étiquette poids'));
  if (override) tags.push(translate('Prix modifié'));
  if (discount) tags.push(`${translate('Remise')} ${discountText(discount)}`);
  // Returning nothing avoids an empty strip with a margin under the line.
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
  return discount.kind === 'percent' ? `${formatQuantity(discount.value)} %` : formatDecimal(discount.value);
}

function LineControls({ line, rights, actions, openOptions }: BasketLineRowProps) {
  // One value for both dialogs, so they can never be open together.
  const [dialog, setDialog] = useState<'discount' | 'price' | null>(null);
  const { product, discount, override } = line;
  const name = localizedName(product);
  // A price read from a label cannot be changed by hand, whatever the rights; a label that gave
  // only the weight does not prevent it.
  const mayChangePrice = rights.price && !line.labelPrice;
  const change = (changed: LineChange) => actions.change(line.key, changed);

  // Someone with only the price right sees the button to remove a discount but not the one to set
  // it, and the reverse holds for a price set by hand. If no button applies, the empty row is
  // hidden.
  return (
    <div className="space-y-2 px-3 pb-3">
      <QuantityControls line={line} actions={actions} />
      <div className="flex flex-wrap gap-2 empty:hidden">
        {openOptions && (
          <Button size="touch" className="px-3 text-sm" onClick={openOptions}>
            {translate('Options / note')}
          </Button>
        )}
        {rights.discount && (
          <Button size="touch" className="px-3 text-sm" onClick={() => setDialog('discount')}>
            {discount ? translate('Modifier la remise') : translate('Remise')}
          </Button>
        )}
        {mayChangePrice && (
          <Button size="touch" className="px-3 text-sm" onClick={() => setDialog('price')}>
            {override ? translate('Modifier le prix') : translate('Changer le prix')}
          </Button>
        )}
        {(rights.discount || rights.price) && discount && (
          <Button size="touch" className="px-3 text-sm" onClick={() => change({ discount: null })}>
            {translate('Retirer la remise')}
          </Button>
        )}
        {(rights.discount || rights.price) && override && (
          <Button size="touch" className="px-3 text-sm" onClick={() => change({ override: null })}>
            {translate('Prix catalogue')}
          </Button>
        )}
      </div>
      {dialog === 'discount' && (
        <DiscountDialog
          title={translate('Remise — {name}', { name })}
          initial={discount}
          onClose={() => setDialog(null)}
          onDone={(changed) => {
            change({ discount: changed });
            setDialog(null);
          }}
        />
      )}
      {dialog === 'price' && (
        <PriceOverrideDialog
          product={product}
          initial={override}
          onClose={() => setDialog(null)}
          onDone={(changed) => {
            change({ override: changed });
            setDialog(null);
          }}
        />
      )}
    </div>
  );
}

/**
 * Three kinds of line, tested in this order: units with serial numbers, goods with a scale label,
 * and everything else. Only the last can have its quantity typed, but each can be removed whole.
 */
function QuantityControls({ line, actions }: Pick<BasketLineRowProps, 'line' | 'actions'>) {
  const remove = (
    <Button size="touch" className="ms-auto text-bad" onClick={() => actions.remove(line.key)}>
      {translate('Retirer')}
    </Button>
  );
  // Such a line changes by single units, each with its serial, so a bare number would not say
  // which unit is meant.
  if (line.serials) {
    return (
      <>
        <SerialChips serials={line.serials} onRemove={(serial) => actions.removeUnit(line.key, serial)} />
        <div className="flex flex-wrap gap-2">
          <Button size="touch" onClick={() => actions.addUnit(line)}>
            {translate('Ajouter un appareil')}
          </Button>
          {remove}
        </div>
      </>
    );
  }
  // The quantity came from the scale, so it is shown as given and can be neither typed nor
  // stepped.
  if (line.fromLabel) {
    return (
      <div className="flex items-center gap-2">
        <p className="text-ink-soft text-sm">{translate("Quantité lue sur l'étiquette de la balance.")}</p>
        {remove}
      </div>
    );
  }
  const field = <QuantityField line={line} actions={actions} />;
  // Steps from the line's quantity, not from text still being typed in the field. Only goods sold
  // by the piece get the stepper.
  const step = (by: 1 | -1) => actions.change(line.key, { quantity: stepPieceQuantity(line.quantity, by) });
  return (
    <div className="flex items-center gap-2">
      {line.product.unit === 'piece' ? (
        <QuantityStepper onStep={step}>{field}</QuantityStepper>
      ) : (
        <>
          {field}
          {unitAbbreviation(line.product)}
        </>
      )}
      {remove}
    </div>
  );
}

/** What is typed counts on Enter or on leaving; what is no quantity gives way to the line's own. */
function QuantityField({ line, actions }: Pick<BasketLineRowProps, 'line' | 'actions'>) {
  // null means nobody is typing and the field follows the line. An empty string is different: the
  // field was cleared and stays empty until it is left.
  const [typed, setTyped] = useState<string | null>(null);

  function finish(): void {
    // Passing through the field without typing sends no change.
    if (typed === null) return;
    // Cleared before the text is judged, so the field shows the line's quantity again even if the
    // text was a scan or could not be read.
    setTyped(null);
    const quantity = readQuantity(typed, line.product.unit);
    // Tested before the quantity, since a code made of digits could pass for a number of pieces. A
    // scan leaves this line as it is.
    if (isScannedCode(typed)) actions.scan(typed.trim());
    else if (quantity !== null) actions.change(line.key, { quantity });
  }

  return (
    <NumberInput
      aria-label={translate('Quantité')}
      className="h-11 w-20 text-center text-lg"
      value={typed ?? decimalForField(line.quantity)}
      onFocus={(event) => event.target.select()}
      onChange={setTyped}
      onBlur={finish}
      onKeyDown={(event) => {
        // Enter only leaves the field; the blur then runs finish, so the text is handled once and
        // in one place.
        if (event.key === 'Enter') event.currentTarget.blur();
      }}
    />
  );
}
