/*
 * Shows the categories as a table of two levels, with a single form below it for adding and
 * editing. A click on a row hands that category to the form, and when the form is done the
 * selection is cleared and an empty form takes its place. The café menu is optional and may arrive
 * while the drawer is open; it adds the station column and, for an existing category, the station
 * field. Saving is the form's work, and `onSaved` lets the owner of the data read it again.
 */
import { useState } from 'react';
import type { CafeMenuAnswer } from '../../api/records/cafe.ts';
import type { Category } from '../../api/records/catalogue.ts';
import { stationOrNoneLabel } from '../../cafe-menu/station-choices.tsx';
import { useStationList } from '../../cafe-menu/stations.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { Drawer } from '../../ui/dialogs/dialogs.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../../ui/lists/table.tsx';
import { Badge, OnOffBadge } from '../../ui/notices.tsx';
import { CategoryForm } from './category-form.tsx';

/** Each category of the first level with its own below it. One whose parent is unknown counts as first level. */
function inTreeOrder(categories: readonly Category[]): { category: Category; nested: boolean }[] {
  // Needed to find categories whose parent is not in the list; they would otherwise match neither
  // filter and be missing from the table. Given A at the top, B under A and C under an unknown X,
  // the result is A, B nested, then C at the first level.
  const ids = new Set(categories.map(({ categoryId }) => categoryId));
  return categories
    .filter(({ parentId }) => parentId === null || !ids.has(parentId))
    .flatMap((top) => [
      { category: top, nested: false },
      ...categories
        .filter(({ parentId }) => parentId === top.categoryId)
        .map((category) => ({ category, nested: true })),
    ]);
}

/**
 * `undefined` when the category has no station of its own. The form turns that into an empty
 * choice, the table into a dash or a warning.
 */
const stationOf = (menu: CafeMenuAnswer, categoryId: string) =>
  menu.categoryStations.find((one) => one.categoryId === categoryId)?.station;

export function CategoriesDrawer({
  categories,
  menu,
  onSaved,
  onClose,
}: {
  categories: readonly Category[];
  /** Only a café has one. */
  menu: CafeMenuAnswer | undefined;
  onSaved: () => void;
  onClose: () => void;
}) {
  // Keeps the category as it was when its row was clicked. The highlighted row is found by id, so
  // it stays marked when the list is read again with new objects.
  const [editing, setEditing] = useState<Category>();
  // Serves only as the key of the empty form. After adding a category `editing` was `undefined`
  // before and after, so without a new number, 0 then 1, React would keep the same form with its
  // old text.
  const [formsDone, setFormsDone] = useState(0);
  // The `station` given to the form has three meanings: `undefined` without a menu or for a new
  // category, which hides the field; an empty string for the default station; otherwise the
  // category's own station.
  return (
    <Drawer title={translate('Catégories')} width={620} onClose={onClose}>
      <div className="grid grid-cols-1 gap-5">
        {categories.length > 0 && (
          <Table>
            <thead>
              <tr>
                <TableHeaderCell>{translate('Nom')}</TableHeaderCell>
                <TableHeaderCell right secondary={menu !== undefined}>
                  {translate('Produits')}
                </TableHeaderCell>
                <TableHeaderCell right secondary>
                  {translate('Ordre')}
                </TableHeaderCell>
                {menu && <TableHeaderCell>{translate('Poste cuisine')}</TableHeaderCell>}
                <TableHeaderCell>{translate('Statut')}</TableHeaderCell>
              </tr>
            </thead>
            <tbody>
              {inTreeOrder(categories).map(({ category, nested }) => (
                <TableRow
                  key={category.categoryId}
                  active={category.categoryId === editing?.categoryId}
                  onClick={() => setEditing(category)}
                >
                  <TableCell className="wrap-anywhere font-semibold">
                    {nested && (
                      <span aria-hidden className="ms-3 me-1 inline-block text-ink-soft rtl:-scale-x-100">
                        ↳
                      </span>
                    )}
                    <bdi>{localizedName(category)}</bdi>
                  </TableCell>
                  <TableCell right mono secondary={menu !== undefined}>
                    {category.productCount}
                  </TableCell>
                  <TableCell right mono secondary>
                    {category.sortOrder}
                  </TableCell>
                  {menu && (
                    <TableCell>
                      <Station menu={menu} categoryId={category.categoryId} />
                    </TableCell>
                  )}
                  <TableCell>
                    <OnOffBadge on={category.active}>
                      {translate(category.active ? 'Active' : 'Masquée')}
                    </OnOffBadge>
                  </TableCell>
                </TableRow>
              ))}
            </tbody>
          </Table>
        )}
        <CategoryForm
          key={editing?.categoryId ?? formsDone}
          category={editing}
          categories={categories}
          station={menu && editing && (stationOf(menu, editing.categoryId) ?? '')}
          onSaved={onSaved}
          onDone={() => {
            setEditing(undefined);
            setFormsDone(formsDone + 1);
          }}
        />
      </div>
    </Drawer>
  );
}

/**
 * Shows the category's own station if it has one. Otherwise the menu's warnings decide between a
 * badge and a plain dash, since having no station of its own is not a problem in every case.
 */
function Station({ menu, categoryId }: { menu: CafeMenuAnswer; categoryId: string }) {
  // Stands before the early return because React needs the same hooks to run on each render.
  const { view } = useStationList();
  const station = stationOf(menu, categoryId);
  if (station) return <bdi>{stationOrNoneLabel(view, station)}</bdi>;
  const unrouted = menu.warnings.unroutedCategories.some((one) => one.categoryId === categoryId);
  return unrouted ? <Badge tone="warn">{translate('sans poste')}</Badge> : '—';
}
