import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { afterAll } from 'vitest';
import { builtEngine } from './builds.ts';
// Hooks after the tests run last to first: so the processes have ended before their folders are deleted.
import './temporary-folder.ts';

/** A process as its host sees it. */
export interface RunningProcess {
  pid: number | undefined;
  /** Everything that it has written so far. */
  output(): string;
  /** Types a line into it. */
  write(line: string): void;
  /** From now on nobody takes what it writes. */
  stopReading(): void;
  /** Its exit code; null when a signal ended it. */
  ended: Promise<number | null>;
  /** Resolves when the process is gone. */
  kill(signal: NodeJS.Signals): Promise<number | null>;
}

const running = new Set<RunningProcess>();

afterAll(async () => {
  for (const started of running) await started.kill('SIGKILL');
});

/** Runs the built engine, or the development host, as its own process until the end of the test file. */
export function startProcess(script: 'main' | 'dev/run-till', ...args: string[]): RunningProcess {
  if (script === 'main') return startScript('engine/src/main.ts', ...args);
  return run(join(builtEngine(), `${script}.js`), args);
}

/** The same for a script of the tests, named by its path from the repository's root. */
export function startScript(source: string, ...args: string[]): RunningProcess {
  return run(join(builtEngine(source), 'main.js'), args);
}

function run(file: string, args: string[]): RunningProcess {
  const child = spawn(process.execPath, [file, ...args], {
    // New databases keep their key in a file then, and not in the secret store of whoever runs the test.
    env: { ...process.env, KAVRU_MDNS: '0', DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nowhere' },
  });
  let output = '';
  for (const stream of [child.stdout, child.stderr]) {
    stream.setEncoding('utf8').on('data', (text: string) => {
      output += text;
    });
  }
  const ended = new Promise<number | null>((resolve) => child.once('close', resolve));
  const started: RunningProcess = {
    pid: child.pid,
    output: () => output,
    write: (line) => void child.stdin.write(`${line}\n`),
    stopReading() {
      child.stdout.destroy();
      child.stderr.destroy();
    },
    ended,
    kill(signal) {
      child.kill(signal);
      return ended;
    },
  };
  running.add(started);
  void ended.then(() => running.delete(started));
  return started;
}
