import { closeSync, openSync, statSync, writeSync } from 'node:fs';
import { openTestDatabase } from '@kavru/tests/support/database';
import { expect, it } from 'vitest';
import { integrityCheck } from './integrity-check.ts';

it('finds out that the disk lost a part of the shop, while the till has it open', async () => {
  const { db, path } = openTestDatabase();
  db.run("INSERT INTO device_sequence (device_id, next_sequence) VALUES ('till', 7)");
  expect(await integrityCheck(path)).toEqual({ ok: true, detail: 'ok' });

  const file = openSync(path, 'r+');
  writeSync(file, Buffer.alloc(4096), 0, 4096, Math.floor(statSync(path).size / 2));
  closeSync(file);
  expect(await integrityCheck(path)).toMatchObject({
    ok: false,
    detail: expect.stringMatching(/malformed|Tree/),
  });
});
