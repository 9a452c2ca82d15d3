/*
 * Sends a typed or scanned code to the server and puts the answer into a sentence. The code and
 * its last reading are local state, and a refusal takes the place of a reading. Enter and the
 * button start the same request. The wording depends on whether the code was a product's own
 * barcode, a serial number or a scale label.
 */
import { useState } from 'react';
import { tillApi } from '../../api/calls/till-api.ts';
import type { ScanResult } from '../../api/records/catalogue.ts';
import { currencyUnit } from '../../format/locale.ts';
import { formatDecimal } from '../../format/money.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { Field, Input } from '../../ui/forms/fields.tsx';
import { Alert } from '../../ui/notices.tsx';
import { useSubmit } from '../../ui/sending/use-submit.ts';

/** Shows what the selling screen would make of a code. */
export function ScaleLabelTest() {
  const [code, setCode] = useState('');
  // Undefined before the first test and while one is running, which hides the green notice.
  const [reading, setReading] = useState<ScanResult>();
  const { busy, refusal, submit } = useSubmit(async () => {
    // Cleared before the call, so that a slow or refused code does not stand next to the result of
    // the one before.
    setReading(undefined);
    setReading(await tillApi.scan(code.trim()));
  });
  return (
    <section className="grid grid-cols-1 gap-3 border-line border-t pt-4">
      <div className="flex items-end gap-2">
        <Field label={translate('Tester un code')} className="grow">
          <Input
            mono
            dir="ltr"
            autoComplete="off"
            placeholder="2000770012355"
            value={code}
            onChange={({ target }) => setCode(target.value)}
            onKeyDown={({ key, currentTarget }) => {
              // There is no form element around the input, so Enter has to start the test by hand;
              // other keys just type.
              if (key !== 'Enter') return;
              // The next scan replaces this one.
              currentTarget.select();
              submit();
            }}
          />
        </Field>
        <Button loading={busy} disabled={code.trim() === ''} onClick={submit}>
          {translate('Tester')}
        </Button>
      </div>
      {refusal && <Alert>{refusal}</Alert>}
      {reading && <Alert tone="ok">{readingText(reading)}</Alert>}
    </section>
  );
}

/**
 * The first two kinds return early, which leaves the scale label as the one case where quantity
 * and value kind are read.
 */
function readingText(reading: ScanResult): string {
  const name = localizedName(reading.product);
  if (reading.kind === 'product') return translate('Code-barres du produit {name}.', { name });
  if (reading.kind === 'serial')
    return translate('Numéro de série {serial} de {name}, en stock ici.', { name, serial: reading.serial });
  const qty = reading.quantity;
  // A weight label needs just its quantity in kg. A price label shows the price on it and also the
  // quantity that it comes to, in the product's own unit.
  if (reading.valueKind === 'weight') return translate('{name} — poids {qty} kg.', { name, qty });
  return translate('{name} — prix {price} {currency}, soit {qty} {unit}.', {
    name,
    qty,
    price: formatDecimal(reading.labelPrice),
    currency: currencyUnit(),
    unit: reading.product.unit,
  });
}
