import { reads, writes } from '../contexts.ts';
import { postedDocumentCount } from '../lookups.ts';
import { applyCloudLocale } from './cloud-locale.ts';
import { applyJoinLocale, backfillLocaleSync, setLocaleSettings } from './locale-changes.ts';
import { applyOutletKind, getOutletKind } from './outlet-kind.ts';
import { businessDateNow, getCountryPack, getLocaleSettings } from './settings.ts';
import { applyPendingZone } from './zone-changes.ts';

export const localeMethods = {
  getLocaleSettings: reads(getLocaleSettings),
  getCountryPack: reads(getCountryPack),
  businessDateNow: reads(businessDateNow),
  postedDocumentCount: reads(postedDocumentCount),

  setLocaleSettings: writes(setLocaleSettings),
  backfillLocaleSync: writes(backfillLocaleSync),
  applyJoinLocale: writes(applyJoinLocale),
  applyCloudLocale: writes(applyCloudLocale),
  applyPendingZone: writes(applyPendingZone),

  getOutletKind: reads(getOutletKind),
  applyOutletKind: reads(applyOutletKind),
};
