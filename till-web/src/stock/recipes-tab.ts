import { navigate } from '../base/hash-route.ts';
import { localStore } from '../base/storage.ts';

export const RECIPES_TAB_KEY = 'kavru.recettes.tab';

/** Goes to the recipes page, with one of its tabs open. */
export function openRecipesTab(tab: string): void {
  localStore.write(RECIPES_TAB_KEY, tab);
  navigate('/recettes');
}
