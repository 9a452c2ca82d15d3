/*
 * Lays out a whole sales document as one sheet, for the screen and for A4 paper. From top to
 * bottom come the seller and the heading, the buyer, the lines, the totals with the closing
 * sentence, the mentions, and the ending with its signature box. Below the lines, nested blocks
 * that resist page breaks decide what stays together, so moving one out of its wrapper changes the
 * printed pages. Small helpers drop absent values, so that optional fields leave neither a
 * separator nor an empty paragraph.
 */
import type { ReactNode } from 'react';
import type { DocumentAnswer, SalesDocument, Seller } from '../api/records/documents.ts';
import { formatReceiptDate } from '../format/dates.ts';
import { buyerIdLines, storeIdLinesAll } from '../format/identity-numbers.ts';
import { currencyName, useLocale } from '../format/locale.ts';
import { formatDecimal, NO_AMOUNT } from '../format/money.ts';
import {
  currentLanguage,
  leftToRight,
  markTranslatable,
  ownDirection,
  textDirection,
  translate,
} from '../language/translate.ts';
import { type PaperRef, usePrintArea } from '../ui/print-area.ts';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { DocumentLines, DocumentTotals } from './document-lines.tsx';
import {
  buyerHeading,
  demoNoticeOf,
  documentPaymentText,
  kindText,
  showsPrices,
  totalInWords,
} from './document-texts.ts';

/**
 * There is no label for the state not_required, so Mentions rules it out before it looks one up
 * here.
 */
const FISCAL_STATE_LABELS = markTranslatable({
  issued: "Déclaré à l'administration fiscale",
  pending: "Déclaration à l'administration fiscale en attente",
  rejected: "Déclaration rejetée par l'administration fiscale",
});

/** The law asks for them in French, whatever the language of the rest. */
const CLOSING_WORDS = {
  invoice: 'Arrêtée la présente facture à la somme de :',
  quote: 'Arrêté le présent devis à la somme de :',
};

/** An invoice, quote or delivery note as the A4 sheet that is printed. Where there is less room it is shown smaller. */
export function SalesDocumentView({
  ref,
  document,
  seller,
  zoom = 1,
}: DocumentAnswer & { ref: PaperRef; zoom?: number }) {
  // The same ref is set on the section below, which makes the sheet itself the area to print.
  usePrintArea(ref, 'A4');
  const demoNotice = demoNoticeOf(document);
  // The zoom is meant for the screen. On paper the important print rule brings it back to 1, which
  // an inline style could not resist, and the width, padding and shadow of the sheet on screen are
  // dropped as well.
  return (
    <section
      ref={ref}
      aria-label={`${kindText(document)} ${document.number}`}
      dir={textDirection()}
      style={{ zoom }}
      className="relative mx-auto not-print:min-h-[297mm] not-print:w-[210mm] space-y-4 break-words bg-paper not-print:p-[12mm] text-[10pt] leading-snug print:px-px not-print:shadow-key [print-color-adjust:exact] print:[zoom:1]!"
    >
      {document.status === 'void' && (
        // What is fixed is printed on every page.
        <div
          aria-hidden
          className="pointer-events-none absolute inset-x-0 top-0 m-0 grid h-[297mm] place-items-center overflow-hidden print:fixed print:h-full"
        >
          <span className="-rotate-30 font-bold text-[80pt] text-bad/15">{translate('ANNULÉE')}</span>
        </div>
      )}
      {demoNotice && (
        <p dir="auto" className="whitespace-pre-line border-2 border-ink p-2 font-bold">
          {demoNotice}
        </p>
      )}
      <header className="flex justify-between gap-8 border-ink border-b-2 pb-4">
        <SellerBlock seller={seller} />
        <Heading document={document} />
      </header>
      <BuyerBox document={document} />
      <DocumentLines document={document} />
      {/* What is signed stands on the page of the signature: the totals, and at least the last line. */}
      <div className="break-before-avoid break-inside-avoid space-y-4">
        {showsPrices(document) && (
          <div className="break-inside-avoid space-y-4">
            <DocumentTotals document={document} />
            <ClosingSentence document={document} />
          </div>
        )}
        <Mentions document={document} />
        <Ending document={document} seller={seller} />
      </div>
    </section>
  );
}

/**
 * Null, undefined and empty pieces are skipped together with their separator. When nothing is left
 * the result is an empty text, which IdLine relies on to draw no paragraph.
 */
const present = (pieces: readonly (string | null | undefined)[], between: string) =>
  pieces.filter(Boolean).join(between);

/** What people typed: it keeps its lines, and reads in its own direction. */
function Typed({ className = '', children }: { className?: string; children: string | null | undefined }) {
  // Without text there is no paragraph at all, so callers can pass an optional field untested and
  // no empty gap is left between its neighbours.
  return children ? (
    <p dir="auto" className={`whitespace-pre-line ${className}`}>
      {children}
    </p>
  ) : null;
}

/**
 * The label is drawn even when nothing follows it, so callers test an optional value before they
 * use this.
 */
function Labelled({ label, children }: { label: string; children: ReactNode }) {
  return (
    <p>
      {label} : {children}
    </p>
  );
}

/**
 * The legal name leads, and the shop name follows when it is a different one. With "Épicerie Atlas
 * SARL" and "Atlas" both are shown; without a legal name the shop name takes the first line and is
 * not repeated.
 */
function SellerBlock({ seller }: { seller: Seller }) {
  const { pack } = useLocale();
  const { legalName, name, phone, patente, cnss } = seller;
  // Identifiers that are not filled in stay in this list as falsy entries, and IdLine removes
  // them.
  const ids = [
    ...storeIdLinesAll(seller, pack, currentLanguage()),
    patente && `${translate('Patente')} ${patente}`,
    cnss && `${translate('CNSS')} ${cnss}`,
  ];
  return (
    <div className="min-w-0">
      <Typed className="font-bold text-[14pt]">{legalName ?? name}</Typed>
      {legalName && legalName !== name && <Typed>{name}</Typed>}
      <Typed>{seller.address}</Typed>
      {phone && (
        <p>
          {translate('Tél.')} <LeftToRight>{phone}</LeftToRight>
        </p>
      )}
      <IdLine className="mt-1 text-[0.9em]" ids={ids} />
    </div>
  );
}

/** No number is parted from its name. */
function IdLine({ ids, className = '' }: { ids: readonly (string | null)[]; className?: string }) {
  // Spaces inside an identifier become no-break spaces, while those around the dots stay ordinary,
  // so a long line wraps between two identifiers. Each one is also given its own direction, which
  // keeps its digits and letters in order beside the others.
  const line = present(
    ids.map((id) => id && ownDirection(id.replaceAll(' ', '\u00a0'))),
    ' · ',
  );
  return line ? <p className={className}>{line}</p> : null;
}

function Heading({ document }: { document: SalesDocument }) {
  // An invoice or note may cover several sales. One without a receipt number still takes its place
  // in the list, shown as NO_AMOUNT, so the entries match the sales in number.
  const { number, businessDate, validUntil, sales } = document;
  return (
    <div className="max-w-1/2 shrink-0 text-end">
      <p className="font-bold text-[20pt] uppercase leading-tight">{kindText(document)}</p>
      <p className="mb-1 font-bold text-[12pt]">
        <LeftToRight>{number}</LeftToRight>
      </p>
      <Labelled label={translate('Date')}>{formatReceiptDate(businessDate)}</Labelled>
      {validUntil && (
        <Labelled label={translate("Valable jusqu'au")}>{formatReceiptDate(validUntil)}</Labelled>
      )}
      {sales.length > 0 && (
        <Labelled label={translate('Ticket(s)')}>
          <LeftToRight>{sales.map(({ receiptNumber }) => receiptNumber ?? NO_AMOUNT).join(', ')}</LeftToRight>
        </Labelled>
      )}
    </div>
  );
}

function BuyerBox({ document }: { document: SalesDocument }) {
  const { pack } = useLocale();
  const { buyer } = document;
  const ids = buyerIdLines(buyer, pack, currentLanguage());
  // A name, an address or one identifier is enough for the box to appear. A telephone number alone
  // is not, so it is then left off the sheet.
  if (!buyer.name && !buyer.address && ids.length === 0) return null;
  return (
    <div className="ms-auto w-1/2 rounded-key border border-line-strong p-3">
      <p className="text-[0.85em] text-ink-soft uppercase">{buyerHeading(document)}</p>
      <Typed className="font-bold text-[12pt]">{buyer.name}</Typed>
      <Typed>{buyer.address}</Typed>
      {buyer.phone && (
        <p>
          <LeftToRight>{buyer.phone}</LeftToRight>
        </p>
      )}
      <IdLine ids={ids} />
    </div>
  );
}

/**
 * The amount in words is worked out before the kind is looked at, but a delivery note never shows
 * it, even with prices.
 */
function ClosingSentence({ document: { kind, total } }: { document: SalesDocument }) {
  const words = totalInWords(total);
  // Ruling out delivery notes also leaves just the two kinds that CLOSING_WORDS has. A total
  // without words drops this sentence, and the rest of the sheet is printed as usual.
  if (kind === 'delivery_note' || words === null) return null;
  // Direction and language are fixed because the section around takes its direction from the
  // current language, and this French sentence would otherwise be set as right-to-left text.
  return (
    <p dir="ltr" lang="fr">
      {CLOSING_WORDS[kind]} <strong>{words} TTC.</strong>
    </p>
  );
}

/**
 * Each mention depends on its own condition. When none applies the block has no content, and
 * empty:hidden takes it out of the layout, along with the space it would need.
 */
function Mentions({ document }: { document: SalesDocument }) {
  // Payments are listed for invoices only. Their amounts are added here in brackets, because
  // documentPaymentText gives the method and its details without them.
  const { kind, status, payments, fiscal, voidReason } = document;
  return (
    <div className="space-y-2 empty:hidden">
      {kind === 'invoice' && payments.length > 0 && (
        <Labelled label={translate('Mode de paiement')}>
          {payments
            .map(
              (payment) => `${documentPaymentText(payment)} (${leftToRight(formatDecimal(payment.amount))})`,
            )
            .join(' — ')}
        </Labelled>
      )}
      {kind === 'quote' && (
        <p>
          {translate(
            "Prix en {currency} TTC, valables jusqu'à la date indiquée, sous réserve de disponibilité du stock.",
            { currency: currencyName(true) },
          )}
        </p>
      )}
      <Typed>{document.note}</Typed>
      {fiscal && fiscal.state !== 'not_required' && (
        <p>{present([translate(FISCAL_STATE_LABELS[fiscal.state]), fiscal.reference], ' · ')}</p>
      )}
      {status === 'void' && (
        <p className="font-bold text-bad">{present([translate('Document annulé'), voidReason], ' : ')}</p>
      )}
    </div>
  );
}

/**
 * A delivery note is signed by the person who receives the goods, so the box asks for name, date
 * and signature, and the bank details are left out. The other kinds leave the box for the stamp
 * and signature of the seller.
 */
function Ending({ document: { kind }, seller }: DocumentAnswer) {
  const { legalName, name, capital, address, bankDetails } = seller;
  const delivery = kind === 'delivery_note';
  // In the footer each piece is tested before it is given a direction, so an absent capital or
  // address stays falsy and is dropped by the join.
  return (
    <div className="break-before-avoid break-inside-avoid">
      <div className="flex items-start justify-between gap-8">
        <div className="min-w-0 space-y-2">
          {!delivery && bankDetails && (
            <Labelled label={translate('Coordonnées bancaires')}>
              <LeftToRight>{bankDetails}</LeftToRight>
            </Labelled>
          )}
          <Typed className="text-ink-soft">{seller.footer}</Typed>
        </div>
        <p className="h-[28mm] w-[65mm] shrink-0 rounded-key border border-line-strong border-dashed p-2 text-[0.85em] text-ink-soft">
          {delivery ? translate('Reçu par (nom, date et signature)') : translate('Cachet et signature')}
        </p>
      </div>
      <footer className="mt-6 border-line border-t pt-2 text-center text-[0.85em] text-ink-soft">
        {present(
          [legalName ?? name, capital && `${translate('Capital')} ${leftToRight(capital)}`, address].map(
            (piece) => piece && ownDirection(piece),
          ),
          ' — ',
        )}
      </footer>
    </div>
  );
}
