/*
 * Turns fetched shelf labels into A4 pages of equal cells, ready for the browser to print. The
 * chosen sheet gives the grid, each label is repeated for its copies, and the flat list of cards
 * is then cut into pages. A card shows the price only for the shelf kind, and draws its barcode
 * lower to make room for it. The page element is handed out through the ref, which the dialog's
 * print button uses as its paper.
 */
import type { RefObject } from 'react';
import type { ShelfLabel } from '../../api/records/stock.ts';
import { currencySign, currencySignMark } from '../../format/locale.ts';
import { formatDecimal } from '../../format/money.ts';
import { markTranslatable, translate } from '../../language/translate.ts';
import { usePrintArea } from '../../ui/print-area.ts';
import { Ean13Barcode } from './ean13-bars.tsx';

export type LabelKind = 'shelf' | 'barcode';

/**
 * Rows times height must stay within the 297 mm of the page: 8 × 37 gives 296, and 5 × 57 gives
 * 285. The keys are the values of the sheet select, and SheetKey follows them.
 */
export const LABEL_SHEETS = {
  'a4-3x8': { columns: 3, rows: 8, heightMm: 37, label: markTranslatable('A4 · 3 × 8 (70 × 37 mm)') },
  'a4-2x5': { columns: 2, rows: 5, heightMm: 57, label: markTranslatable('A4 · 2 × 5 (105 × 57 mm)') },
} as const;
export type SheetKey = keyof typeof LABEL_SHEETS;

/**
 * Halving what the rows leave over gives the top padding: 0.5 mm for the 3 × 8 sheet and 6 mm for
 * the 2 × 5 sheet.
 */
const A4_HEIGHT_MM = 297;
/**
 * A unit without an entry, such as piece, yields undefined, which React draws as nothing after the
 * price.
 */
const PER_UNIT: Readonly<Record<string, string>> = { kg: ' /kg', litre: ' /L' };

/** The sheets at their true size, the copies of one product side by side. This is what the browser prints. */
export function LabelSheets({
  ref,
  labels,
  copies,
  kind,
  sheet,
}: {
  ref: RefObject<HTMLDivElement | null>;
  labels: readonly ShelfLabel[];
  copies: number;
  kind: LabelKind;
  sheet: SheetKey;
}) {
  usePrintArea(ref, 'A4 labels');
  const { columns, rows, heightMm } = LABEL_SHEETS[sheet];
  // The copy number is part of the key because the same product stands in the list once per copy.
  const cards = labels.flatMap((label) =>
    [...Array(copies).keys()].map((copy) => (
      <LabelCard key={`${label.productId} ${copy}`} label={label} kind={kind} />
    )),
  );
  const perPage = columns * rows;
  // Holds the index of the first card of each page: 50 cards at 24 a page give 0, 24 and 48, and
  // the last page carries 2. With no labels there is no page.
  const starts = Array.from({ length: Math.ceil(cards.length / perPage) }, (_, page) => page * perPage);
  const grid = {
    gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
    gridAutoRows: `${heightMm}mm`,
    // Sticker sheets leave as much above their first row as below their last.
    paddingTop: `${(A4_HEIGHT_MM - rows * heightMm) / 2}mm`,
  };
  return (
    <div ref={ref} dir="ltr" className="w-[210mm] bg-paper text-[black]">
      {starts.map((start) => (
        <div key={start} className="grid not-last:break-after-page" style={grid}>
          {cards.slice(start, start + perPage)}
        </div>
      ))}
    </div>
  );
}

function LabelCard({ label, kind }: { label: ShelfLabel; kind: LabelKind }) {
  const { nameFr, nameAr, variant, unit, referencePrice, referenceUnit, barcode } = label;
  // Goods sold by kg or litre already show their price per unit, so just pieces get the reference
  // line, and just when a reference price is known.
  const hasReference = kind === 'shelf' && unit === 'piece' && referencePrice !== null;
  // The label cannot grow: with this much else on it, the name gets one line.
  const crowded = Boolean(nameAr && (variant || hasReference));
  return (
    <div className="flex flex-col items-center justify-center overflow-hidden border border-line border-dashed px-[3mm] text-center text-[9pt] leading-[1.15] *:max-w-full *:shrink-0">
      <p className={`font-bold ${crowded ? 'line-clamp-1' : 'line-clamp-2'}`}>{nameFr}</p>
      {nameAr && (
        <p dir="rtl" lang="ar" className="line-clamp-1 leading-[1.35]">
          {nameAr}
        </p>
      )}
      {variant && <p className="line-clamp-1 text-[7.5pt]">{variant}</p>}
      {kind === 'shelf' && (
        <p className="numeric whitespace-nowrap">
          <span className="font-bold text-[18pt] leading-none">{formatDecimal(label.unitPrice)}</span>{' '}
          {currencySignMark()}
          {PER_UNIT[unit]}
          {label.beforeTax && ` ${translate('HT')}`}
        </p>
      )}
      {hasReference && (
        <p dir="auto" className="text-center! text-[7.5pt]">
          {translate('soit {price} {currency} / {unit}', {
            price: formatDecimal(referencePrice),
            currency: currencySign(),
            unit: referenceUnit ?? '',
          })}
        </p>
      )}
      <div className="mt-0.5 flex w-[42mm] justify-center">
        {barcode ? (
          <Ean13Barcode code={barcode} height={kind === 'shelf' ? 26 : 40} />
        ) : (
          <span className="numeric text-xs">{label.sku}</span>
        )}
      </div>
    </div>
  );
}
