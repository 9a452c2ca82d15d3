import { useId } from 'react';
import { useApiData } from '../api/api-data.ts';
import { tillApi } from '../api/calls/till-api.ts';
import { translate } from '../language/translate.ts';
import { CheckField } from '../ui/forms/fields.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';

interface Choice {
  chosen: readonly string[];
  onChange: (serials: string[]) => void;
}

/** Tells which units of an article are meant: those in stock, or exactly the given ones. */
export function InStockSerialPicker({
  productId,
  units,
  ...choice
}: Choice & {
  productId: string;
  /** For example the units that were sold on one line. Without them the stock is asked. */
  units?: readonly string[] | undefined;
}) {
  return units ? <UnitBoxes units={units} {...choice} /> : <UnitsInStock productId={productId} {...choice} />;
}

function UnitsInStock({ productId, ...choice }: Choice & { productId: string }) {
  const { data, loading } = useApiData(() => serialsInStock(productId), [productId]);
  return data && !loading ? <UnitBoxes units={data} {...choice} /> : null;
}

function UnitBoxes({ units, chosen, onChange }: Choice & { units: readonly string[] }) {
  const titleId = useId();
  if (units.length === 0) {
    return <p className="text-ink-soft text-sm">{translate('Aucun numéro en stock pour ce produit.')}</p>;
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset's legend does not line up with the fields beside it.
    <div role="group" aria-labelledby={titleId}>
      <p id={titleId} className="mb-1 font-semibold text-sm">
        {translate('Numéros concernés ({n} choisi(s))', { n: chosen.length })}
      </p>
      <div className="max-h-60 overflow-y-auto overscroll-contain rounded-key border border-line px-3">
        {units.map((serial) => (
          <CheckField
            key={serial}
            checked={chosen.includes(serial)}
            onChange={({ target }) =>
              onChange(target.checked ? [...chosen, serial] : chosen.filter((other) => other !== serial))
            }
          >
            <LeftToRight>{serial}</LeftToRight>
          </CheckField>
        ))}
      </div>
    </div>
  );
}

/** A stock that cannot be read offers nothing, like an empty one. */
async function serialsInStock(productId: string): Promise<string[]> {
  const { serials } = await tillApi.productSerials(productId).catch(() => ({ serials: [] }));
  return serials.map(({ serial }) => serial);
}
