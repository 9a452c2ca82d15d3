import { execFile } from 'node:child_process';
import { win32 } from 'node:path';

// On a network that Windows takes for a public one, its firewall keeps the screens out. The owner is told so.

export type NetworkProfile = 'public' | 'private';

export interface NetProfileWatch {
  start(): void;
  stop(): void;
  /** Null where it is not known, and on every other system. */
  current(): NetworkProfile | null;
}

const NET_PROFILE_EVERY_MS = 60_000;
const READ_TIMEOUT_MS = 10_000;
const COMMAND = 'Get-NetConnectionProfile | ForEach-Object { $_.NetworkCategory }';

export function createNetProfileWatch(
  platform: NodeJS.Platform = process.platform,
  readCategories: () => Promise<string> = askWindows,
): NetProfileWatch {
  let profile: NetworkProfile | null = null;
  let timer: NodeJS.Timeout | undefined;
  const read = async (): Promise<void> => {
    profile = await readCategories().then(parseNetworkProfile, () => null);
  };
  return {
    start() {
      if (platform !== 'win32' || timer) return;
      timer = setInterval(read, NET_PROFILE_EVERY_MS).unref();
      void read();
    },
    stop() {
      clearInterval(timer);
      timer = undefined;
    },
    current: () => profile,
  };
}

function parseNetworkProfile(output: string): NetworkProfile | null {
  const categories = output.split('\n').map((line) => line.trim().toLowerCase());
  if (categories.includes('public')) return 'public';
  return categories.includes('private') || categories.includes('domainauthenticated') ? 'private' : null;
}

function askWindows(): Promise<string> {
  // By its bare name, a program in the current folder would be run in its place.
  const system = process.env.SystemRoot ?? 'C:\\Windows';
  const powershell = win32.join(system, 'System32', 'WindowsPowerShell', 'v1.0', 'powershell.exe');
  return new Promise((resolve) => {
    execFile(
      powershell,
      ['-NoProfile', '-NonInteractive', '-Command', COMMAND],
      { timeout: READ_TIMEOUT_MS, windowsHide: true },
      (error, output) => resolve(error ? '' : output),
    );
  });
}
