import { addProduct } from '@kavru/tests/support/catalogue';
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop } from '@kavru/tests/support/shop';
import { expect, test } from 'vitest';
import { ensureUnsettledTables } from './unsettled-tables.ts';

test('a till whose earlier version skipped products asks for the whole catalogue once more, also after a power cut', () => {
  const shop = openTestShop();
  const { db, engine, tenantId } = shop;
  const { run } = db;
  const powerCut = () => {
    throw new Error('power cut');
  };
  const openAgain = (isOfEarlierVersion: boolean) => {
    db.run('UPDATE catalogue_sync_state SET applied_version = 9');
    if (isOfEarlierVersion) {
      db.run('DROP TABLE skipped_product');
      db.run = powerCut;
      expect(() => ensureUnsettledTables(db)).toThrow('power cut');
      db.run = run;
    }
    ensureUnsettledTables(db);
    return engine.getCatalogueSyncState().appliedVersion;
  };
  expect(openAgain(true)).toBe(9);
  const skipped = { tenant_id: tenantId, action: 'catalogue.cloud_skipped', subject_id: 'soap' };
  insertRow(db, 'audit_event', { audit_id: 'skipped', ...skipped, detail: '{"version":4}' });
  expect([openAgain(true), openAgain(false)]).toEqual([0, 9]);
  // A product that is here may lack a later price.
  addProduct(shop, 'soap', { unitPrice: '9', cloud_version: 3 });
  expect(openAgain(true)).toBe(0);
  db.run('UPDATE product SET cloud_version = 5');
  expect(openAgain(true)).toBe(9);
});
