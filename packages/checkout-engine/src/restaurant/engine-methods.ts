import { reads, writes } from '../contexts.ts';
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
  floorState: reads(floorState),
  saveArea: writes(saveArea),
  archiveArea: writes(archiveArea),
  saveTable: writes(saveTable),
  archiveTable: writes(archiveTable),
  moveTables: writes(moveTables),
  setCategoryCourse: writes(setCategoryCourse),

  fireCourse: writes(fireCourse),
  courseFireView: reads(courseFireView),
  claimedCourseFires: reads(claimedCourseFires),
  screenFireCandidates: reads(screenFireCandidates),
  cardShowsFire: reads(cardShowsFire),

  printCheckBill: writes(printCheckBill),
  setGuestsPaying: writes(setGuestsPaying),
  changeCheckServer: writes(changeCheckServer),
  moveCheck: writes(moveCheck),
  transferCheckLines: writes(transferCheckLines),
  mergeChecks: writes(mergeChecks),
  splitCheck: writes(splitCheck),
  compCheckLine: writes(compCheckLine),
  uncompCheckLine: writes(uncompCheckLine),
};
