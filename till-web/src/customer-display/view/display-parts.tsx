/*
 * Small building blocks shared by the display's screens: amounts, pictures and product names. Each
 * reads what it needs from LookContext, so callers pass only the value itself. Amounts stay
 * strings all the way to formatting, and the currency decides how many decimals they get.
 */
import { moneyScale } from '@kavru/domain/money';
import { IconShoppingBag } from '@tabler/icons-react';
import { use, useEffect, useState } from 'react';
import type { DisplayProduct } from '../../api/records/customer-display.ts';
import { currencyTexts } from '../../format/currency-texts.ts';
import { formatDecimal } from '../../format/money.ts';
import { LookContext } from './display-look.ts';

/**
 * The span is fixed to left-to-right so that digits, sign and mark keep their order inside Arabic
 * text.
 */
export function Amount({ value, withMark = false }: { value: string; withMark?: boolean }) {
  const { currency } = use(LookContext);
  return (
    <span dir="ltr" className="numeric whitespace-nowrap">
      {formatDecimal(value, moneyScale(currency))}
      {withMark && (
        <span className="font-semibold text-[max(1rem,0.3em)]"> {currencyTexts(currency, 'fr').unit}</span>
      )}
    </span>
  );
}

/** As large as its box allows: a price of seven digits must fit as well as one of two. */
export function LargeAmount({ value }: { value: string }) {
  // The size shrinks with the length of the unformatted string, and the extra 2.5 leaves room for
  // what the mark and the formatting add. '12.50' counts 7.5 places and gives about 19cqw;
  // '1234567.00' counts 12.5 and gives 11.6cqw. The 6.5rem cap keeps short amounts from growing
  // without end.
  const places = value.length + 2.5;
  return (
    <div className="@container">
      <p className="font-extrabold leading-tight" style={{ fontSize: `min(6.5rem, ${145 / places}cqw)` }}>
        <Amount value={value} withMark />
      </p>
    </div>
  );
}

/** A quiet icon stands in its place until the picture is there, and for good when it cannot be shown. */
export function Picture({ url, className }: { url: string | null; className: string }) {
  const { resolveImage } = use(LookContext);
  const [resolved, setResolved] = useState<{ url: string; source: string | null } | null>(null);
  // Holds the address that failed and not a flag, so the next address gets its own try without a
  // reset.
  const [broken, setBroken] = useState<string | null>(null);

  useEffect(() => {
    if (!url || !resolveImage) return;
    // Cleared when the address changes or the picture goes away, so a slow answer for an earlier
    // product cannot replace the current one.
    let wanted = true;
    void resolveImage(url).then((source) => wanted && setResolved({ url, source }));
    return () => {
      wanted = false;
    };
  }, [url, resolveImage]);

  // With a resolver, the result counts only if it belongs to the current address; until then the
  // icon shows instead of the previous product's picture.
  const source = resolveImage ? resolved?.url === url && resolved.source : url;
  return (
    <div
      className={`relative grid place-items-center overflow-hidden rounded-panel bg-on-night/10 ${className}`}
    >
      {source && broken !== url ? (
        <img
          src={source}
          alt=""
          className="absolute inset-0 size-full object-cover"
          onError={() => setBroken(url)}
        />
      ) : (
        <IconShoppingBag aria-hidden stroke={1.25} className="absolute size-2/5 text-on-night-soft" />
      )}
    </div>
  );
}

export function ProductName({ product: { name, nameAr } }: { product: DisplayProduct }) {
  const { second } = use(LookContext);
  return (
    <>
      <p dir="auto" className="wrap-anywhere line-clamp-2 font-bold text-2xl">
        {name}
      </p>
      {second === 'ar' && nameAr && (
        <p lang="ar" className="line-clamp-1 text-on-night-soft text-xl leading-normal">
          <bdi dir="rtl">{nameAr}</bdi>
        </p>
      )}
    </>
  );
}
