/*
 * Drives writePrivateFile against a renameSync that refuses a set number of times before it works
 * again. The spy sits on the fs object, and syncBuiltinESMExports carries it over to the named
 * import in private-file.ts.
 */
import fs, { readdirSync, readFileSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { dirname, join } from 'node:path';
import { temporaryFolder } from '@kavru/tests/support/temporary-folder';
import { expect, onTestFinished, test, vi } from 'vitest';
import { writePrivateFile } from './private-file.ts';

/** As Windows does as long as a virus scanner has the file open. */
function refuseRenames(times: number): void {
  const renames = vi.spyOn(fs, 'renameSync');
  for (let refused = 0; refused < times; refused += 1) {
    renames.mockImplementationOnce(() => {
      throw Object.assign(new Error('operation not permitted'), { code: 'EPERM' });
    });
  }
  syncBuiltinESMExports();
  onTestFinished(() => {
    renames.mockRestore();
    syncBuiltinESMExports();
  });
}

test('a file that another program holds for a moment is replaced, and one that it keeps stays whole', () => {
  const path = join(temporaryFolder(), 'device.json');
  writePrivateFile(path, 'first');
  // Four refusals use up the pauses of 5, 10, 20 and 40 ms, and the fifth rename succeeds.
  refuseRenames(4);
  writePrivateFile(path, 'second');
  expect(readFileSync(path, 'utf8')).toBe('second');

  // The sixth refusal finds no pause left, so the error is thrown and the `.new` file removed.
  refuseRenames(100);
  expect(() => writePrivateFile(path, 'third')).toThrow('not permitted');
  expect(readFileSync(path, 'utf8')).toBe('second');
  expect(readdirSync(dirname(path))).toEqual(['device.json']);
});
