/*
 * Lists price changes that are planned ahead, a row for each, and draws nothing while there are
 * none. The schedule comes from the API and knows a product only by its id, so the card joins it
 * with the products its parent hands in. The rows pass through the long-list hook, whose `more`
 * stands under the table. The scope is written twice in a row, under the name for narrow screens
 * and in a column of its own for wide ones.
 */
import { useApiData } from '../api/api-data.ts';
import { scheduledPricesApi } from '../api/calls/promotions-api.ts';
import type { Product } from '../api/records/catalogue.ts';
import type { ScheduledPrice } from '../api/records/promotions.ts';
import { shortId } from '../format/short-id.ts';
import { localizedNameOr } from '../language/localized-names.ts';
import { translate } from '../language/translate.ts';
import { useLongList } from '../ui/lists/long-list.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { TableCard } from '../ui/lists/table-card.tsx';
import { Badge } from '../ui/notices.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { Money } from '../ui/values/money.tsx';

/** The changes of price that the owner has set for later. Not there when there are none. */
export function ScheduledPricesCard({ products }: { products: readonly Product[] }) {
  const { data } = useApiData(scheduledPricesApi.list);
  // Until the first answer `data` is missing, and the empty list stands in for it so that the hook
  // is still called.
  const { shown, more } = useLongList(data?.scheduled ?? []);
  // This return must stay below both hooks: React needs the same hooks in the same order at each
  // drawing.
  if (shown.length === 0) return null;
  // The schedule may name a product that is not in `products`. The lookup then gives `undefined`,
  // and the row shows the shortened id in place of a name.
  const productsById = new Map(products.map((product) => [product.productId, product]));
  return (
    <TableCard
      title={translate('Prix programmés')}
      sub={translate(
        "Changements de prix décidés par le propriétaire, déjà reçus par cette caisse : elle les applique d'elle-même à l'heure dite, même hors ligne.",
      )}
    >
      <Table>
        <thead>
          <tr>
            <TableHeaderCell>{translate('Produit')}</TableHeaderCell>
            <TableHeaderCell secondary>{translate('Portée')}</TableHeaderCell>
            <TableHeaderCell right>{translate('Nouveau prix')}</TableHeaderCell>
            <TableHeaderCell>{translate('À partir du')}</TableHeaderCell>
            <TableHeaderCell secondary>{translate('Statut')}</TableHeaderCell>
          </tr>
        </thead>
        <tbody>
          {shown.map((price) => (
            <TableRow key={price.scheduleId}>
              <TableCell>
                <bdi>{localizedNameOr(productsById.get(price.productId), shortId(price.productId))}</bdi>
                <div className="text-ink-soft text-xs sm:hidden">{scopeOf(price)}</div>
              </TableCell>
              <TableCell secondary>{scopeOf(price)}</TableCell>
              <TableCell right>
                <Money value={price.unitPrice} />
              </TableCell>
              <TableCell>
                <LeftToRight>{price.effectiveLocal.replace('T', ' ')}</LeftToRight>
              </TableCell>
              <TableCell secondary>
                {price.inForce ? (
                  <Badge dot tone="ok">
                    {translate('En vigueur')}
                  </Badge>
                ) : (
                  <Badge>{translate('Programmé')}</Badge>
                )}
              </TableCell>
            </TableRow>
          ))}
        </tbody>
      </Table>
      {more}
    </TableCard>
  );
}

/**
 * The outlet is looked at first. With an outlet, a `null` price is no missing value: it ends the
 * price of that outlet, and the base price counts again from then on.
 */
function scopeOf({ outletId, unitPrice }: ScheduledPrice): string {
  if (outletId === null) return translate('Prix de base');
  return unitPrice === null ? translate('Ce magasin : retour au prix de base') : translate('Ce magasin');
}
