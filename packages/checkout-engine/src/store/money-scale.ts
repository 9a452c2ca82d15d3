import { DEFAULT_CURRENCY } from '@kavru/domain/country-packs';
import { moneyScale } from '@kavru/domain/money';
import type { Db } from './db.ts';

const CURRENCY_OF_TENANT = 'SELECT currency FROM locale_setting WHERE tenant_id = ?';

/** How many decimals the tenant's money has. */
export function moneyScaleIn(db: Db, tenantId: string): number {
  const setting = db.get<{ currency: string }>(CURRENCY_OF_TENANT, tenantId);
  return moneyScale(setting?.currency ?? DEFAULT_CURRENCY);
}
