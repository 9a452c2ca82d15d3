import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { IconPlus, IconTrash } from '@tabler/icons-react';
import type { ExchangeQuote } from '../../api/records/returns.ts';
import { modifierPriceText } from '../../basket/options.ts';
import { serialWord } from '../../basket/serials.ts';
import { formatDecimal, formatSignedMoney } from '../../format/money.ts';
import { unitAbbreviation } from '../../format/units.ts';
import { withQuantitySuffix } from '../../kitchen-ticket/quantity-suffix.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { stepPieceQuantity } from '../../selling/ticket/lines/piece-quantity.ts';
import { QuantityStepper, SerialChips } from '../../selling/ticket/lines/quantity-controls.tsx';
import { Button } from '../../ui/buttons/button.tsx';
import { AmountInput } from '../../ui/forms/amount-input.tsx';
import { Money } from '../../ui/values/money.tsx';
import { LineTag } from '../../ui/values/tags.tsx';
import type { NewArticle } from './exchange-request.ts';

export function NewArticleRow({
  article,
  quote,
  onChange,
  onRemove,
  onAddSerial,
  onOptions,
}: {
  article: NewArticle;
  quote: ExchangeQuote | null;
  onChange: (article: NewArticle) => void;
  onRemove: () => void;
  onAddSerial: () => void;
  /** Only for an article that is made in several ways. */
  onOptions?: () => void;
}) {
  const { product, serials, modifiers } = article;
  const { labelPrice: _, ...unlabelled } = article;

  function removeSerial(serial: string): void {
    const left = (serials ?? []).filter((other) => other !== serial);
    if (left.length === 0) onRemove();
    else onChange({ ...article, serials: left, quantity: String(left.length) });
  }

  return (
    <li className="flex flex-wrap items-center justify-end gap-x-3 gap-y-2 py-3">
      <div className="min-w-40 grow basis-0">
        <p className="break-words font-semibold">
          <bdi>{localizedName(product)}</bdi>
        </p>
        <GroupPrice productId={product.productId} quote={quote} />
        {modifiers && modifiers.length > 0 && (
          <p className="text-ink-soft text-sm">
            {modifiers
              .map((modifier) => {
                const price = modifierPriceText(modifier);
                const name = withQuantitySuffix(localizedName(modifier), modifier);
                return price === null ? name : `${name} ${formatSignedMoney(price)}`;
              })
              .join(' · ')}
          </p>
        )}
        {serials && <SerialChips serials={serials} onRemove={removeSerial} />}
      </div>
      <div className="flex flex-wrap items-center justify-end gap-2">
        {onOptions && (
          <Button size="touch" onClick={onOptions}>
            {translate('Options')}
          </Button>
        )}
        {serials ? (
          <Button size="touch" onClick={onAddSerial}>
            <IconPlus aria-hidden size={18} />
            {serialWord(product.serialTracking)}
          </Button>
        ) : (
          <QuantityField article={article} onChange={(quantity) => onChange({ ...unlabelled, quantity })} />
        )}
        <Button
          variant="ghost"
          size="touch"
          className="px-0"
          aria-label={translate('Retirer')}
          onClick={onRemove}
        >
          <IconTrash aria-hidden size={20} />
        </Button>
      </div>
    </li>
  );
}

/** A price group has one price for each product, wherever it stands in the list. */
function GroupPrice({ productId, quote }: { productId: string; quote: ExchangeQuote | null }) {
  const priced = quote?.newLines?.find((line) => line.productId === productId);
  if (!quote?.priceGroup || !priced?.listUnitPrice) return null;
  return (
    <p className="flex flex-wrap items-center gap-x-2 text-sm">
      <Money value={priced.unitPrice} />
      <s aria-hidden className="text-ink-soft">
        <Money value={priced.listUnitPrice} currency={false} />
      </s>
      <span className="sr-only">
        {translate('au lieu de {price}', { price: formatDecimal(priced.listUnitPrice) })}
      </span>
      <LineTag>{translate('Tarif {name}', { name: quote.priceGroup.name })}</LineTag>
    </p>
  );
}

function QuantityField({
  article: { product, quantity },
  onChange,
}: {
  article: NewArticle;
  onChange: (quantity: string) => void;
}) {
  const field = (
    <AmountInput
      scale={QUANTITY_SCALE}
      aria-label={translate('Quantité — {name}', { name: localizedName(product) })}
      className="h-11 w-20 text-center"
      value={quantity}
      onChange={onChange}
    />
  );
  if (product.unit !== 'piece') {
    return (
      <span className="flex items-center gap-2">
        {field}
        {unitAbbreviation(product)}
      </span>
    );
  }
  const step = (by: 1 | -1) => onChange(stepPieceQuantity(quantity, by));
  return <QuantityStepper onStep={step}>{field}</QuantityStepper>;
}
