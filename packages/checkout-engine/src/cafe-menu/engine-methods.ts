import { withContext, withDb } from '../contexts.ts';
import { saveCombo } from './combo-editor.ts';
import { saveModifierGroup } from './option-group-editor.ts';
import { getCafeProductSettings, resolveCafeStation } from './product-settings.ts';
import { saveCafeProductSettings, setCategoryStation } from './product-settings-editor.ts';
import { isSoldOut, setSoldOut } from './sold-out.ts';
import { listCafeStations } from './stations.ts';

export const cafeMenuMethods = {
  listCafeStations: withDb(listCafeStations),
  resolveCafeStation: withDb(resolveCafeStation),

  saveModifierGroup: withContext(saveModifierGroup),
  saveCombo: withContext(saveCombo),
  getCafeProductSettings: withDb(getCafeProductSettings),
  saveCafeProductSettings: withContext(saveCafeProductSettings),
  setCafeCategoryStation: withContext(setCategoryStation),

  setProductSoldOut: withContext(setSoldOut),
  isProductSoldOut: withDb(isSoldOut),
};
