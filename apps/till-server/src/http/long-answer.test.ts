/*
 * Checks that long answers arrive complete and leave turns of the event loop to others, using
 * `setImmediate` callbacks as the other customers.
 */
import { Writable } from 'node:stream';
import { expect, test } from 'vitest';
import { longAnswer, sendPieces } from './long-answer.ts';

test('a long list comes whole, and whoever waits at the counter is served before its end', async () => {
  let served = 0;
  const servedBefore: number[] = [];
  function* parts() {
    for (const part of [[{ name: 'thé' }, { name: ']}' }], [], [{ name: 'أتاي' }]]) {
      servedBefore.push(served);
      setImmediate(() => {
        served += 1;
      });
      yield part;
    }
  }
  const { body } = await longAnswer({ version: '1' }, 'products', parts());
  expect(JSON.parse(Buffer.concat(body as Uint8Array[]).toString())).toEqual({
    version: '1',
    products: [{ name: 'thé' }, { name: ']}' }, { name: 'أتاي' }],
  });
  // The empty part brings no pause, so the third is read with still only one served.
  expect(servedBefore).toEqual([0, 1, 1]);
});

/**
 * Each buffer is filled with its own number, so its first byte identifies it.
 */
const MEGABYTES = [1, 2, 3].map((fill) => Buffer.alloc(1024 * 1024, fill));

test('the counter is served while a long file goes to a reader who takes everything at once', async () => {
  const happened: unknown[] = [];
  const reader = new Writable({
    write(piece: Buffer, _encoding, taken) {
      happened.push(piece[0]);
      setImmediate(() => happened.push('served'));
      taken();
    },
  });
  await sendPieces(reader, MEGABYTES);
  // A piece exceeds the 512 kB between pauses. No pause follows the last one.
  expect(happened).toEqual([1, 'served', 2, 'served', 3]);
  expect(reader.writableEnded).toBe(true);
});

test('a long file is given up when its reader stalls and goes away', async () => {
  // The write is never confirmed, so no 'drain' comes and only 'close' ends the wait.
  const reader = new Writable({ write: () => setImmediate(() => reader.destroy()) });
  await sendPieces(reader, MEGABYTES);
  expect(reader.writableEnded).toBe(false);
});
