/*
 * Calls the backup routes as the owner on a test till and checks what is listed, what is refused
 * and what is shared. Each test opens its own shop and till, so the folder starts without sets.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { openTestShop } from '@kavru/tests/support/shop';
import { openTill } from '@kavru/tests/support/till';
import { expect, onTestFinished, test, vi } from 'vitest';
import { backupRoutes } from './backup-routes.ts';

test('the manager sees the backup that was just made, and the twenty newest', async () => {
  const shop = openTestShop();
  const till = await openTill(shop, [backupRoutes]);
  const list = async () => (await till.call(shop.owner, 'GET /api/backups')).body;
  const { dir, backups } = await list();
  expect(backups).toEqual([]);

  const made = (await till.call(shop.owner, 'POST /api/backup')).body;
  expect(made).toEqual({
    dir,
    backup: {
      name: expect.stringMatching(/^kavru-backup-\d{8}T\d{6}Z$/),
      createdAt: expect.any(String),
      sizeBytes: expect.any(Number),
      sha256: expect.stringMatching(/^[0-9a-f]{64}$/),
    },
  });
  // Days 10 to 34 make 25 older sets, 26 with the real one, so the list has to be cut to 20. A
  // date such as 2020-01-34 does no harm, since times are compared as text.
  for (let day = 10; day < 35; day++) {
    const older = join(dir, `kavru-backup-${day}`);
    writeFileSync(`${older}.db`, '');
    writeFileSync(`${older}.manifest.json`, JSON.stringify({ createdAt: `2020-01-${day}` }));
  }
  const listed = (await list()).backups;
  expect(listed).toHaveLength(20);
  expect(listed[0]).toEqual(made.backup);
});

test('a second backup in the same second is refused, and the first one stays', async () => {
  const shop = openTestShop();
  const till = await openTill(shop, [backupRoutes]);
  // Holds the clock still: the name of a set goes down to the second, so both calls must fall in
  // the same one.
  vi.setSystemTime(Date.now());
  onTestFinished(() => void vi.useRealTimers());
  const { backup } = (await till.call(shop.owner, 'POST /api/backup')).body;
  const second = await till.call(shop.owner, 'POST /api/backup');
  expect(second).toMatchObject({ status: 409, body: { error: 'backup_exists' } });
  expect((await till.call(shop.owner, 'GET /api/backups')).body.backups).toEqual([backup]);
});

test('answers others while it copies, and writes one copy for two who ask', async () => {
  const shop = openTestShop();
  const till = await openTill(shop, [backupRoutes]);
  // Neither call is awaited here, so the list below is asked for while the copy is still being
  // written.
  const asked = [1, 2].map(() => till.call(shop.owner, 'POST /api/backup'));
  expect((await till.call(shop.owner, 'GET /api/backups')).body.backups).toEqual([]);
  const [first, second] = await Promise.all(asked);
  // Equal bodies show that the second caller got the first one's copy and not a 409.
  expect([first!.status, second!.body]).toEqual([200, first!.body]);
});
