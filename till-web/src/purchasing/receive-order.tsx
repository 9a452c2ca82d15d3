/*
 * Lets someone record what arrived for a purchase order, starting from the lines still expected.
 * The typed lines live in the dialog's state; each box shows one of them and sends partial changes
 * back up. The rules, made of catalogue and packs, are shared by the boxes, by the test for too
 * large a delivery and by the conversion to what is sent. Booking itself, with its separate IMEI
 * dialog, is left to useSupplierReceipt.
 */
import { useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import type { PurchaseOrder } from '../api/calls/purchasing-api.ts';
import { tillApi } from '../api/calls/till-api.ts';
import { formatQuantity } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { useIngredientPacks } from '../stock/entries/pack-fields.tsx';
import { FormDialog } from '../ui/dialogs/form-dialog.tsx';
import { DateField } from '../ui/forms/date-field.tsx';
import { Field, Input } from '../ui/forms/fields.tsx';
import { LineBox } from '../ui/forms/line-list.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { type DeliveredLine, deliveredToSend, expectedLines, isOverReceived } from './delivered-lines.ts';
import type { LineRules } from './purchase-lines.ts';
import { AmountsOfGoods } from './purchase-lines-editor.tsx';
import { useSupplierReceipt } from './use-supplier-receipt.ts';

export function ReceiveOrderDialog({ order, onClose }: { order: PurchaseOrder; onClose: () => void }) {
  const catalogue = useApiData(() => tillApi.catalogue(true));
  // The expected lines are worked out for the first render only. A later render with another order
  // object doesn't overwrite what has been typed.
  const [lines, setLines] = useState(() => expectedLines(order));
  // Without catalogue data the product list is empty, which is why neither the line boxes nor the
  // ready state below come before it.
  const rules: LineRules = {
    products: catalogue.data?.products ?? [],
    packs: useIngredientPacks(),
    serialMode: 'in',
  };
  // The id of the receipt is handed in by the hook, not made here; the callback adds the order and
  // converts the lines with the same rules the boxes were drawn with.
  const { booking, imeiDialog } = useSupplierReceipt(
    (receiptId) => ({ receiptId, poId: order.poId, lines: deliveredToSend(lines, rules) }),
    onClose,
  );

  // Each change copies the array and replaces one place, keeping the line's other fields. It
  // builds on the lines of the current render, so fields that change together must come in one
  // call: a second call in the same event would undo the first. The IMEI dialog is a sibling of
  // the form, not part of its content.
  return (
    <>
      <FormDialog
        {...booking}
        buttonOnly
        width={560}
        height={760}
        title={translate('Réceptionner {n}', { n: order.number })}
        action={translate('Enregistrer la réception')}
        ready={catalogue.data !== undefined}
        onClose={onClose}
      >
        <p className="text-ink-soft">
          {translate(
            'Saisissez ce qui est réellement arrivé. Une quantité supérieure à la commande demande un motif.',
          )}
        </p>
        <LoadState data={catalogue.data} error={catalogue.error} />
        {catalogue.data &&
          lines.map((line, place) => (
            <DeliveredLineBox
              key={line.ordered.poLineId}
              line={line}
              rules={rules}
              change={(changes) => setLines(lines.with(place, { ...line, ...changes }))}
            />
          ))}
      </FormDialog>
      {imeiDialog}
    </>
  );
}

/**
 * Holds no state of its own: each field shows the line it is given and reports only the fields
 * that changed.
 */
function DeliveredLineBox({
  line,
  rules,
  change,
}: {
  line: DeliveredLine;
  rules: LineRules;
  change: (changes: Partial<DeliveredLine>) => void;
}) {
  const { nameFr, quantityRemaining } = line.ordered;
  // The test is for the key packId, not its value, so going back to no pack clears quantity and
  // cost as well. With 24 single units proposed, choosing a pack empties both fields, or the 24
  // would be read as 24 packs. The reason field appears only while the line is over-received; text
  // typed there stays in the line when the field goes away.
  return (
    <LineBox
      title={
        <>
          <bdi>{nameFr}</bdi> · {translate('reste {q}', { q: formatQuantity(quantityRemaining) })}
        </>
      }
    >
      <AmountsOfGoods
        line={line}
        rules={rules}
        // What was proposed for one unit is no count of packs, and no price of one.
        change={(changes) => change('packId' in changes ? { ...changes, quantity: '', cost: '' } : changes)}
        quantityLabel={translate('Quantité reçue')}
        costLabel={translate('Coût unitaire réel (HT)')}
        expectedUnits={Math.round(Number(quantityRemaining))}
      />
      <Field
        className="col-start-1"
        label={translate('N° de lot')}
        hint={translate('Obligatoire pour les produits suivis par lot.')}
      >
        <Input mono value={line.lot} onChange={({ target }) => change({ lot: target.value })} />
      </Field>
      <Field label={translate('Date limite (DLC/DLUO)')}>
        <DateField value={line.expiry} onChange={(expiry) => change({ expiry })} />
      </Field>
      {isOverReceived(line, rules) && (
        <Field className="col-span-full" label={translate('Motif de la quantité en plus')}>
          <Input dir="auto" value={line.reason} onChange={({ target }) => change({ reason: target.value })} />
        </Field>
      )}
    </LineBox>
  );
}
