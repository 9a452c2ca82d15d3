import { withContext, withDb } from '../../contexts.ts';
import { applyStagedCloudMenu } from './cloud-menu-apply.ts';
import {
  cloudMenuReport,
  cloudMenuStatus,
  recordCloudMenuCheck,
  requestCloudMenuReapply,
} from './cloud-menu-state.ts';
import { receiveCloudMenu } from './cloud-menu-token.ts';
import { exportCafeMenu } from './menu-file.ts';
import { importCafeMenu } from './menu-import.ts';
import { ownMenuKeyFingerprint } from './menu-keys.ts';
import { cloudMenuSnapshot } from './travelling-menu.ts';

export const travellingMenuMethods = {
  cafeMenuKeyFingerprint: withDb(ownMenuKeyFingerprint),
  exportCafeMenu: withContext(exportCafeMenu),
  importCafeMenu: withContext(importCafeMenu),

  cloudMenuStatus: withDb(cloudMenuStatus),
  cloudMenuReport: withDb(cloudMenuReport),
  cloudMenuSnapshot: withDb(cloudMenuSnapshot),
  recordCloudMenuCheck: withDb(recordCloudMenuCheck),
  requestCloudMenuReapply: withDb(requestCloudMenuReapply),
  receiveCloudMenu: withContext(receiveCloudMenu),
  applyStagedCloudMenu: withContext(applyStagedCloudMenu),
};
