/*
 * Binds the locale functions to an engine, so callers give a tenant and values but no database:
 * functions that take a bare Db go through withDb, and those that take an EngineContext go through
 * withContext.
 */
import { withContext, withDb } from '../contexts.ts';
import { applyCloudLocale } from './cloud-locale.ts';
import { applyJoinLocale, backfillLocaleSync, setLocaleSettings } from './locale-changes.ts';
import { applyOutletKind, getOutletKind } from './outlet-kind.ts';
import { businessDateNow, getCountryPack, getLocaleSettings } from './settings.ts';

/**
 * applyOutletKind needs only the database although it writes.
 */
export const localeMethods = {
  getLocaleSettings: withDb(getLocaleSettings),
  getCountryPack: withDb(getCountryPack),
  businessDateNow: withDb(businessDateNow),

  setLocaleSettings: withContext(setLocaleSettings),
  backfillLocaleSync: withContext(backfillLocaleSync),
  applyJoinLocale: withContext(applyJoinLocale),
  applyCloudLocale: withContext(applyCloudLocale),

  getOutletKind: withDb(getOutletKind),
  applyOutletKind: withDb(applyOutletKind),
};
