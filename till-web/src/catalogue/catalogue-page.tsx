/*
 * Draws the screen of products for sale: a row of tool buttons, a searchable list, and the editor
 * or drawer opened from them. The page component holds the loaded catalogue, the open tool and the
 * product in hand, and its children report back through callbacks. After a save the catalogue is
 * read again, while `showStored` first changes the copy already on screen. Café data is loaded
 * apart from the catalogue, and without a café menu two of the tools are left out. The editor and
 * the tools need a loaded catalogue, so they are not drawn before there is one.
 */
import { IconPackage, IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { Catalogue, Product, StockedProduct } from '../api/records/catalogue.ts';
import { useSession } from '../api/session.ts';
import { CombosDrawer } from '../cafe-menu/combos-drawer.tsx';
import { OptionGroupsDrawer } from '../cafe-menu/option-groups-drawer.tsx';
import { markTranslatable, translate } from '../language/translate.ts';
import { byAnything, useProductSearch } from '../products/product-search.ts';
import { Button } from '../ui/buttons/button.tsx';
import { CheckField } from '../ui/forms/fields.tsx';
import { SearchField } from '../ui/forms/search-field.tsx';
import { Card, PageHeader } from '../ui/headers.tsx';
import { useLongList } from '../ui/lists/long-list.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { Badge, EmptyState } from '../ui/notices.tsx';
import { type CafeCatalogue, useCafeCatalogue } from './cafe-catalogue.ts';
import { CategoriesDrawer } from './categories/categories-drawer.tsx';
import { ProductEditor } from './editor/product-editor.tsx';
import { FamiliesDrawer } from './families-drawer.tsx';
import { CatalogueImportDrawer } from './import-drawer.tsx';
import { LabelsDialog } from './labels/labels-dialog.tsx';
import { ProductTable } from './product-table.tsx';
import { QuickKeysEditor } from './quick-keys-drawer.tsx';
import { BarcodeProfilesDrawer } from './scale-labels/scale-labels-drawer.tsx';
import { ScheduledPricesCard } from './scheduled-prices.tsx';
import { TaxRatesDrawer } from './vat/vat-rates-drawer.tsx';

/** What opens beside the list, in the order of its buttons. */
const TOOLS = markTranslatable({
  options: 'Options',
  combos: 'Formules',
  categories: 'Catégories',
  quickKeys: 'Touches rapides',
  scaleLabels: 'Étiquettes balance',
  families: 'Familles',
  labels: 'Étiquettes',
  vat: 'Taux de TVA',
  import: 'Importer CSV',
});
/**
 * A new button starts with an entry in `TOOLS`. It also needs a case in `OpenTool`, which draws
 * nothing for a name that it does not handle.
 */
type Tool = keyof typeof TOOLS;
/**
 * Both edit the café menu itself, so they are offered only once that menu has been read.
 */
const CAFE_TOOLS: readonly Tool[] = ['options', 'combos'];

/** Everything that the shop sells. No button is hidden by a right: the engine refuses, and the dialog says so. */
export default function CataloguePage() {
  const { me, refresh } = useSession();
  // Part of the request and not a filter on the rows at hand: changing it asks the till for the
  // catalogue again.
  const [withArchived, setWithArchived] = useState(false);
  const {
    data: catalogue,
    error,
    reload,
    setData,
  } = useApiData(() => tillApi.catalogue(withArchived), [withArchived]);
  const cafe = useCafeCatalogue();
  // Keeps the order in which `TOOLS` is written. Without a café menu, seven of the nine buttons
  // remain, from the categories to the import.
  const tools = (Object.keys(TOOLS) as Tool[]).filter((name) => cafe.menu || !CAFE_TOOLS.includes(name));
  // A single value, so opening one tool replaces another. `undefined` means that none is open.
  const [tool, setTool] = useState<Tool>();
  // Three states: `undefined` for no editor, an empty object for a new product, and an object with
  // `product` for an existing one. That is why the empty object must not be treated like
  // `undefined`.
  const [editing, setEditing] = useState<{ product?: Product }>();

  /** A large catalogue takes seconds to read again. Opened meanwhile, the old row would be saved over the change. */
  function showStored(update: (listed: Product) => Product): void {
    // `update` answers with a product, which is not a stocked row, so the count is taken from the
    // row itself: a renamed product with 12 on hand still shows 12. The other rows are returned
    // untouched. While a new product is being entered there is no id to compare, and no row
    // matches.
    const updated = (one: StockedProduct) =>
      one.productId === editing?.product?.productId ? { ...update(one), onHand: one.onHand } : one;
    // Changes both copies of the product, the row in the list and the one given to the editor, so
    // that they do not drift apart. A catalogue that is not loaded stays `undefined`.
    setData((shown) => shown && { ...shown, products: shown.products.map(updated) });
    // The drawer stays open while another of its forms holds typing.
    setEditing((open) => (open?.product ? { product: update(open.product) } : open));
  }

  // Neither read is awaited, so the caller goes on at once. Until the new catalogue arrives, the
  // list relies on what `showStored` has put into it.
  function productSaved(): void {
    void reload();
    // The first product with serial numbers brings their page into the menu.
    if (!me.serials?.enabled) void refresh();
  }

  return (
    <>
      <PageHeader
        title={translate('Catalogue')}
        sub={translate('Produits, prix TTC et taux de TVA de ce magasin.')}
        actions={<NewProductButton disabled={!catalogue} onClick={() => setEditing({})} />}
      />
      <div className="mb-4 flex flex-wrap gap-2 max-sm:*:grow">
        {tools.map((name) => (
          <Button key={name} disabled={!catalogue} onClick={() => setTool(name)}>
            {translate(TOOLS[name])}
          </Button>
        ))}
      </div>
      <div className="grid grid-cols-1 gap-4">
        <ProductList
          catalogue={catalogue}
          error={error}
          cafe={cafe}
          withArchived={withArchived}
          onWithArchived={setWithArchived}
          onEdit={setEditing}
          onUnrouted={() => setTool('categories')}
        />
        <ScheduledPricesCard products={catalogue?.products ?? []} />
      </div>
      {catalogue && editing && (
        <ProductEditor
          product={editing.product}
          catalogue={catalogue}
          cafe={cafe}
          onStored={showStored}
          onSaved={productSaved}
          onClose={() => setEditing(undefined)}
        />
      )}
      {catalogue && tool && (
        <OpenTool
          tool={tool}
          catalogue={catalogue}
          cafe={cafe}
          onSaved={reload}
          onClose={() => setTool(undefined)}
        />
      )}
    </>
  );
}

/**
 * `disabled` is optional because the button in the empty list needs none: that list is drawn only
 * after the catalogue has been loaded. The one in the page header can be seen earlier and has to
 * wait.
 */
function NewProductButton(button: { disabled?: boolean; onClick: () => void }) {
  return (
    <Button variant="primary" size="touch" {...button}>
      <IconPlus aria-hidden size={20} />
      {translate('Nouveau produit')}
    </Button>
  );
}

/**
 * Draws one of four things, tested in this order: the load state while there is an error or no
 * catalogue, the table when something is found, a hint to try another term when a search finds
 * nothing, and an invitation to add products when there are none. An error hides the list even if
 * a catalogue is at hand.
 */
function ProductList({
  catalogue,
  error,
  cafe,
  withArchived,
  onWithArchived,
  onEdit,
  onUnrouted,
}: {
  catalogue: Catalogue | undefined;
  error: unknown;
  cafe: CafeCatalogue;
  withArchived: boolean;
  onWithArchived: (withArchived: boolean) => void;
  onEdit: (what: { product?: Product }) => void;
  /**
   * Leads from the warning to the categories drawer, where a category can be given its station.
   */
  onUnrouted: () => void;
}) {
  // The counter beside the search uses `found`, the table uses `shown`. The number therefore
  // covers all matches, even when only part of them is drawn.
  const { typed, setTyped, term, found } = useProductSearch(catalogue?.products, byAnything);
  const { shown, more } = useLongList(found, { subject: term });
  // Zero without a café menu, which keeps the warning away from other shops.
  const unrouted = cafe.menu?.warnings.unroutedCategories.length ?? 0;
  const icon = <IconPackage size={28} />;

  return (
    <Card className="p-0">
      <div className="flex flex-wrap items-center gap-x-4 gap-y-1 p-3">
        <SearchField
          className="w-full sm:w-88"
          aria-label={translate('Rechercher')}
          placeholder={translate('Rechercher : nom, SKU, code-barres')}
          value={typed}
          onChange={setTyped}
        />
        <CheckField checked={withArchived} onChange={({ target }) => onWithArchived(target.checked)}>
          {translate('Afficher les archivés')}
        </CheckField>
        {unrouted > 0 && (
          <Button variant="ghost" className="px-0" onClick={onUnrouted}>
            <Badge tone="warn">{translate('{n} catégorie(s) sans poste', { n: unrouted })}</Badge>
          </Button>
        )}
        {catalogue && (
          <span className="ms-auto text-ink-soft text-sm">
            {translate('{n} produit(s)', { n: found.length })}
          </span>
        )}
      </div>
      {error !== undefined || !catalogue ? (
        <LoadState data={catalogue} error={error} className="m-3" />
      ) : found.length > 0 ? (
        <>
          <ProductTable
            products={shown}
            catalogue={catalogue}
            recipes={cafe.recipes}
            onOpen={(product) => onEdit({ product })}
          />
          {more}
        </>
      ) : term ? (
        <EmptyState
          icon={icon}
          title={translate('Aucun produit ne correspond')}
          sub={translate('Essayez un autre terme.')}
        />
      ) : (
        <EmptyState
          icon={icon}
          title={translate('Aucun produit')}
          sub={translate('Ajoutez un produit ou importez un fichier CSV.')}
          action={<NewProductButton onClick={() => onEdit({})} />}
        />
      )}
    </Card>
  );
}

/**
 * Opens the drawer that belongs to a tool and decides what is read again after it saves: the
 * catalogue, the café menu, both or neither.
 */
function OpenTool({
  tool,
  catalogue: { products, categories, taxCategories },
  cafe,
  onSaved,
  onClose,
}: {
  tool: Tool;
  catalogue: Catalogue;
  cafe: CafeCatalogue;
  onSaved: () => void;
  onClose: () => void;
}) {
  // Shared by the two café tools. Its `onSaved` reads the café menu again and not the catalogue.
  // Without a menu it is `undefined`, and their cases then draw nothing.
  const menuEditor = cafe.menu && { menu: cafe.menu, products, onSaved: cafe.reloadMenu, onClose };
  switch (tool) {
    case 'options':
      return menuEditor && <OptionGroupsDrawer {...menuEditor} />;
    case 'combos':
      return menuEditor && <CombosDrawer {...menuEditor} />;
    case 'categories':
      return (
        <CategoriesDrawer
          categories={categories}
          menu={cafe.menu}
          onSaved={() => {
            // Categories show up in both sources: names and order come with the catalogue,
            // stations and the warnings about them with the café menu. Reading only one again
            // would leave the other outdated.
            onSaved();
            cafe.reloadMenu();
          }}
          onClose={onClose}
        />
      );
    case 'quickKeys':
      return <QuickKeysEditor products={products} onSaved={onSaved} onClose={onClose} />;
    // Takes no `onSaved`, so closing this drawer leaves the loaded catalogue as it was. The same
    // goes for the labels dialog.
    case 'scaleLabels':
      return <BarcodeProfilesDrawer onClose={onClose} />;
    case 'families':
      return <FamiliesDrawer onSaved={onSaved} onClose={onClose} />;
    case 'labels':
      return <LabelsDialog products={products} onClose={onClose} />;
    case 'vat':
      return <TaxRatesDrawer taxCategories={taxCategories} onSaved={onSaved} onClose={onClose} />;
    case 'import':
      return <CatalogueImportDrawer taxCategories={taxCategories} onPosted={onSaved} onClose={onClose} />;
  }
}
