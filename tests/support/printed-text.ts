import { CP858 } from '@kavru/till-server/printing/bytes/code-page-858';

const CHARACTERS: ReadonlyMap<number, string> = new Map(
  [...CP858].map(([character, byte]) => [byte, character]),
);

const ESC = 0x1b;
const GS = 0x1d;
const LINE_FEED = 0x0a;

/** Bytes of each command, the command itself included. Unknown ones fail the test that prints them. */
const ESC_LENGTH: ReadonlyMap<string, number> = new Map([
  ['@', 2],
  ['t', 3],
  ['a', 3],
  ['E', 3],
  ['d', 3],
  ['B', 4],
  ['p', 5],
]);
const GS_LENGTH: ReadonlyMap<string, number> = new Map([
  ['!', 3],
  ['B', 3],
  ['h', 3],
  ['w', 3],
  ['H', 3],
  ['V', 4],
]);

/**
 * What a person reads on a ticket, line by line. Sizes and emphasis are left out; a barcode reads
 * "[barcode 4006381333931]" and a drawn line "[image 576x32]".
 */
export function printedLines(ticket: Uint8Array): string[] {
  const lines: string[] = [];
  let line = '';
  for (let at = 0; at < ticket.length; ) {
    const byte = ticket[at]!;
    if (byte === ESC || byte === GS) {
      const command = readCommand(ticket, at);
      if (command.shows) lines.push(command.shows);
      at += command.length;
      continue;
    }
    if (byte === LINE_FEED) {
      lines.push(line);
      line = '';
    } else {
      line += byte < 128 ? String.fromCharCode(byte) : CHARACTERS.get(byte);
    }
    at += 1;
  }
  return line === '' ? lines : [...lines, line];
}

function readCommand(ticket: Uint8Array, at: number): { length: number; shows?: string } {
  const name = String.fromCharCode(ticket[at + 1]!);
  const value = (offset: number): number => ticket[at + offset]!;
  if (ticket[at] === GS && name === 'k') {
    const code = String.fromCharCode(...ticket.subarray(at + 4, at + 4 + value(3)));
    return { length: 4 + value(3), shows: `[barcode ${code}]` };
  }
  if (ticket[at] === GS && name === 'v') {
    const widthBytes = value(4) + value(5) * 256;
    const height = value(6) + value(7) * 256;
    return { length: 8 + widthBytes * height, shows: `[image ${widthBytes * 8}x${height}]` };
  }
  const length = (ticket[at] === ESC ? ESC_LENGTH : GS_LENGTH).get(name);
  if (length === undefined) throw new Error(`unknown printer command ${ticket[at]} ${name}`);
  return { length };
}
