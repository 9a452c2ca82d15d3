import { IconAlertTriangle } from '@tabler/icons-react';
import type { StockedProduct } from '../api/records/catalogue.ts';
import type { StockAlerts } from '../api/records/stock.ts';
import { localizedNameOr } from '../language/localized-names.ts';
import { translate } from '../language/translate.ts';
import { useLongList } from '../ui/lists/long-list.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { TableCard } from '../ui/lists/table-card.tsx';
import { Badge } from '../ui/notices.tsx';
import { ALERTS_PAGE, NameAndSku, Quantity } from './stock-cells.tsx';

/** Each product once, those below zero first: they have no threshold to show. */
export function alertRows({ negative, belowThreshold }: StockAlerts) {
  const negativeIds = new Set(negative.map(({ productId }) => productId));
  return [
    ...negative.map((row) => ({ ...row, reorderThreshold: null, isNegative: true })),
    ...belowThreshold
      .filter((row) => !negativeIds.has(row.productId))
      .map((row) => ({ ...row, isNegative: false })),
  ];
}

export function StockAlertsCard({
  alerts,
  products,
  onOpen,
}: {
  alerts: StockAlerts;
  products: ReadonlyMap<string, StockedProduct>;
  onOpen: (product: StockedProduct) => void;
}) {
  const { shown, more } = useLongList(alertRows(alerts), { page: ALERTS_PAGE });
  if (shown.length === 0) return null;
  return (
    <TableCard
      icon={<IconAlertTriangle aria-hidden size={22} className="text-warn" />}
      title={translate('Alertes de stock')}
      sub={translate('Produits en stock négatif ou sous leur seuil de réapprovisionnement.')}
    >
      <Table>
        <thead>
          <tr>
            <TableHeaderCell>{translate('Produit')}</TableHeaderCell>
            <TableHeaderCell right>{translate('En stock')}</TableHeaderCell>
            <TableHeaderCell right secondary>
              {translate('Seuil')}
            </TableHeaderCell>
            <TableHeaderCell secondary>{translate('Alerte')}</TableHeaderCell>
          </tr>
        </thead>
        <tbody>
          {shown.map(({ productId, sku, onHand, reorderThreshold, isNegative }) => {
            const product = products.get(productId);
            const alert = isNegative ? (
              <Badge tone="bad">{translate('Stock négatif')}</Badge>
            ) : (
              <Badge tone="warn">{translate('À réapprovisionner')}</Badge>
            );
            return (
              <TableRow key={productId} onClick={product && (() => onOpen(product))}>
                <TableCell>
                  <NameAndSku name={localizedNameOr(product, sku)} sku={sku} />
                  <div className="mt-1 sm:hidden">{alert}</div>
                </TableCell>
                <TableCell right className={`font-bold ${isNegative ? 'text-bad' : 'text-warn'}`}>
                  <Quantity value={onHand} />
                </TableCell>
                <TableCell right secondary>
                  <Quantity value={reorderThreshold} />
                </TableCell>
                <TableCell secondary>{alert}</TableCell>
              </TableRow>
            );
          })}
        </tbody>
      </Table>
      {more}
    </TableCard>
  );
}
