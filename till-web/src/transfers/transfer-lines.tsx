/*
 * Draws the lines of one transfer as a table, with the total value at sending cost below it. The
 * table works out a name for each line and whether goods are still awaited, and hands both to the
 * row. The row marks lines that differ from what was sent and shows lot, quantities and value.
 * Shortages and surpluses come from one small component that each row uses twice, once under the
 * name for narrow screens and once in its own column.
 */
import type { Transfer, TransferLine } from '../api/calls/transfers-api.ts';
import type { StockedProduct } from '../api/records/catalogue.ts';
import { formatQuantity, isZeroDecimal, NO_AMOUNT } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { NameAndSku, Quantity } from '../stock/stock-cells.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { FigureRow } from '../ui/values/figures.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { Money } from '../ui/values/money.tsx';

/** What was sent of each product, and what became of it. */
export function TransferLines({
  transfer,
  products,
}: {
  transfer: Transfer;
  products: readonly StockedProduct[];
}) {
  // Header and rows both depend on this flag for the remaining quantity. They must agree, or the
  // cells after it would stand under the wrong titles.
  const isOpen = transfer.status === 'partially_received';
  // The name stored on the line wins, then the one in the given product list, then the bare
  // product id, so a product absent from the list still gets a label.
  const nameOf = ({ nameFr, productId }: TransferLine) =>
    nameFr ?? products.find((product) => product.productId === productId)?.nameFr ?? productId;
  return (
    <>
      <Table className="[&_:is(td,th)]:px-2!">
        <thead>
          <tr>
            <TableHeaderCell>{translate('Produit')}</TableHeaderCell>
            <TableHeaderCell secondary>{translate('Lot')}</TableHeaderCell>
            <TableHeaderCell right>{translate('Envoyé')}</TableHeaderCell>
            <TableHeaderCell right>{translate('Reçu')}</TableHeaderCell>
            <TableHeaderCell right>{translate('Abîmé')}</TableHeaderCell>
            {isOpen && (
              <TableHeaderCell right secondary>
                {translate('Restant')}
              </TableHeaderCell>
            )}
            <TableHeaderCell right secondary>
              {translate('Écart')}
            </TableHeaderCell>
            <TableHeaderCell right secondary>
              {translate('Valeur')}
            </TableHeaderCell>
          </tr>
        </thead>
        <tbody>
          {transfer.lines.map((line) => (
            <Line key={line.lineId} line={line} name={nameOf(line)} isOpen={isOpen} />
          ))}
        </tbody>
      </Table>
      <dl>
        <FigureRow label={translate("Valeur au coût moyen d'envoi")}>
          <Money value={transfer.valueTotal} className="font-bold text-lg" />
        </FigureRow>
      </dl>
    </>
  );
}

function Line({ line, name, isOpen }: { line: TransferLine; name: string; isOpen: boolean }) {
  // Without a lot number this stays falsy, so the lot column falls back to the placeholder and the
  // expiry date is not shown either. The same element is reused under the name on narrow screens.
  const lot = line.lotNumber && (
    <LeftToRight>
      {line.lotNumber}
      {line.expiryDate && (
        <>
          {' '}
          · <span className="whitespace-nowrap">{line.expiryDate}</span>
        </>
      )}
    </LeftToRight>
  );
  // The difference cell has three cases. Before anything is received it shows the placeholder, a
  // received line without discrepancy shows 0, and a line with a discrepancy leaves the cell to
  // the shortage and surplus texts.
  return (
    <TableRow className={line.discrepancy ? 'bg-warn-wash' : ''}>
      <TableCell>
        <NameAndSku name={name} sku={line.sku ?? ''} />
        {line.serials && (
          <div className="wrap-anywhere text-xs">
            <LeftToRight>{line.serials.join(', ')}</LeftToRight>
          </div>
        )}
        <div className="text-xs sm:hidden">
          {lot}
          <Differences line={line} />
        </div>
      </TableCell>
      <TableCell secondary>{lot || NO_AMOUNT}</TableCell>
      <TableCell right>
        <Quantity value={line.quantity} />
      </TableCell>
      <TableCell right>
        <Quantity value={line.quantityReceived} />
      </TableCell>
      <TableCell right>
        <Quantity value={line.quantityDamaged} />
      </TableCell>
      {isOpen && (
        <TableCell right secondary>
          <Quantity value={line.quantityRemaining} />
        </TableCell>
      )}
      <TableCell right secondary mono>
        <Differences line={line} />
        {line.quantityReceived === null ? NO_AMOUNT : !line.discrepancy && '0'}
      </TableCell>
      <TableCell right secondary>
        <Money value={line.value} currency={false} />
      </TableCell>
    </TableRow>
  );
}

/**
 * Null means that no figure is known and a zero decimal that there is no difference; both draw
 * nothing. A shortage of 2 with a surplus of 0 therefore gives a single text, the one for what is
 * missing.
 */
function Differences({ line: { quantityShort: short, quantityOver: over } }: { line: TransferLine }) {
  return (
    <>
      {short !== null && !isZeroDecimal(short) && (
        <p className="whitespace-nowrap font-semibold text-bad">
          {translate('Manquant : {q}', { q: formatQuantity(short) })}
        </p>
      )}
      {over !== null && !isZeroDecimal(over) && (
        <p className="whitespace-nowrap font-semibold text-warn">
          {translate('En plus : {q}', { q: formatQuantity(over) })}
        </p>
      )}
    </>
  );
}
