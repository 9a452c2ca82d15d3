import { reads, writes } from '../contexts.ts';
import { applyCloudLocale } from './cloud-locale.ts';
import { applyJoinLocale, backfillLocaleSync, setLocaleSettings } from './locale-changes.ts';
import { applyOutletKind, getOutletKind } from './outlet-kind.ts';
import { businessDateNow, getCountryPack, getLocaleSettings } from './settings.ts';

export const localeMethods = {
  getLocaleSettings: reads(getLocaleSettings),
  getCountryPack: reads(getCountryPack),
  businessDateNow: reads(businessDateNow),

  setLocaleSettings: writes(setLocaleSettings),
  backfillLocaleSync: writes(backfillLocaleSync),
  applyJoinLocale: writes(applyJoinLocale),
  applyCloudLocale: writes(applyCloudLocale),

  getOutletKind: reads(getOutletKind),
  applyOutletKind: reads(applyOutletKind),
};
