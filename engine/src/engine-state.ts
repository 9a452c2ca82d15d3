import { renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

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

/** The host watches this file, so it is always there as a whole. */
export function writeState(dataDir: string, state: EngineState): void {
  const path = join(dataDir, 'engine-state.json');
  writeFileSync(`${path}.tmp`, JSON.stringify(state), { mode: 0o600 });
  renameSync(`${path}.tmp`, path);
}
