/*
 * Plays the case in which the cloud takes a staff change over but its answer is lost, the till
 * restarts on the same database, and the PIN changes again before the next pass. The second PIN
 * has to win on both sides and leave no remembered request behind.
 */
import { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import { openDatabase } from '@kavru/checkout-engine/store/open-database';
import type { JsonRecord } from '@kavru/domain/json-values';
import { openLinkedShop } from '@kavru/tests/support/cloud/linked-shop';
import { expect, it, onTestFinished } from 'vitest';
import { syncMultiTill } from './multi-till/pass.ts';

const PROPOSE_STAFF = 'POST /v1/staff/changes';

it('a PIN that was changed twice is the last one everywhere, also when the till was switched off between', async () => {
  const { engine, client, config, cloud, owner, cashier, tenantId, path } = await openLinkedShop();
  const { staffId } = cashier;
  let held: JsonRecord = { version: 0 };
  cloud.answer(PROPOSE_STAFF, ({ body }) => {
    const proposal = (body.proposals as JsonRecord[]).find((one) => one.staffId === staffId)!;
    // A proposal counts only against the version held here. The first moves it from 0 to 1, so a
    // further one still based on 0 gets the held state back as a conflict.
    if (proposal.baseVersion !== held.version) return { body: { applied: [], conflicts: [held] } };
    held = { ...(proposal.staff as object), staffId, version: Number(held.version) + 1 };
    return { body: { applied: [{ staffId, version: held.version }], conflicts: [] } };
  });
  engine.resetStaffPin({ ...owner, staffId, newPin: '1111' });
  cloud.next(PROPOSE_STAFF, { lost: 'answer' });
  await syncMultiTill(engine, client, config);

  const db = openDatabase(path);
  onTestFinished(() => db.close());
  const remembered = JSON.stringify(db.all('SELECT * FROM unanswered_request'));
  expect(remembered).toContain(staffId);
  // What is stored is the field names and a digest over their values, not the PIN's hash itself.
  expect(remembered).not.toContain(held.pinHash);
  const restarted = new CheckoutEngine(db);
  restarted.resetStaffPin({ ...owner, staffId, newPin: '2222' });
  const { pin_hash: newest } = restarted.getStaffRow(staffId, tenantId);
  // The first pass may end in that conflict, which leaves the second to propose against version 1.
  for (let round = 0; round < 2; round += 1) await syncMultiTill(restarted, client, config);
  expect([held.pinHash, restarted.getStaffRow(staffId, tenantId).pin_hash]).toEqual([newest, newest]);
  expect(db.all('SELECT * FROM unanswered_request')).toEqual([]);
});
