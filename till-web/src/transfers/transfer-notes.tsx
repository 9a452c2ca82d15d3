/*
 * Lays out the two printable papers of a transfer: the note for the whole transfer and the note
 * for a single receipt. Both turn their data into rows for the same goods table and put it, with
 * places and remarks, into a shared A4 sheet inside a modal. That sheet adds the shop name, the
 * number, the signature boxes and the print button. The text about damaged goods is also exported,
 * so that a list of receipts can word it the same way.
 */
import { type ReactNode, useRef } from 'react';
import type { Destinations, Transfer, TransferLine, TransferReceipt } from '../api/calls/transfers-api.ts';
import { useSession } from '../api/session.ts';
import { formatShopDateTime } from '../format/dates.ts';
import { currencyUnit } from '../format/locale.ts';
import { formatDecimal, isZeroDecimal } from '../format/money.ts';
import { shortId } from '../format/short-id.ts';
import { leftToRight, translate } from '../language/translate.ts';
import { Quantity } from '../stock/stock-cells.tsx';
import { Button } from '../ui/buttons/button.tsx';
import { PrintButton } from '../ui/buttons/print-button.tsx';
import { Modal } from '../ui/dialogs/dialogs.tsx';
import { usePrintArea } from '../ui/print-area.ts';
import { Fact, Facts } from '../ui/values/facts.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { endsOf, placeLabel } from './places.ts';

/** To be filled in by hand. */
const BLANK = '______';

/**
 * Both notes need the destinations as well as the transfer, because the names of the two ends are
 * looked up there.
 */
interface NoteProps {
  transfer: Transfer;
  destinations: Destinations;
  onClose: () => void;
}

/** The paper that travels with the goods. */
export function TransferNote({ transfer, destinations, onClose }: NoteProps) {
  // The time zone comes from the session's locale and is passed on for formatting, so the printed
  // time doesn't rest on the zone of the device. A transfer without a sending time is labelled as
  // a draft instead. In the goods table below, each line serves as its own sent line, and
  // quantities not yet received become blanks to write on.
  const { timeZone } = useSession().me.locale;
  const { from, to } = endsOf(destinations, transfer);
  return (
    <NoteSheet
      title={translate('Bon de transfert')}
      number={transfer.number}
      sub={transfer.sentAt ? formatShopDateTime(transfer.sentAt, timeZone) : translate('Brouillon')}
      signedFirstBy={translate('Expédié par (nom, signature)')}
      onClose={onClose}
    >
      <Facts>
        <Fact label={translate('place::Depuis')}>{from}</Fact>
        <Fact label={translate('Vers')}>{to}</Fact>
      </Facts>
      <Goods
        receivedTitle={translate('Reçu')}
        rows={transfer.lines.map((line) => ({ ...line, sent: line }))}
      />
      <Remark label={translate('Note')} text={transfer.note} />
    </NoteSheet>
  );
}

/** The paper of one arrival. Its `position` among the transfer's receipts counts from 1. */
export function TransferReceiptNote({
  transfer,
  destinations,
  receipt,
  position,
  onClose,
}: NoteProps & { receipt: TransferReceipt; position: number }) {
  // Prints the moment of this receipt in the session's time zone, not the moment when the transfer
  // as a whole was received.
  const { timeZone } = useSession().me.locale;
  const { from, to } = endsOf(destinations, transfer);
  // Either id may be missing. Without a register the place becomes a dash, and a device id is
  // still added after it when there is one. The register is looked up under the receiving outlet,
  // since that is where the goods arrive.
  const { registerId, deviceId } = receipt;
  // Null when nothing was damaged, which leaves out the closing paragraph. The rows above it take
  // received and damaged quantities from the receipt, but the sent quantity, name and lot from the
  // transfer line with the same id. If 10 were sent and this receipt took 4, the row shows 10 and
  // 4.
  const damage = damageText(receipt);
  return (
    <NoteSheet
      title={translate('Bon de réception de transfert')}
      number={transfer.number}
      sub={translate('Réception {n} sur {m}', { n: position, m: transfer.receipts.length })}
      signedFirstBy={translate('Livré par (nom, signature)')}
      onClose={onClose}
    >
      <Facts>
        <Fact label={translate('place::Depuis')}>{from}</Fact>
        <Fact label={translate('Vers')}>{to}</Fact>
        <Fact label={translate('Reçu le')}>{formatShopDateTime(receipt.receivedAt, timeZone)}</Fact>
        <Fact label={translate('Réceptionné par')}>
          {registerId ? placeLabel(destinations, transfer.toOutletId, registerId) : '—'}
          {deviceId && ` · ${translate('poste {id}', { id: shortId(deviceId) })}`}
        </Fact>
      </Facts>
      <p>
        {receipt.final
          ? translate('Réception finale')
          : translate('Réception partielle : le reste restait en transit.')}
      </p>
      <Goods
        receivedTitle={translate('Reçu en bon état')}
        rows={receipt.lines.map((line) => ({
          ...line,
          sent: transfer.lines.find(({ lineId }) => lineId === line.lineId),
        }))}
      />
      <Remark label={translate('Motif des écarts')} text={receipt.reason} />
      <Remark label={translate('Note')} text={receipt.note} />
      {damage && <p className="break-before-avoid">{damage}</p>}
    </NoteSheet>
  );
}

/** What the damaged goods of a receipt were worth; `null` when there were none. */
export function damageText({ damagedValue }: TransferReceipt): string | null {
  // The value is a decimal string, and even "0" is truthy, so it has to be tested as a number.
  // Returning null lets callers drop the text with a plain truth check.
  if (isZeroDecimal(damagedValue)) return null;
  return translate('abîmé : {v} {currency}', {
    v: leftToRight(formatDecimal(damagedValue)),
    currency: currencyUnit(),
  });
}

/**
 * The frame around both papers. The caller names the first signature box, for the sender or for
 * the person who delivers; the second box is for the receiver on both papers.
 */
function NoteSheet({
  title,
  number,
  sub,
  signedFirstBy,
  onClose,
  children,
}: {
  title: string;
  number: string;
  sub: string;
  signedFirstBy: string;
  onClose: () => void;
  children: ReactNode;
}) {
  const { store } = useSession().me;
  // The article, the print area and the print button share this ref. It has to stay on the
  // article, so that the modal's own title and buttons are not part of the element handed over for
  // printing.
  const sheet = useRef<HTMLElement>(null);
  usePrintArea(sheet, 'A4');
  return (
    <Modal
      width={800}
      title={title}
      onClose={onClose}
      footer={
        <>
          <Button size="touch" variant="ghost" onClick={onClose}>
            {translate('Fermer')}
          </Button>
          <PrintButton paper={sheet} size="touch" variant="primary">
            {translate('Imprimer (A4)')}
          </PrintButton>
        </>
      }
    >
      <article
        ref={sheet}
        className="space-y-4 bg-white text-black text-sm not-print:sm:border not-print:sm:border-line not-print:sm:p-8"
      >
        <header className="flex items-end justify-between gap-4 border-black border-b-2 pb-3">
          <div className="min-w-0 break-words">
            <p>
              <bdi>{store.name}</bdi>
            </p>
            <p className="font-bold text-xl">{title}</p>
          </div>
          <div className="shrink-0 text-end">
            <LeftToRight className="font-bold text-xl">{number}</LeftToRight>
            <p>{sub}</p>
          </div>
        </header>
        {children}
        <div className="grid break-before-avoid break-inside-avoid grid-cols-2 gap-4 px-px pt-4">
          <p className="h-28 border border-black p-2 text-xs">{signedFirstBy}</p>
          <p className="h-28 border border-black p-2 text-xs">{translate('Reçu par (nom, signature)')}</p>
        </div>
      </article>
    </Modal>
  );
}

/**
 * The received and damaged quantities are those of the paper being printed, which may cover the
 * whole transfer or one receipt. They are therefore kept apart from the sent line.
 */
interface GoodsRow extends Pick<TransferLine, 'lineId' | 'quantityReceived' | 'quantityDamaged'> {
  /**
   * Undefined when a receipt line matches no line of the transfer. The row is still printed, with
   * a short form of the line id as its name and the sent quantity left empty.
   */
  sent: TransferLine | undefined;
}

function Goods({ rows, receivedTitle }: { rows: readonly GoodsRow[]; receivedTitle: string }) {
  // Only null gives a blank. A quantity of "0" was counted and is printed as a figure, so nobody
  // fills it in again by hand.
  const counted = (quantity: string | null) => (quantity === null ? BLANK : <Quantity value={quantity} />);
  return (
    <table className="w-full border-collapse not-print:max-sm:text-xs [&_:is(td,th)]:px-1 [&_:is(td,th)]:py-2">
      <thead>
        <tr className="border-black border-b">
          <th className="text-start">{translate('Produit')}</th>
          <th className="text-start">{translate('Lot')}</th>
          <th className="text-end">{translate('Envoyé')}</th>
          <th className="text-end">{receivedTitle}</th>
          <th className="text-end">{translate('Abîmé')}</th>
        </tr>
      </thead>
      <tbody>
        {rows.map(({ lineId, sent, quantityReceived, quantityDamaged }) => (
          <tr key={lineId} className="break-inside-avoid border-line-strong border-b">
            <td className="wrap-anywhere">
              <bdi>{sent?.nameFr ?? sent?.productId ?? shortId(lineId)}</bdi>{' '}
              <LeftToRight className="text-ink-soft text-xs">{sent?.sku}</LeftToRight>
            </td>
            <td>
              <LeftToRight>{sent?.lotNumber}</LeftToRight>
            </td>
            <td className="text-end">{sent && <Quantity value={sent.quantity} />}</td>
            <td className="text-end">{counted(quantityReceived)}</td>
            <td className="text-end">{counted(quantityDamaged)}</td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}

/**
 * A null or empty text draws nothing, label included, so callers pass optional notes without
 * checking them first.
 */
function Remark({ label, text }: { label: string; text: string | null }) {
  return (
    text && (
      <p className="break-before-avoid break-words">
        <b>{label}</b> : <bdi>{text}</bdi>
      </p>
    )
  );
}
