import { withContext, withDb } from '../contexts.ts';
import { printCheckBill, setGuestsPaying } from './check-bill.ts';
import { changeCheckServer, moveCheck } from './check-place.ts';
import { fireCourse } from './claim-course.ts';
import { compCheckLine, uncompCheckLine } from './comps.ts';
import { cardShowsFire, claimedCourseFires, courseFireView, screenFireCandidates } from './fire-views.ts';
import {
  archiveArea,
  archiveTable,
  moveTables,
  saveArea,
  saveTable,
  setCategoryCourse,
} from './floor-editor.ts';
import { floorState } from './floor-state.ts';
import { mergeChecks, splitCheck, transferCheckLines } from './rearrange-checks.ts';

export const restaurantMethods = {
  floorState: withDb(floorState),
  saveArea: withContext(saveArea),
  archiveArea: withContext(archiveArea),
  saveTable: withContext(saveTable),
  archiveTable: withContext(archiveTable),
  moveTables: withContext(moveTables),
  setCategoryCourse: withContext(setCategoryCourse),

  fireCourse: withContext(fireCourse),
  courseFireView: withDb(courseFireView),
  claimedCourseFires: withDb(claimedCourseFires),
  screenFireCandidates: withDb(screenFireCandidates),
  cardShowsFire: withDb(cardShowsFire),

  printCheckBill: withContext(printCheckBill),
  setGuestsPaying: withContext(setGuestsPaying),
  changeCheckServer: withContext(changeCheckServer),
  moveCheck: withContext(moveCheck),
  transferCheckLines: withContext(transferCheckLines),
  mergeChecks: withContext(mergeChecks),
  splitCheck: withContext(splitCheck),
  compCheckLine: withContext(compCheckLine),
  uncompCheckLine: withContext(uncompCheckLine),
};
