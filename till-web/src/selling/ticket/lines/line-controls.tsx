/*
 * Draws what can be done with an open ticket line: its quantity, options, discount, price and
 * removal. Changes go up through LineActions under the line's key, and the changed line comes back
 * as a prop. The only state here is which dialog is open and the text being typed as a quantity.
 * QuantityControls picks its form by the kind of line: serials first, then a scale label, then a
 * stepper for pieces or a plain field. The dialogs return a finished discount or price, which is
 * passed on as a change.
 */
import { useState } from 'react';
import type { BasketLine, LineChange } from '../../../basket/basket.ts';
import { decimalForField } from '../../../format/money.ts';
import { quantityScale, readQuantity } from '../../../format/typed-values.ts';
import { unitAbbreviation } from '../../../format/units.ts';
import { localizedName, translate } from '../../../language/translate.ts';
import { Button } from '../../../ui/buttons/button.tsx';
import { AmountInput } from '../../../ui/forms/amount-input.tsx';
import { DiscountDialog, PriceOverrideDialog } from './line-dialogs.tsx';
import { stepPieceQuantity } from './piece-quantity.ts';
import { QuantityStepper, SerialChips } from './quantity-controls.tsx';

/**
 * Giving a discount or a price needs the right of that name, but either right is enough to take
 * back one that is on the line.
 */
export interface LineRights {
  discount: boolean;
  price: boolean;
}

export interface LineActions {
  toggle: (key: string) => void;
  /**
   * Carries just the fields that change. A null discount or override takes the present one off.
   */
  change: (key: string, change: LineChange) => void;
  remove: (key: string) => void;
  addUnit: (line: BasketLine) => void;
  removeUnit: (key: string, serial: string) => void;
  /** A scanner wrote into the quantity field. */
  scan: (code: string) => void;
}

export interface LineControlsProps {
  line: BasketLine;
  rights: LineRights;
  actions: LineActions;
  /** Absent for an article that is made in one way only. */
  openOptions?: (() => void) | undefined;
}

/** What can be done with an open line of the ticket. */
export function LineControls({ line, rights, actions, openOptions }: LineControlsProps) {
  const [dialog, setDialog] = useState<'discount' | 'price' | null>(null);
  const { product, discount, override } = line;
  const name = localizedName(product);
  // A price read from a label cannot be replaced here. This hides only the button that sets a
  // price: an override that the line already has can still be taken back.
  const mayChangePrice = rights.price && !line.labelPrice;
  const change = (changed: LineChange) => actions.change(line.key, changed);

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
            // Submitting the dialog only calls onDone, so closing it is left to this handler.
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

function QuantityControls({ line, actions }: Pick<LineControlsProps, 'line' | 'actions'>) {
  // Made once because each kind of line below ends with the same button.
  const remove = (
    <Button size="touch" className="ms-auto text-bad" onClick={() => actions.remove(line.key)}>
      {translate('Retirer')}
    </Button>
  );
  // An empty list of serials also comes in here. There is no quantity field, because units are
  // added and removed one at a time, a removal naming its serial; a typed number could not say
  // which units are meant.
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
  // The quantity came from the scale, so it can be read but not edited: the line can only be
  // removed.
  if (line.fromLabel) {
    return (
      <div className="flex items-center gap-2">
        <p className="text-ink-soft text-sm">{translate("Quantité lue sur l'étiquette de la balance.")}</p>
        {remove}
      </div>
    );
  }
  const field = <QuantityField line={line} actions={actions} />;
  // Steps from the line's own quantity, not from the text in the field: "2" goes to "3" or "1".
  // From "1" the minus stays at "1", so stepping down never removes a line.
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
function QuantityField({ line, actions }: Pick<LineControlsProps, 'line' | 'actions'>) {
  // Null means that nothing is being typed and the field shows the line's quantity. An emptied
  // field is a string, not null, so it stays empty until it is left.
  const [typed, setTyped] = useState<string | null>(null);

  // Entering and leaving the field without typing changes nothing. Otherwise the text is dropped
  // first, so the field shows the line's quantity again whether or not the text could be read.
  function finish(): void {
    if (typed === null) return;
    setTyped(null);
    const quantity = readQuantity(typed, line.product.unit);
    if (quantity !== null) actions.change(line.key, { quantity });
  }

  return (
    <AmountInput
      scale={quantityScale(line.product.unit)}
      aria-label={translate('Quantité')}
      className="h-11 w-20 text-center text-lg"
      value={typed ?? decimalForField(line.quantity)}
      onFocus={(event) => event.target.select()}
      onChange={setTyped}
      onBlur={finish}
      onScan={(code, field) => {
        // Leaving the field runs finish, so the typing is closed before the scanned code is acted
        // on.
        field.blur();
        actions.scan(code);
      }}
      onKeyDown={(event) => {
        // Enter just leaves the field, and the blur calls finish. Calling finish here too could
        // make the same change twice.
        if (event.key === 'Enter') event.currentTarget.blur();
      }}
    />
  );
}
