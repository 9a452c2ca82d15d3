import { reads, writes } from '../contexts.ts';
import { saveCombo } from './combo-editor.ts';
import { saveModifierGroup } from './option-group-editor.ts';
import { getCafeProductSettings, resolveCafeStation } from './product-settings.ts';
import { saveCafeProductSettings, setCategoryStation } from './product-settings-editor.ts';
import { isSoldOut, setSoldOut } from './sold-out.ts';
import { listCafeStations } from './stations.ts';

export const cafeMenuMethods = {
  listCafeStations: reads(listCafeStations),
  resolveCafeStation: reads(resolveCafeStation),

  saveModifierGroup: writes(saveModifierGroup),
  saveCombo: writes(saveCombo),
  getCafeProductSettings: reads(getCafeProductSettings),
  saveCafeProductSettings: writes(saveCafeProductSettings),
  setCafeCategoryStation: writes(setCategoryStation),

  setProductSoldOut: writes(setSoldOut),
  isProductSoldOut: reads(isSoldOut),
};
