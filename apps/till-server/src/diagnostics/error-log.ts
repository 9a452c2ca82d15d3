import { appendFileSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { isRecord } from '@kavru/domain/json-values';
import { NOBODY, redactText } from './redaction.ts';
import { scrubSecrets } from './secrets.ts';

// The unexpected failures of this process, in memory and in a file beside the database. Writing them down must never
// become a failure of its own, and no secret or name may get in.

export const ERROR_LOG_MAX_LINES = 200;
/** How many lines more the file may hold, so that it is not rewritten for each of them. */
export const ERROR_LOG_COMPACT_SLACK = 50;
export const ERROR_LOG_MAX_BYTES = 256 * 1024;
const MAX_WHERE = 200;
const MAX_MESSAGE = 500;
/** What is hidden may be longer or shorter than what takes its place, so more is read than is kept. */
const READ_WHERE = 2 * MAX_WHERE;
const READ_MESSAGE = 2 * MAX_MESSAGE;

export interface ErrorLogLine {
  at: string;
  /** What was running. */
  where: string;
  message: string;
}

export type ErrorRedactor = (text: string) => string;

/** There is one log in a process, and it lives as long. */
const log = {
  /** Oldest first. */
  lines: [] as ErrorLogLine[],
  path: null as string | null,
  /** What the file is known to hold. */
  fileLines: 0,
  fileBytes: 0,
  redactor: null as ErrorRedactor | null,
};

export function errorLogPathFor(dbPath: string): string {
  return join(dirname(dbPath), 'errors.jsonl');
}

export function recentErrors(): ErrorLogLine[] {
  return [...log.lines];
}

/** Continues the file's lines, and adds to them what was recorded before it was opened. */
export function initErrorLog(path: string | null): void {
  const pending = log.path === null ? log.lines : [];
  log.path = path;
  log.fileLines = 0;
  log.fileBytes = 0;
  if (path === null) return;

  const content = readOrEmpty(path);
  const stored = content.split('\n').filter((line) => line !== '');
  const loaded = stored.flatMap((line) => parseLine(line) ?? []);
  log.fileLines = stored.length;
  log.fileBytes = Buffer.byteLength(content);
  log.lines = [...loaded, ...pending].slice(-ERROR_LOG_MAX_LINES);

  const damaged = loaded.length < stored.length || (content !== '' && !content.endsWith('\n'));
  const tooLong = stored.length > ERROR_LOG_MAX_LINES || log.fileBytes > ERROR_LOG_MAX_BYTES;
  if (damaged || tooLong || pending.length > 0) compact();
}

function readOrEmpty(path: string): string {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return '';
  }
}

function parseLine(text: string): ErrorLogLine | null {
  try {
    const line: unknown = JSON.parse(text);
    if (!isRecord(line)) return null;
    const { at, where, message } = line;
    if (typeof at !== 'string' || typeof where !== 'string' || typeof message !== 'string') return null;
    return { at, where: where.slice(0, MAX_WHERE), message: message.slice(0, MAX_MESSAGE) };
  } catch {
    return null;
  }
}

/** Never fails: whoever calls it is already dealing with an error. */
export function recordError(where: string, error: unknown): void {
  try {
    const line: ErrorLogLine = {
      at: new Date().toISOString(),
      where: sanitise(where.slice(0, READ_WHERE)).slice(0, MAX_WHERE),
      message: sanitise(describe(error).slice(0, READ_MESSAGE)).slice(0, MAX_MESSAGE),
    };
    log.lines = [...log.lines, line].slice(-ERROR_LOG_MAX_LINES);
    if (log.path === null) return;
    const fileIsFull =
      log.fileLines + 1 > ERROR_LOG_MAX_LINES + ERROR_LOG_COMPACT_SLACK ||
      log.fileBytes > ERROR_LOG_MAX_BYTES;
    if (fileIsFull) compact();
    else append(log.path, line);
  } catch {
    // The line stays in memory, and the next rewrite of the file takes it along.
  }
}

function describe(error: unknown): string {
  return error instanceof Error ? `${error.constructor.name}: ${error.message}` : String(error);
}

function append(path: string, line: ErrorLogLine): void {
  const text = toText(line);
  appendFileSync(path, text, { mode: 0o600 });
  log.fileLines += 1;
  log.fileBytes += Buffer.byteLength(text);
}

function toText({ at, where, message }: ErrorLogLine): string {
  return `${JSON.stringify({ at, where, message })}\n`;
}

/** Rewrites the file with the lines in memory. One that cannot be written now is tried again with a later line. */
function compact(): void {
  if (log.path === null) return;
  const unfinished = `${log.path}.${process.pid}.tmp`;
  const text = log.lines.map(toText).join('');
  try {
    writeFileSync(unfinished, text, { mode: 0o600 });
    renameSync(unfinished, log.path);
    log.fileLines = log.lines.length;
    log.fileBytes = Buffer.byteLength(text);
  } catch {
    discard(unfinished);
  }
}

function discard(path: string): void {
  try {
    rmSync(path, { force: true });
  } catch {
    // What cannot be written may not be deletable either.
  }
}

// What must not be kept

/** Installed once the shop's people are known. Lines that were kept before are redacted as well. */
export function setErrorRedactor(redactor: ErrorRedactor | null): void {
  log.redactor = redactor;
  if (redactor === null) return;
  const before = log.lines;
  log.lines = before.map(({ at, where, message }) => ({
    at,
    where: sanitise(where).slice(0, MAX_WHERE),
    message: sanitise(message).slice(0, MAX_MESSAGE),
  }));
  const changed = log.lines.some(
    (line, index) => line.where !== before[index]?.where || line.message !== before[index]?.message,
  );
  if (changed) compact();
}

/** Before anybody's name is known, and when looking the names up fails, at least contact details go. */
function sanitise(text: string): string {
  const scrubbed = scrubSecrets(text);
  if (log.redactor === null) return redactText(scrubbed, NOBODY);
  try {
    return log.redactor(scrubbed);
  } catch {
    return redactText(scrubbed, NOBODY);
  }
}

// Failures that nobody caught

let recordsCrashes = false;

/** Only writes them down: what the process does about them stays as it is. */
export function installCrashRecorder(): void {
  if (recordsCrashes) return;
  recordsCrashes = true;
  process.on('uncaughtExceptionMonitor', (error, origin) => recordError(`process ${origin}`, error));
}
