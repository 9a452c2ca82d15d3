import type { Writable } from 'node:stream';
import { setImmediate as letOthersAct } from 'node:timers/promises';
import { partsOf } from '@kavru/checkout-engine/slices';
import { JsonResponse } from './raw-response.ts';

const COMMA = Buffer.from(',');

/** A text of more than some hundred kB takes four times as long to write, for each of its letters. */
const ENTRIES_PER_TEXT = 100;

/**
 * The JSON of `head` with one more field, a list that takes long to read and to write. This is done part by part, and
 * in between the till serves whoever else is waiting.
 */
export async function longAnswer<Head extends object, Name extends string, Entry>(
  head: Head,
  listName: Name,
  parts: Iterable<readonly Entry[]>,
): Promise<JsonResponse<Head & Record<Name, Entry[]>>> {
  const written: Buffer[] = [];
  // Reading the head took its time too.
  await letOthersAct();
  for (const part of parts) {
    if (part.length === 0) continue;
    for (const entries of partsOf(part, ENTRIES_PER_TEXT)) {
      if (written.length > 0) written.push(COMMA);
      // Cut from the text, the brackets would have all of it copied twice more.
      written.push(Buffer.from(JSON.stringify(entries)).subarray(1, -1));
    }
    await letOthersAct();
  }
  // The parts belong before the last two brackets: that of the list and that of the whole.
  const empty = Buffer.from(JSON.stringify({ ...head, [listName]: [] }));
  return new JsonResponse([empty.subarray(0, -2), ...written, empty.subarray(-2)]);
}

const BYTES_BETWEEN_PAUSES = 512 * 1024;

/**
 * Ends an answer with its pieces. Handed over at once, they would be sent for as long as a quick browser takes them,
 * and nobody else served meanwhile. Handed over one by one, each small piece would cost as much as a large one.
 */
export async function sendPieces(answer: Writable, pieces: readonly Uint8Array[]): Promise<void> {
  let together: Uint8Array[] = [];
  let size = 0;
  for (const piece of pieces) {
    if (size >= BYTES_BETWEEN_PAUSES) {
      answer.write(Buffer.concat(together, size));
      [together, size] = [[], 0];
      await takenBy(answer);
    }
    if (answer.destroyed) return;
    together.push(piece);
    size += piece.length;
  }
  answer.end(Buffer.concat(together, size));
}

/** Resolves in a later turn of the event loop, when the reader has caught up or has gone. */
async function takenBy(answer: Writable): Promise<void> {
  if (answer.writableNeedDrain) {
    await new Promise<void>((resolve) => {
      const done = () => {
        answer.off('drain', done).off('close', done);
        resolve();
      };
      answer.on('drain', done).on('close', done);
    });
  }
  await letOthersAct();
}
