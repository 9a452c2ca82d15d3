/*
 * Exercises `sendToPrinter` over real sockets, against a simulated printer whose behaviour each
 * test picks or a port that leaves connections unanswered. The tests check what arrives on the
 * printer's side and which error the caller gets; the print queue stores a `PrinterError`'s code
 * as the job's error. Whatever a test opens registers its own closing in `closing`, which is
 * emptied after each test.
 */
import { once } from 'node:events';
import { connect } from 'node:net';
import { Worker } from 'node:worker_threads';
import { startReceiptPrinter } from '@kavru/tests/support/receipt-printer';
import { afterEach, expect, test } from 'vitest';
import { sendToPrinter } from './printer-transport.ts';

/**
 * Each line has 15 characters but 16 bytes, as ç takes two in UTF-8: 320 bytes in all.
 */
const TICKET = Buffer.from('Reçu de caisse\n'.repeat(20));
/** More than the buffers between till and printer hold. */
const ENDLESS_TICKET = new Uint8Array(64 * 1024 * 1024);

const closing: (() => unknown)[] = [];
afterEach(async () => {
  // `splice(0)` empties the list first, so a closing that throws is not run again after the next
  // test.
  for (const close of closing.splice(0)) await close();
});

async function printer(...behaviour: Parameters<typeof startReceiptPrinter>) {
  const started = await startReceiptPrinter(...behaviour);
  closing.push(() => started.turnOff());
  return started;
}

test('prints the whole ticket on a slow printer that talks back and keeps the line open', async () => {
  const long = Buffer.alloc(400_000, 'x');
  const { host, port, waitForTickets } = await printer({
    slowMs: 5,
    status: Buffer.alloc(64, 0x12),
    keepOpen: true,
  });

  await sendToPrinter(host, port, long);

  expect((await waitForTickets(1))[0]!.equals(long)).toBe(true);
});

test('says that it has reached the printer before the first byte', async () => {
  const { host, port, tickets, waitForTickets } = await printer();
  const seen: number[] = [];

  await sendToPrinter(host, port, TICKET, 4000, { onConnect: () => seen.push(tickets.length) });
  // An IPv4 address in bracketed IPv6 form must work too, and an empty document still makes a
  // connection, counted below as a ticket of length 0.
  await sendToPrinter(`[::ffff:${host}]`, port, new Uint8Array());

  expect(seen).toEqual([0]);
  expect((await waitForTickets(2)).map((ticket) => ticket.length)).toEqual([TICKET.length, 0]);
});

test('does not blame the printer for the time that the till was busy itself', async () => {
  const { host, port, waitForTickets } = await printer();
  // After this, overdue timers have their turn before anything is read from the network.
  await new Promise((resolve) => setImmediate(resolve));
  const sent = sendToPrinter(host, port, TICKET, 200);
  // Blocks the event loop for 400 ms, twice the timeout, so the limit has passed before any socket
  // event can be handled.
  const until = performance.now() + 400;
  while (performance.now() < until);

  await sent;
  expect((await waitForTickets(1))[0]).toHaveLength(TICKET.length);
});

test('passes on why the caller stopped the job at the connection, and prints nothing', async () => {
  const { host, port, waitForTickets } = await printer();
  const refusal = new Error('database is locked');

  const sent = sendToPrinter(host, port, TICKET, 4000, {
    onConnect: () => {
      throw refusal;
    },
  });

  // `toBe` demands the very same error object, not one wrapped in a `PrinterError`.
  await expect(sent).rejects.toBe(refusal);
  expect((await waitForTickets(1))[0]).toHaveLength(0);
});

test('tells a printer that is off from one that hangs or hangs up', async () => {
  const { host, port, behave, turnOff } = await printer({ hang: true });
  const address = `printer ${host}:${port}`;

  // A small ticket would fit into the buffers and seem accepted even though the printer hangs.
  await expect(sendToPrinter(host, port, ENDLESS_TICKET, 200)).rejects.toMatchObject({
    code: 'printer_timeout',
    message: `${address} did not accept the data within 200 ms`,
  });
  behave({ reset: true });
  await expect(sendToPrinter(host, port, ENDLESS_TICKET)).rejects.toMatchObject({
    code: 'printer_write_failed',
  });
  await turnOff();
  await expect(sendToPrinter(host, port, TICKET)).rejects.toMatchObject({
    code: 'printer_unreachable',
    message: `${address}: connect ECONNREFUSED ${host}:${port}`,
  });
  // `localhost` may resolve to more than one address, so only the cause is checked.
  await expect(sendToPrinter('localhost', port, TICKET)).rejects.toThrow(/ECONNREFUSED/);
});

test('gives up on an address that never answers', async () => {
  const port = await busyPort();

  await expect(sendToPrinter('127.0.0.1', port, TICKET, 150)).rejects.toMatchObject({
    code: 'printer_connect_timeout',
    message: `printer 127.0.0.1:${port} did not answer within 150 ms`,
  });
});

/** A port whose queue of waiting connections is full, so that the system leaves new ones unanswered. */
async function busyPort(): Promise<number> {
  // `Atomics.wait` blocks the worker's thread for good once the port is posted, so the server
  // listens but never accepts.
  const worker = new Worker(
    `const { parentPort } = require('node:worker_threads');
     const server = require('node:net').createServer();
     server.listen({ port: 0, host: '127.0.0.1', backlog: 1 }, () => {
       parentPort.postMessage(server.address().port);
       setImmediate(() => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0));
     });`,
    { eval: true },
  );
  closing.push(() => worker.terminate());
  const [port] = (await once(worker, 'message')) as [number];
  await new Promise((resolve) => setTimeout(resolve, 100));
  // Four connections are more than the backlog of 1 is meant to hold; the empty error handler
  // keeps a failing one from crashing the test.
  for (let waiting = 0; waiting < 4; waiting++) {
    const socket = connect(port, '127.0.0.1').on('error', () => {});
    closing.push(() => socket.destroy());
  }
  await new Promise((resolve) => setTimeout(resolve, 100));
  return port;
}
