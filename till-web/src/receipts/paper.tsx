import { type ReactNode, useRef } from 'react';
import type { DocumentCopy, StoreHeader, VatAmount } from '../api/records/documents.ts';
import { formatShopDateTime } from '../format/dates.ts';
import { storeIdLines } from '../format/identity-numbers.ts';
import { currencyCode, currencyName, currentLocale } from '../format/locale.ts';
import { formatQuantity } from '../format/money.ts';
import { bilingualLabel, currentLanguage, translate } from '../language/translate.ts';
import { type PaperRef, usePrintArea } from '../ui/print-area.ts';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { Money } from '../ui/values/money.tsx';

/**
 * A document as it comes out of the receipt printer: as wide on screen as on paper. The browser prints it too, without
 * the edge that makes it look like paper on the screen.
 */
export function Paper({
  ref,
  label,
  paperWidth = 80,
  className = '',
  children,
}: {
  /** For the button that prints it. */
  ref?: PaperRef | undefined;
  /** What screen readers call the document. */
  label: string;
  paperWidth?: number | undefined;
  className?: string | undefined;
  children: ReactNode;
}) {
  const own = useRef<HTMLElement>(null);
  const paper = ref ?? own;
  // Receipt printers take one of two rolls.
  const rollMm = paperWidth === 80 ? 80 : 58;
  usePrintArea(paper, { rollMm });
  return (
    <section
      ref={paper}
      aria-label={label}
      className={`torn-edge max-w-full break-words bg-paper px-[2mm] pt-4 text-xs in-[#print-sheet]:mask-none in-[#print-sheet]:p-0 ${className}`}
      style={{ width: `${rollMm}mm` }}
    >
      {children}
    </section>
  );
}

/** Shows a long document in a place of its own to scroll. */
export function PaperTray({
  className = 'max-h-[60vh]',
  children,
}: {
  className?: string;
  children: ReactNode;
}) {
  return (
    <div
      className={`flex flex-wrap items-start justify-center gap-4 overflow-y-auto overscroll-contain rounded-panel border border-line bg-counter p-3 ${className}`}
    >
      {children}
    </div>
  );
}

export function Rule() {
  return <div aria-hidden className="my-2 border-ink border-t border-dashed" />;
}

/** A label and what belongs to it, each at its edge of the paper. */
function Row({
  value,
  className = '',
  children,
}: {
  value: ReactNode;
  className?: string;
  children: ReactNode;
}) {
  return (
    <div className={`flex items-baseline justify-between gap-x-2 ${className}`}>
      <span className="min-w-0">{children}</span>
      <span className="numeric shrink-0">{value}</span>
    </div>
  );
}

export function AmountRow({
  amount,
  className,
  children,
}: {
  amount: string;
  className?: string;
  children: ReactNode;
}) {
  return (
    <Row value={<Amount value={amount} />} {...(className && { className })}>
      {children}
    </Row>
  );
}

/** Receipts name their currency once, at the foot, and not beside every figure. */
export function Amount({ value }: { value: string }) {
  return <Money value={value} currency={false} />;
}

/** The shop at the head of its documents, and below it what kind of document this is. */
export function PaperHead({
  store,
  copy,
  children,
}: {
  store: StoreHeader;
  copy: DocumentCopy;
  children: ReactNode;
}) {
  return (
    <header className="text-center">
      <p className="font-bold text-lg">
        <bdi>{store.name}</bdi>
      </p>
      <StoreAddress store={store} />
      {children}
      {copy === 'duplicate' && <p className="font-bold">{bilingualLabel('DUPLICATA', 'نسخة')}</p>}
    </header>
  );
}

/** What stands under the shop's name: address, telephone and identity numbers. */
export function StoreAddress({ store }: { store: StoreHeader }) {
  const ids = storeIdLines(store, currentLocale().pack, currentLanguage());
  return (
    <>
      {store.address && (
        <p>
          <bdi>{store.address}</bdi>
        </p>
      )}
      {store.phone && (
        <p>
          {translate('Tél.')} <LeftToRight>{store.phone}</LeftToRight>
        </p>
      )}
      {ids.length > 0 && <p>{ids.join(' / ')}</p>}
    </>
  );
}

/** The document's number, and when it was posted by the clock of the shop. */
export function NumberAndDate({
  number,
  posted,
}: {
  number: string;
  posted: { postedAt: string; timeZone?: string; utcOffsetMinutes?: number };
}) {
  const { postedAt, timeZone, utcOffsetMinutes } = posted;
  return (
    <Row
      className="flex-wrap whitespace-nowrap"
      value={<LeftToRight>{formatShopDateTime(postedAt, timeZone, utcOffsetMinutes)}</LeftToRight>}
    >
      {translate('N°')} <LeftToRight>{number}</LeftToRight>
    </Row>
  );
}

export function TaxRows({ subtotal, vatByRate }: { subtotal: string; vatByRate: readonly VatAmount[] }) {
  return (
    <>
      <AmountRow amount={subtotal}>{translate('Total HT')}</AmountRow>
      {vatByRate.map(({ ratePercent, base, tax }) => (
        <AmountRow key={ratePercent} amount={tax}>
          {translate('TVA')} {formatQuantity(ratePercent)} % ({translate('base')} <Amount value={base} />)
        </AmountRow>
      ))}
    </>
  );
}

export function BigTotal({ amount, children }: { amount: string; children: ReactNode }) {
  return (
    <AmountRow amount={amount} className="font-bold text-lg">
      {children}
    </AmountRow>
  );
}

export function CurrencyNote() {
  return (
    <p>
      {translate('Montants en {currency} ({code})', { currency: currencyName(true), code: currencyCode() })}
    </p>
  );
}
