import { statfsSync } from 'node:fs';
import { connect } from 'node:net';
import { socketHost } from '../printing/queue/printer-transport.ts';

/** What the health of a till depends on outside its own files. No probe fails: it says no, or null for "unknown". */
export interface HealthProbes {
  now(): number;
  freeDisk(dir: string): number | null;
  printerReachable(host: string, port: number): Promise<boolean>;
  cloudDate(): Promise<number | null>;
}

const PRINTER_TIMEOUT_MS = 1500;
const CLOUD_TIMEOUT_MS = 3000;
const CLOUD_DATE_KEPT_MS = 60_000;

export function defaultProbes(cloudUrl: string): HealthProbes {
  return {
    now: () => Date.now(),
    freeDisk: defaultFreeDisk,
    printerReachable: defaultPrinterReachable,
    cloudDate: cloudDateProbe(cloudUrl),
  };
}

function defaultFreeDisk(dir: string): number | null {
  try {
    const { bavail, bsize } = statfsSync(dir);
    return bavail * bsize;
  } catch {
    return null;
  }
}

/** Whether the printer takes a connection. Nothing is sent. */
function defaultPrinterReachable(
  host: string,
  port: number,
  timeoutMs = PRINTER_TIMEOUT_MS,
): Promise<boolean> {
  return new Promise<boolean>((resolve) => {
    const socket = connect({ host: socketHost(host), port });
    const timer = setTimeout(() => end(false), timeoutMs);
    function end(reachable: boolean): void {
      clearTimeout(timer);
      socket.destroy();
      resolve(reachable);
    }
    socket.once('connect', () => end(true)).on('error', () => end(false));
  }).catch(() => false);
}

/**
 * The cloud's time, which it is asked at most once a minute. That minute is measured by a clock that nobody sets: who
 * corrects the till's time sees the difference go at once.
 */
export function cloudDateProbe(
  cloudUrl: string,
  elapsedMs = () => performance.now(),
): HealthProbes['cloudDate'] {
  let last: { askedAt: number; answer: Promise<{ date: number | null; at: number }> } | undefined;
  return async () => {
    if (cloudUrl === '') return null;
    if (!last || elapsedMs() - last.askedAt >= CLOUD_DATE_KEPT_MS) {
      last = { askedAt: elapsedMs(), answer: askDate(cloudUrl).then((date) => ({ date, at: elapsedMs() })) };
    }
    const { date, at } = await last.answer;
    return date === null ? null : date + Math.round(elapsedMs() - at);
  };
}

/** Any answer tells the time, also a refusal. */
async function askDate(cloudUrl: string): Promise<number | null> {
  try {
    const answer = await fetch(cloudAddress(cloudUrl, '/v1/health'), {
      signal: AbortSignal.timeout(CLOUD_TIMEOUT_MS),
    });
    await answer.body?.cancel();
    const date = Date.parse(answer.headers.get('date') ?? '');
    return Number.isNaN(date) ? null : date;
  } catch {
    return null;
  }
}

export function cloudAddress(cloudUrl: string, path: string): string {
  return cloudUrl.replace(/\/+$/, '') + path;
}
