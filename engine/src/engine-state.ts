import { closeSync, constants, ftruncateSync, openSync, writeFileSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import { moveIntoPlace } from '@kavru/checkout-engine/store/private-file';
import { messageOf } from '@kavru/domain/error-text';

/** What the host application knows of the engine, in the order in which its file has it. */
export interface EngineState {
  pid: number;
  /** Where the control service listens; 0 until it does. */
  ctlPort: number;
  /** "setup" on a device that is no till yet. */
  state: 'setup' | 'starting' | 'running' | 'failed';
  tillUrl: string | null;
  /** Why the till did not open. */
  error: string | null;
  brand: string;
}

const OWNER_ONLY = 0o600;

/** The host watches this file, so it is there as a whole wherever that can be. A till that cannot write it opens too. */
export function writeState(dataDir: string, state: EngineState): void {
  const path = join(dataDir, 'engine-state.json');
  const text = JSON.stringify(state);
  try {
    replaceWhole(path, text);
  } catch {
    try {
      writeInPlace(path, text);
    } catch (error) {
      console.log(`[engine] engine-state.json cannot be written: ${messageOf(error)}`);
    }
  }
}

function replaceWhole(path: string, text: string): void {
  writeFileSync(`${path}.tmp`, text, { mode: OWNER_ONLY });
  moveIntoPlace(`${path}.tmp`, path);
}

/** Over the old text, whose room is there even on a full disk. */
function writeInPlace(path: string, text: string): void {
  const file = openSync(path, constants.O_WRONLY | constants.O_CREAT, OWNER_ONLY);
  try {
    ftruncateSync(file, writeSync(file, text, 0));
  } finally {
    closeSync(file);
  }
}
