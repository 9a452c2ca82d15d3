import { setImmediate as letOthersAct } from 'node:timers/promises';
import { JsonResponse } from './raw-response.ts';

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
    const comma = written.length === 0 ? '' : ',';
    written.push(Buffer.from(comma + JSON.stringify(part).slice(1, -1)));
    await letOthersAct();
  }
  // The parts belong before the last two brackets: that of the list and that of the whole.
  const empty = JSON.stringify({ ...head, [listName]: [] });
  return new JsonResponse(
    Buffer.concat([Buffer.from(empty.slice(0, -2)), ...written, Buffer.from(empty.slice(-2))]),
  );
}
