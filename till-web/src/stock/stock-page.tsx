import { IconPackages } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { StockedProduct } from '../api/records/catalogue.ts';
import { useCafeMenu } from '../cafe-menu/use-cafe-menu.ts';
import { unitAbbreviation } from '../format/units.ts';
import { localizedName, translate } from '../language/translate.ts';
import { byNameOrCode, useProductSearch } from '../products/product-search.ts';
import { bringIntoView } from '../ui/bring-into-view.ts';
import { SearchField } from '../ui/forms/search-field.tsx';
import { Card, PageHeader } from '../ui/headers.tsx';
import { useLongList } from '../ui/lists/long-list.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { Badge, EmptyState } from '../ui/notices.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { DepletedIngredientsCard } from './depleted-ingredients.tsx';
import { ExpiryAlertsPanel } from './expiry-card.tsx';
import { ProductStockDrawer } from './product-drawer.tsx';
import { ReorderPanel } from './reorder-card.tsx';
import { StockAlertsCard } from './stock-alerts.tsx';
import { Quantity } from './stock-cells.tsx';
import { stockLevelTone } from './stock-level.ts';

/** What needs attention first, then every product with its stock. All changes go through the drawer. */
export default function StockPage() {
  const catalogue = useApiData(() => tillApi.catalogue());
  const alerts = useApiData(tillApi.stockAlerts);
  const suppliers = useApiData(tillApi.suppliers);
  const menu = useCafeMenu();
  const [open, setOpen] = useState<{ product: StockedProduct; lotId?: string }>();
  const openProduct = (product: StockedProduct) => setOpen({ product });
  const [revision, setRevision] = useState(0);
  const products = catalogue.data?.products;
  const productsById = useMemo(() => new Map(products?.map((one) => [one.productId, one])), [products]);

  return (
    <>
      <PageHeader
        title={translate('Stock')}
        sub={translate(
          "Quantités en magasin, réceptions et ajustements. Le stock n'empêche jamais une vente.",
        )}
      />
      <div className="grid grid-cols-1 gap-4">
        <ExpiryAlertsPanel
          products={productsById}
          onOpen={(product, lotId) => setOpen({ product, lotId })}
          revision={revision}
        />
        <ReorderPanel revision={revision} />
        <DepletedIngredientsCard items={menu.data?.depletion ?? []} onMarked={menu.reload} />
        {alerts.error !== undefined ? (
          <LoadState {...alerts} />
        ) : (
          alerts.data && <StockAlertsCard alerts={alerts.data} products={productsById} onOpen={openProduct} />
        )}
        <ProductList
          products={products}
          dishIds={menu.data?.dishIds ?? []}
          error={catalogue.error}
          onOpen={openProduct}
        />
      </div>
      {open && (
        <ProductStockDrawer
          {...open}
          suppliers={suppliers.data ?? []}
          onClose={() => setOpen(undefined)}
          onChanged={() => {
            setRevision((before) => before + 1);
            for (const list of [catalogue, alerts, menu]) void list.reload();
          }}
        />
      )}
    </>
  );
}

interface ListProps {
  /** Made to order: their ingredients have a stock, they have none. */
  dishIds: readonly string[];
  onOpen: (product: StockedProduct) => void;
}

function ProductList({
  products,
  error,
  ...list
}: ListProps & { products: readonly StockedProduct[] | undefined; error: unknown }) {
  const { typed, setTyped, term, found } = useProductSearch(products, byNameOrCode);
  const { shown, more } = useLongList(found, { subject: term });
  return (
    // A list that shrinks while its search is typed would pull the page down under the hand.
    <Card className={`relative p-0 ${term ? 'min-h-[85dvh]' : ''}`}>
      {/* Below long alerts the search may stand at the edge of a telephone, and what it finds beyond it. */}
      {term && <div ref={bringIntoView} className="absolute h-96 w-px" />}
      <div className="flex flex-wrap items-center gap-x-4 gap-y-1 p-3">
        <SearchField
          className="w-full sm:w-80"
          aria-label={translate('Rechercher')}
          placeholder={translate('Rechercher un produit')}
          value={typed}
          onChange={setTyped}
        />
        <p className="text-ink-soft text-sm">
          {translate('Cliquez sur un produit pour réceptionner ou ajuster.')}
        </p>
      </div>
      {error !== undefined || !products ? (
        <LoadState data={products} error={error} className="m-3" />
      ) : found.length === 0 ? (
        <EmptyState
          icon={<IconPackages size={28} />}
          title={term ? translate('Aucun produit ne correspond') : translate('Aucun produit au catalogue')}
        />
      ) : (
        <>
          <Products products={shown} {...list} />
          {more}
        </>
      )}
    </Card>
  );
}

function Products({ products, dishIds, onOpen }: ListProps & { products: readonly StockedProduct[] }) {
  return (
    <Table>
      <thead>
        <tr>
          <TableHeaderCell>{translate('Produit')}</TableHeaderCell>
          <TableHeaderCell secondary>{translate('SKU')}</TableHeaderCell>
          <TableHeaderCell>{translate('Unité')}</TableHeaderCell>
          <TableHeaderCell right secondary>
            {translate('Seuil')}
          </TableHeaderCell>
          <TableHeaderCell right>{translate('En stock')}</TableHeaderCell>
        </tr>
      </thead>
      <tbody>
        {products.map((product) => (
          <TableRow key={product.productId} onClick={() => onOpen(product)}>
            <TableCell className="wrap-anywhere font-semibold">
              <bdi>{localizedName(product)}</bdi>
            </TableCell>
            <TableCell secondary>
              <LeftToRight>{product.sku}</LeftToRight>
            </TableCell>
            <TableCell>{unitAbbreviation(product)}</TableCell>
            <TableCell right secondary>
              <Quantity value={product.reorderThreshold} />
            </TableCell>
            <TableCell
              right
              className={`font-bold ${stockLevelTone(product.onHand, product.reorderThreshold)}`}
            >
              {dishIds.includes(product.productId) ? (
                <Badge tone="brand">{translate('Recette')}</Badge>
              ) : (
                <Quantity value={product.onHand} />
              )}
            </TableCell>
          </TableRow>
        ))}
      </tbody>
    </Table>
  );
}
