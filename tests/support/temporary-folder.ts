import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll } from 'vitest';

const folders: string[] = [];

afterAll(async () => {
  // A worker may still write there. Each new try begins from the start; one of `rmSync` would leave the new file.
  for (const folder of folders) await rm(folder, { recursive: true, force: true, maxRetries: 10 });
});

/** An empty folder, deleted at the end of the test file. */
export function temporaryFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'kavru-test-'));
  folders.push(folder);
  return folder;
}
