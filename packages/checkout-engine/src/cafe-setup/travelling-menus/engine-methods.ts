import { reads, writes } from '../../contexts.ts';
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
  cafeMenuKeyFingerprint: reads(ownMenuKeyFingerprint),
  exportCafeMenu: writes(exportCafeMenu),
  importCafeMenu: writes(importCafeMenu),

  cloudMenuStatus: reads(cloudMenuStatus),
  cloudMenuReport: reads(cloudMenuReport),
  cloudMenuSnapshot: reads(cloudMenuSnapshot),
  recordCloudMenuCheck: reads(recordCloudMenuCheck),
  requestCloudMenuReapply: reads(requestCloudMenuReapply),
  receiveCloudMenu: writes(receiveCloudMenu),
  applyStagedCloudMenu: writes(applyStagedCloudMenu),
};
