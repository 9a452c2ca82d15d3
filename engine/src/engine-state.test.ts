import { mkdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { temporaryFolder } from '@kavru/tests/support/temporary-folder';
import { expect, test, vi } from 'vitest';
import { type EngineState, writeState } from './engine-state.ts';

test('the host hears of the engine as long as its file can be written in any way, and the engine goes on without', () => {
  const folder = temporaryFolder();
  const path = join(folder, 'engine-state.json');
  const log = vi.spyOn(console, 'log').mockImplementation(() => {});
  const write = (state: Partial<EngineState>) => writeState(folder, state as EngineState);
  write({ state: 'starting', brand: 'kavru' });

  mkdirSync(`${path}.tmp`);
  write({ state: 'running' });
  expect(readFileSync(path, 'utf8')).toBe('{"state":"running"}');
  expect(log).not.toHaveBeenCalled();

  rmSync(path);
  mkdirSync(path);
  write({ state: 'failed' });
  expect(log.mock.calls).toEqual([[expect.stringContaining('engine-state.json cannot be written: EISDIR')]]);
});
