import { mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { temporaryFolder } from '@kavru/tests/support/temporary-folder';
import { beforeEach, expect, it, vi } from 'vitest';

let folder: string;
let path: string;
let log: typeof import('./error-log.ts');

beforeEach(async () => {
  folder = temporaryFolder();
  // There is one log in a process, so every test gets a module of its own.
  vi.resetModules();
  log = await import('./error-log.ts');
  path = log.errorLogPathFor(join(folder, 'checkout.db'));
});

const line = (message: string) => ({ at: '2026-01-15T11:00:00.000Z', where: 'GET /api/sales', message });
const textOf = (count: number) =>
  Array.from({ length: count }, (_, index) => `${JSON.stringify(line(`old ${index}`))}\n`).join('');
const stored = () =>
  readFileSync(path, 'utf8')
    .trimEnd()
    .split('\n')
    .map((text) => JSON.parse(text).message as string);

it('keeps what failed before the log was opened, behind the earlier lines', () => {
  writeFileSync(path, textOf(1));
  log.recordError('start', new RangeError('too early'));
  log.initErrorLog(path);
  log.recordError('later', 'a text');
  expect(stored()).toEqual(['old 0', 'RangeError: too early', 'a text']);
  expect(log.recentErrors().map((error) => error.where)).toEqual(['GET /api/sales', 'start', 'later']);
  expect(statSync(path).mode & 0o777).toBe(0o600);
});

it('never grows beyond its limit', () => {
  writeFileSync(path, textOf(230));
  log.initErrorLog(path);
  expect(stored()).toHaveLength(200);
  for (let count = 1; count <= 50; count++) log.recordError('x', `new ${count}`);
  expect(stored()).toHaveLength(250);
  log.recordError('x', 'one too many');
  expect(stored()).toHaveLength(200);
  expect(stored().at(-1)).toBe('one too many');
  expect(log.recentErrors()).toHaveLength(200);
});

it('repairs a file that was cut off', () => {
  writeFileSync(path, `${textOf(150)}{"at":"2026`);
  log.initErrorLog(path);
  expect(stored()).toHaveLength(150);
  expect(readFileSync(path, 'utf8')).toBe(textOf(150));
});

it('goes on in memory when the file cannot be written', () => {
  mkdirSync(path);
  log.initErrorLog(path);
  log.recordError('x', 'lost on the disk');
  rmSync(path, { recursive: true });
  expect(log.recentErrors()).toHaveLength(1);
  log.setErrorRedactor((text) => text.replace('lost', 'found'));
  expect(stored()).toEqual(['found on the disk']);
  expect(readdirSync(folder)).toEqual(['errors.jsonl']);
});

it('holds no secret, and no name once names are known', () => {
  log.initErrorLog(path);
  log.recordError('x', new Error(`token=abc of Amina, ${'0612345678 '.repeat(60)}`));
  expect(stored()[0]).toMatch(/^Error: token=\[secret\] of Amina, \[telephone\]/);
  log.setErrorRedactor((text) => text.replaceAll('Amina', '[nom]'));
  expect(stored()[0]).toContain('of [nom], ');
  log.setErrorRedactor(() => {
    throw new Error('the database is closed');
  });
  log.recordError('x', `call 0612345678 ${'x'.repeat(600)}`);
  expect(stored()[1]).toMatch(/^call \[telephone\] x+$/);
  expect(stored()[1]).toHaveLength(500);
});
