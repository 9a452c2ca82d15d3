import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { writePrivateFile } from '@kavru/checkout-engine/store/private-file';
import { lockDataFolder } from '@kavru/engine/folder-lock';
import type { CommandLine } from './command-line.ts';
import { type DemoName, USUAL_CLOUD_URL } from './demos.ts';
import type { Furnished } from './staff.ts';

/** What lets a newcomer in. */
export type Access = { ownerPin: string } & Partial<Furnished>;

export interface FirstTill {
  demo: DemoName;
  /** Missing as long as the shop is not whole. */
  access?: Access;
}

export interface JoinedTill {
  demo: 'joined';
  cloudUrl: string;
}

export interface DemoFolder {
  path: string;
  /** The engine's. */
  dataDir: string;
  /** The stand-in cloud's. */
  cloudDir: string;
  till: FirstTill | JoinedTill;
  remember(till: FirstTill | JoinedTill): void;
  /** Leaves nothing of a till that was new at this start and never got into a shop. */
  discardIfUnused(): void;
}

const RECORD = 'demo.json';
/** What a start leaves that ends before its record is written. */
const BEFORE_RECORD = ['engine.lock', `${RECORD}.new`];

/**
 * Takes the folder for as long as this process lives. A shop whose furnishing was interrupted is thrown away: nobody
 * has been told its PINs. Nothing is ever deleted in a folder that has no record.
 */
export function takeFolder(asked: CommandLine): DemoFolder {
  const { folder: path } = asked;
  const recordPath = join(path, RECORD);
  const dataDir = join(path, 'data');
  const cloudDir = join(path, 'cloud');

  mkdirSync(path, { recursive: true, mode: 0o700 });
  if (!existsSync(recordPath) && readdirSync(path).some((name) => !BEFORE_RECORD.includes(name))) {
    throw new Error(`${path} holds other files: name an empty or a new folder.`);
  }
  if (!lockDataFolder(path)) throw new Error(`The till of ${path} is running already.`);

  const found = existsSync(recordPath) ? readRecord(recordPath) : null;
  const till = found ?? newTill(asked);
  assertAsAsked(till, asked);
  const remember: DemoFolder['remember'] = (now) =>
    writePrivateFile(recordPath, JSON.stringify(now, null, 2));
  if (!found) remember(till);

  const isFirst = till.demo !== 'joined';
  for (const part of isFirst ? [dataDir, cloudDir] : [dataDir]) {
    if (isFirst && !till.access) rmSync(part, { recursive: true, force: true });
    mkdirSync(part, { recursive: true, mode: 0o700 });
  }
  return {
    path,
    dataDir,
    cloudDir,
    till,
    remember,
    discardIfUnused() {
      const isUsed = found !== null || existsSync(join(dataDir, 'device', 'device.json'));
      if (!isUsed) rmSync(path, { recursive: true, force: true });
    },
  };
}

function newTill({ demo = 'shop', joinCode }: CommandLine): FirstTill | JoinedTill {
  return joinCode ? { demo: 'joined', cloudUrl: USUAL_CLOUD_URL } : { demo };
}

function assertAsAsked({ demo: held }: FirstTill | JoinedTill, asked: CommandLine): void {
  const wanted = asked.joinCode ? 'joined' : (asked.demo ?? held);
  if (wanted !== held) {
    const what = held === 'joined' ? 'a till that joined a shop' : `the demo "${held}"`;
    throw new Error(`${asked.folder} holds ${what}: name another folder.`);
  }
  if (asked.cloudUrl && held !== 'joined') throw new Error('--cloud goes with --join.');
}

/** The parser's own message would quote the file, and with it the PINs. */
function readRecord(path: string): FirstTill | JoinedTill {
  try {
    return JSON.parse(readFileSync(path, 'utf8'));
  } catch {
    throw new Error(`${path} is damaged: delete its folder for a new start.`);
  }
}
