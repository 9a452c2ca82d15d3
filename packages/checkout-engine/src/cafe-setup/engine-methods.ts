import { reads, writes } from '../contexts.ts';
import { getCafeMenu } from './menu.ts';
import { archiveCafeStation, restoreCafeStation, saveCafeStation } from './station-editor.ts';
import { setCafeSetting } from './switch-pack.ts';

export const cafeSetupMethods = {
  setCafeSetting: writes(setCafeSetting),
  getCafeMenu: reads(getCafeMenu),

  saveCafeStation: writes(saveCafeStation),
  archiveCafeStation: writes(archiveCafeStation),
  restoreCafeStation: writes(restoreCafeStation),
};
