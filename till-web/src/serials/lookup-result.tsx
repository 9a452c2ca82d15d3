/*
 * Draws the card for one unit found by its serial number: identity and status on top, three facts
 * about purchase, sale and warranty, then a table of its movements. The exported card spreads the
 * whole unit into each part, and each part picks the fields it needs, so nothing is fetched or
 * kept in state here. Status and event codes pass through the label tables before they reach the
 * screen. A missing record becomes a sentence or a dash, not an empty space.
 */
import type { SerialLookupResult } from '../api/records/stock.ts';
import { serialWord } from '../basket/serials.ts';
import { formatDateTime, formatReceiptDate } from '../format/dates.ts';
import { inOneLine } from '../format/in-one-line.ts';
import { saleNumber } from '../format/short-id.ts';
import { localizedName, markTranslatable, translate } from '../language/translate.ts';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { TableCard } from '../ui/lists/table-card.tsx';
import { Badge } from '../ui/notices.tsx';
import { Fact } from '../ui/values/facts.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';

/**
 * The card calls translate on the chosen entry while it is drawn. Translating here instead would
 * fix the text at the moment the module loads.
 */
const SERIAL_STATUS = markTranslatable({
  in_stock: 'En stock',
  sold: 'Vendu',
  in_transit: 'Envoyé vers un autre magasin',
  gone: 'Sorti du stock',
});
/**
 * Has the same keys as SERIAL_STATUS: a new status needs an entry in both, or its lookup gives
 * undefined. `as const` keeps each tone a literal type instead of a plain string.
 */
const STATUS_TONES = { in_stock: 'ok', sold: 'brand', in_transit: 'neutral', gone: 'neutral' } as const;

/**
 * Looked up by `event.kind`. The two sides of a transfer have labels of their own, so a unit that
 * left and came back shows both movements.
 */
const SERIAL_EVENT = markTranslatable({
  received: 'Reçu en stock',
  sold: 'Vendu',
  returned: 'Rendu par le client',
  transfer_out: 'Envoyé (transfert)',
  transfer_in: 'Reçu (transfert)',
  count_added: "Trouvé à l'inventaire",
  count_removed: "Manquant à l'inventaire",
  written_off: 'Perte ou casse',
  supplier_return: 'Rendu au fournisseur',
});

export function SerialResultCard({ unit }: { unit: SerialLookupResult }) {
  return (
    <TableCard
      title={
        <span className="wrap-anywhere max-w-full">
          {serialWord(unit.tracking)} <LeftToRight>{unit.serial}</LeftToRight>
        </span>
      }
      sub={
        <>
          <bdi>{localizedName(unit)}</bdi> · <LeftToRight>{unit.sku}</LeftToRight>
        </>
      }
      action={
        <div className="flex flex-wrap gap-2">
          {unit.imeiUnverified && <Badge tone="warn">{translate('IMEI non vérifié')}</Badge>}
          <Badge tone={STATUS_TONES[unit.status]}>{translate(SERIAL_STATUS[unit.status])}</Badge>
        </div>
      }
    >
      <dl className="grid gap-4 px-4 pb-4 sm:grid-cols-3">
        <Purchase {...unit} />
        <Sale {...unit} />
        <Warranty {...unit} />
      </dl>
      <History {...unit} />
    </TableCard>
  );
}

function Purchase({ purchase }: SerialLookupResult) {
  const label = translate('Achat');
  if (!purchase) {
    return (
      <Fact label={label}>
        {translate('Aucune réception enregistrée (arrivé par transfert ou inventaire).')}
      </Fact>
    );
  }
  const { businessDate, occurredAt, documentNumber, supplierName } = purchase;
  // The business date wins and is shown as a date; without one, the moment of the record is shown
  // with its time.
  const date = businessDate ? formatReceiptDate(businessDate) : formatDateTime(occurredAt);
  return (
    <Fact label={label} below={<bdi>{inOneLine([date, documentNumber])}</bdi>}>
      <bdi>{supplierName ?? translate('Fournisseur non précisé')}</bdi>
    </Fact>
  );
}

function Sale({ sale }: SerialLookupResult) {
  const label = translate('Vente');
  // Returning here lets the lines below read the sale without checks. A sale without a customer
  // name still shows its number and date.
  if (!sale) return <Fact label={label}>{translate('Pas vendu')}</Fact>;
  return (
    <Fact label={label} below={<bdi>{sale.customerName ?? translate('Client non indiqué')}</bdi>}>
      <LeftToRight>{inOneLine([saleNumber(sale), formatReceiptDate(sale.businessDate)])}</LeftToRight>
    </Fact>
  );
}

function Warranty({ warrantyEndsOn, warrantyStatus, status }: SerialLookupResult) {
  const label = translate('Garantie');
  // Without an end date, only a sold unit is said to have no warranty. With status `in_stock`, for
  // example, the answer is a dash.
  if (!warrantyEndsOn)
    return <Fact label={label}>{status === 'sold' ? translate('Sans garantie') : '—'}</Fact>;
  // Reached only with an end date. Any status other than `active` is shown as expired.
  const badge =
    warrantyStatus === 'active' ? (
      <Badge tone="ok">{translate('Sous garantie')}</Badge>
    ) : (
      <Badge tone="bad">{translate('Garantie expirée')}</Badge>
    );
  return (
    <Fact label={label} below={badge}>
      {translate("jusqu'au {date}", { date: formatReceiptDate(warrantyEndsOn) })}
    </Fact>
  );
}

/**
 * Rows keep the order in which the events arrive. The key joins time and kind, so different
 * movements recorded at the same moment stay apart. An event with no document, supplier or note
 * gets a dash.
 */
function History({ history }: SerialLookupResult) {
  return (
    <Table>
      <thead>
        <tr>
          <TableHeaderCell>{translate('Date')}</TableHeaderCell>
          <TableHeaderCell>{translate('Mouvement')}</TableHeaderCell>
          <TableHeaderCell>{translate('Document')}</TableHeaderCell>
        </tr>
      </thead>
      <tbody>
        {history.map((event) => (
          <TableRow key={`${event.occurredAt} ${event.kind}`}>
            <TableCell mono>{formatDateTime(event.occurredAt)}</TableCell>
            <TableCell>{translate(SERIAL_EVENT[event.kind])}</TableCell>
            <TableCell>
              <bdi>{inOneLine([event.documentNumber, event.supplierName, event.note]) || '—'}</bdi>
            </TableCell>
          </TableRow>
        ))}
      </tbody>
    </Table>
  );
}
