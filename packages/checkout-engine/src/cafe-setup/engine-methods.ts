/*
 * Binds the café set-up functions to an engine: those that change something get its whole context,
 * while reading the menu needs only its database.
 */
import { withContext, withDb } from '../contexts.ts';
import { getCafeMenu } from './menu.ts';
import { archiveCafeStation, restoreCafeStation, saveCafeStation } from './station-editor.ts';
import { setCafeSetting } from './switch-pack.ts';

export const cafeSetupMethods = {
  setCafeSetting: withContext(setCafeSetting),
  getCafeMenu: withDb(getCafeMenu),

  saveCafeStation: withContext(saveCafeStation),
  archiveCafeStation: withContext(archiveCafeStation),
  restoreCafeStation: withContext(restoreCafeStation),
};
