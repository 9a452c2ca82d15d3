import { memo } from 'react';
import type { StockedProduct } from '../api/records/catalogue.ts';
import { formatQuantity } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { Field, Input, type InputProps, Select } from '../ui/forms/fields.tsx';

// Fields of every document that moves goods, to and from a supplier or between outlets.

interface Offer {
  products: readonly StockedProduct[];
  withStock?: boolean;
}

export function ProductField({
  value,
  onChange,
  ...offer
}: Offer & { value: string; onChange: (productId: string) => void }) {
  return (
    <Field label={translate('Produit')} className="col-span-full">
      <Select value={value} onChange={({ target }) => onChange(target.value)}>
        <option value="">{translate('Choisir…')}</option>
        <ProductOptions {...offer} />
      </Select>
    </Field>
  );
}

/** Thousands of them on every line: they are not drawn again while a quantity is typed. */
const ProductOptions = memo(({ products, withStock }: Offer) =>
  products.map(({ productId, nameFr, sku, onHand }) => (
    <option key={productId} value={productId}>
      {`${nameFr} (${sku})${withStock ? ` — ${translate('en stock : {q}', { q: formatQuantity(onHand) })}` : ''}`}
    </option>
  )),
);

export function NoteField(input: InputProps) {
  return (
    <Field label={translate('Note')} hint={translate('Facultatif.')}>
      <Input dir="auto" {...input} />
    </Field>
  );
}
