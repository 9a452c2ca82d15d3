/*
 * Turns the command's arguments into a `CommandLine` or throws one line that tells the user what
 * to change. `readCommandLine` lets `parseArgs` sort the options, checks their values and the pair
 * that excludes each other, and derives the data folder last. Nothing here touches the disk, so a
 * refusal leaves no folder behind.
 */
import { join, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { DEMOS, type DemoName } from './demos.ts';

export const USAGE = `npm start                         a furnished grocery
npm start -- --demo restaurant    a restaurant with tables, recipes and a kitchen screen
npm start -- --demo empty         a bare shop, with the setup wizard
npm start -- --join CODE          one more till of a shop that is running; --cloud URL names its cloud

  --folder PATH    where the data lies, instead of a folder in .dev
  --port NUMBER    the till's port; 0 takes any free one
  --lan            lets the tablets and tills of the local network pair, instead of this machine's browser`;

export interface CommandLine {
  help: boolean;
  /** When neither this nor `joinCode` is given: what the folder holds, else the shop. */
  demo: DemoName | undefined;
  joinCode: string | undefined;
  cloudUrl: string | undefined;
  folder: string;
  port: number | undefined;
  lan: boolean;
}

const TEXT = { type: 'string' } as const;
const FLAG = { type: 'boolean' } as const;
const OPTIONS = { demo: TEXT, join: TEXT, cloud: TEXT, folder: TEXT, port: TEXT, lan: FLAG, help: FLAG };

/** It becomes part of a folder's name. */
const JOIN_CODE = /^[A-Z0-9-]{1,64}$/;
/** With room for the ports beside the till's. */
const PORT_MIN = 1026;
/**
 * The till's neighbours lie up to two ports below it and one above: 1026 reaches down to 1024, and
 * 65 534 up to 65 535, the highest there is.
 */
const PORT_MAX = 65_534;

/** What is wrong is thrown as one line. */
export function readCommandLine(args: string[], home: string): CommandLine {
  const given = optionsIn(args);
  const demo = given.demo === undefined ? undefined : demoOf(given.demo);
  // Upper case comes before the test and the folder's name, so `ab-1` and `AB-1` both lead to
  // `joined-AB-1`.
  const joinCode = given.join?.toUpperCase();
  if (joinCode !== undefined && !JOIN_CODE.test(joinCode)) {
    throw new Error('--join takes the code from "Caisses et magasins" of the first till.');
  }
  if (demo && joinCode)
    throw new Error('--join and --demo exclude each other: a till that joins gets its shop.');
  if (given.cloud !== undefined && !/^https?:\/\/\S+$/.test(given.cloud)) {
    throw new Error('--cloud takes the address that the first till printed.');
  }
  // `resolve('')` is the working directory, which an empty value would otherwise pick unasked.
  if (given.folder === '') throw new Error('--folder takes a path.');
  return {
    help: given.help === true,
    demo,
    joinCode,
    cloudUrl: given.cloud,
    folder: resolve(given.folder ?? join(home, joinCode ? `joined-${joinCode}` : (demo ?? 'shop'))),
    port: given.port === undefined ? undefined : portOf(given.port),
    lan: given.lan === true,
  };
}

function optionsIn(args: string[]) {
  try {
    return parseArgs({ args, options: OPTIONS }).values;
  } catch (error) {
    // The parser may add advice after its first sentence; the cut drops that and the full stop,
    // which the next line puts back.
    const [fault] = (error as Error).message.split(/\.?\n|\. /);
    throw new Error(`${fault}. See npm start -- --help`);
  }
}

function demoOf(name: string): DemoName {
  // An inherited name such as `toString` must not pass for a demo, hence the test for an own key.
  if (Object.hasOwn(DEMOS, name)) return name as DemoName;
  throw new Error(
    `There is no demo ${JSON.stringify(name)}: choose one of ${Object.keys(DEMOS).join(', ')}.`,
  );
}

function portOf(text: string): number {
  // `Number` alone would take `1e4`, `0x1000` and an empty text; -1 fails the range test below.
  const port = /^\d+$/.test(text) ? Number(text) : -1;
  if (port === 0 || (port >= PORT_MIN && port <= PORT_MAX)) return port;
  throw new Error(`--port takes a number from ${PORT_MIN} to ${PORT_MAX}, or 0 for any free port.`);
}
