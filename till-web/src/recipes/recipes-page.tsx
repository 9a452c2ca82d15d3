/*
 * Renders the recipes screen as a set of tabs and remembers the chosen one in local storage. The
 * table of tab labels is the single source: its keys give the tab type, the order on screen and
 * the check on a stored value. A choice goes to storage and to state together, so the page opens
 * on the same tab the next time it is mounted.
 */
import { useState } from 'react';
import { localStore } from '../base/storage.ts';
import { markTranslatable, translate } from '../language/translate.ts';
import { RECIPES_TAB_KEY } from '../stock/recipes-tab.ts';
import { PageHeader } from '../ui/headers.tsx';
import { Tabs } from '../ui/tabs.tsx';
import { IngredientsTab } from './ingredients/ingredients-tab.tsx';
import { MarginsTab } from './margins-tab.tsx';
import { PreparationsTab } from './preparations/preparations-tab.tsx';
import { CountSheetTab } from './stock/count-tab.tsx';
import { VarianceTab } from './stock/variance-tab.tsx';
import { WasteTab } from './stock/waste-tab.tsx';

/**
 * A key added here also needs its own panel line inside the Tabs element: a tab without one still
 * compiles and opens empty.
 */
const RECIPES_TABS = markTranslatable({
  marges: 'Marges',
  ingredients: 'Ingrédients',
  preparations: 'Préparations',
  pertes: 'Pertes',
  inventaire: 'Inventaire',
  ecarts: 'Écarts',
});

type RecipesTab = keyof typeof RECIPES_TABS;
const TAB_IDS = Object.keys(RECIPES_TABS) as RecipesTab[];

function readRecipesTab(): RecipesTab {
  const stored = localStore.read(RECIPES_TAB_KEY);
  // A missing or outdated stored value falls back to the margins tab, and the lookup narrows the
  // value without a cast.
  return TAB_IDS.find((id) => id === stored) ?? 'marges';
}

export default function RecipesPage() {
  // Passed uncalled, so that storage is read on mount and not on each render.
  const [tab, setTab] = useState(readRecipesTab);

  function choose(chosen: RecipesTab): void {
    localStore.write(RECIPES_TAB_KEY, chosen);
    setTab(chosen);
  }

  return (
    <>
      <PageHeader
        title={translate('Recettes et coûts')}
        sub={translate('Ingrédients, recettes, coût et marge théorique de chaque produit du menu café.')}
      />
      <Tabs
        label={translate('Recettes et coûts')}
        tabs={TAB_IDS.map((id) => ({ value: id, label: translate(RECIPES_TABS[id]) }))}
        value={tab}
        onChange={choose}
      >
        {tab === 'marges' && <MarginsTab onGoIngredients={() => choose('ingredients')} />}
        {tab === 'ingredients' && <IngredientsTab />}
        {tab === 'preparations' && <PreparationsTab />}
        {tab === 'pertes' && <WasteTab />}
        {tab === 'inventaire' && <CountSheetTab />}
        {tab === 'ecarts' && <VarianceTab />}
      </Tabs>
    </>
  );
}
