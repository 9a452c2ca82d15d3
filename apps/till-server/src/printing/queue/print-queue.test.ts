import { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import { openTestDatabase } from '@kavru/tests/support/database';
import { queryPlansOf } from '@kavru/tests/support/query-plans';
import { type PrinterBehaviour, startReceiptPrinter } from '@kavru/tests/support/receipt-printer';
import { insertRow } from '@kavru/tests/support/rows';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { PrintJob, PrintOutcome } from './print-job.ts';
import { PrintQueue, type PrintQueueOptions, type PrintRequest } from './print-queue.ts';

const SECOND = 1000;
const MINUTE = 60 * SECOND;
/** More than the buffers between till and printer hold, so that a printer can stop in the middle of it. */
const LONG_TICKET = Buffer.alloc(6 * 1024 * 1024, 'x');

let clock: number;
beforeEach(() => {
  clock = Date.parse('2026-01-15T11:00:00Z');
});

const closing: (() => unknown)[] = [];
afterEach(async () => {
  vi.restoreAllMocks();
  for (const close of closing.splice(0).reverse()) await close();
});

interface Setup extends Partial<PrintQueueOptions> {
  printer?: PrinterBehaviour;
  timeoutMs?: number;
}

async function openQueue({ printer: behaviour, timeoutMs = 4000, ...options }: Setup = {}) {
  const { db } = openTestDatabase();
  const printer = await startReceiptPrinter(behaviour);
  const outcomes: [jobId: string, outcome: PrintOutcome][] = [];
  const queueOptions: PrintQueueOptions = {
    tenantId: 'shop',
    resolveDestination: () => ({ host: printer.host, port: printer.port, timeoutMs }),
    onOutcome: (job, outcome) => outcomes.push([job.jobId, outcome]),
    now: () => clock,
    ...options,
  };
  const queue = new PrintQueue(db, queueOptions);
  closing.push(
    () => printer.turnOff(),
    () => queue.stop(),
  );
  return { db, printer, queue, queueOptions, outcomes };
}

/** A document whose bytes are its id. */
const document = (documentId: string, more: Partial<PrintRequest> = {}): PrintRequest => ({
  kind: 'receipt',
  documentId,
  jobId: documentId,
  wantOriginal: true,
  staffId: null,
  render: () => ({ bytes: Buffer.from(documentId) }),
  ...more,
});

const texts = (tickets: Buffer[]): string[] => tickets.map((ticket) => ticket.toString());
const statusOf = (job: PrintJob | null) => [job?.status, job?.lastError];

describe('a receipt', () => {
  test('waits for a printer that is off, and comes out once with all that waited behind it, in order', async () => {
    const { queue, printer, outcomes } = await openQueue();
    await printer.turnOff();

    queue.enqueue(document('first'));
    expect(statusOf(await queue.attempt('first'))).toEqual(['queued', 'printer_unreachable']);
    clock += 1;
    queue.enqueue(document('second'));
    clock += 1;
    queue.enqueue(document('third'));
    await printer.turnOn();
    await queue.kick();
    expect(printer.tickets).toEqual([]);

    clock += 2 * SECOND;
    await queue.kick();
    await queue.kick();

    expect(texts(await printer.waitForTickets(3))).toEqual(['first', 'second', 'third']);
    expect(queue.get('first')).toMatchObject({ status: 'printed', attempts: 2, lastError: null });
    expect(outcomes.map(([jobId, { status }]) => [jobId, status])).toEqual([
      ['first', 'failed'],
      ['first', 'printed'],
      ['second', 'printed'],
      ['third', 'printed'],
    ]);
  });

  test('is printed again whole when the printer broke off in the middle; a kitchen ticket is not', async () => {
    // On a busy machine the till itself works for seconds on so long a ticket.
    const { queue, printer } = await openQueue({ printer: { reset: true }, timeoutMs: 30_000 });
    const render = () => ({ bytes: LONG_TICKET });
    queue.enqueue(document('receipt', { render }));
    queue.enqueue(document('ticket', { render, kind: 'kitchen_ticket', destination: 'bar' }));

    await queue.kick();
    expect(statusOf(queue.get('receipt'))).toEqual(['queued', 'printer_write_failed']);
    expect(queue.get('ticket')).toMatchObject({ status: 'failed', reachedPrinter: true });

    printer.behave({});
    printer.tickets.length = 0;
    clock += 2 * SECOND;
    await queue.kick();
    const tickets = await printer.waitForTickets(1);
    expect(tickets.map((ticket) => ticket.equals(LONG_TICKET))).toEqual([true]);
    expect(queue.get('ticket')?.status).toBe('failed');
  });

  test("takes no more room in the shop's file once it is on paper", async () => {
    const { db, queue, printer } = await openQueue();
    const room = () => db.get('SELECT status, length(payload_base64) > 0 AS bytes FROM print_queue');
    queue.enqueue(document('sale'));
    expect(room()).toEqual({ status: 'queued', bytes: 1 });
    await queue.kick();
    expect(texts(await printer.waitForTickets(1))).toEqual(['sale']);
    expect(room()).toEqual({ status: 'printed', bytes: 0 });
  });

  test('comes out once when somebody retries it while it is being sent', async () => {
    const { queue, printer } = await openQueue();
    queue.enqueue(document('sale'));

    const automatic = queue.kick();
    // The printer cannot answer before this task ends, so the job stays where it is.
    while (queue.get('sale')?.status !== 'printing') await Promise.resolve();
    expect(queue.retry('sale')?.status).toBe('printing');
    expect(queue.cancel('sale')?.status).toBe('printing');
    const [byPerson] = await Promise.all([queue.attempt('sale'), automatic]);

    expect(byPerson?.status).toBe('printed');
    expect(texts(await printer.waitForTickets(1))).toEqual(['sale']);
    expect(printer.connections).toBe(1);
  });

  test('is printed once however often the same request arrives', async () => {
    const { queue, printer } = await openQueue();
    const render = vi.fn(() => ({ bytes: Buffer.from('once'), drawer: true }));
    const request = async () => {
      queue.enqueue(document('sale', { jobId: 'job', render }));
      return queue.attempt('job');
    };

    const answers = [...(await Promise.all([request(), request()])), await request()];

    expect(answers.map((job) => [job?.status, job?.drawer])).toEqual(Array(3).fill(['printed', true]));
    expect(render).toHaveBeenCalledTimes(1);
    expect(texts(await printer.waitForTickets(1))).toEqual(['once']);
    expect(printer.connections).toBe(1);
  });

  test('has one original, until that one is cancelled', async () => {
    const { queue } = await openQueue();
    const copyOf = (jobId: string, wantOriginal = true) =>
      queue.enqueue(document('sale', { jobId, wantOriginal })).copy;

    expect([copyOf('a', false), copyOf('b'), copyOf('c')]).toEqual(['duplicate', 'original', 'duplicate']);
    expect(queue.cancel('b')).toMatchObject({ status: 'cancelled', cancelReason: 'user' });
    expect([copyOf('d'), copyOf('e')]).toEqual(['original', 'duplicate']);
  });

  test('waits until a receipt printer is set up', async () => {
    let address: ReturnType<PrintQueueOptions['resolveDestination']> = null;
    const { queue, printer, outcomes } = await openQueue({ resolveDestination: () => address });
    queue.enqueue(document('sale'));

    await queue.kick();
    expect(statusOf(queue.get('sale'))).toEqual(['queued', 'no receipt printer configured']);
    expect(outcomes).toEqual([]);

    address = { host: printer.host, port: printer.port, timeoutMs: 4000 };
    clock += 2 * SECOND;
    await queue.kick();
    expect(queue.get('sale')?.status).toBe('printed');
  });
});

test('after a restart a person decides over what was being printed, and the rest goes on by itself', async () => {
  const { db, queue, printer, queueOptions, outcomes } = await openQueue();
  queue.enqueue(document('interrupted'));
  queue.enqueue(document('waiting'));
  db.run("UPDATE print_queue SET status = 'printing', attempts = 1 WHERE job_id = 'interrupted'");

  const restarted = new PrintQueue(db, { ...queueOptions, pollMs: 5 });
  closing.push(() => restarted.stop());
  restarted.start();
  restarted.start();

  expect(texts(await printer.waitForTickets(1))).toEqual(['waiting']);
  const text = 'interrupted while printing — check the printer, then retry if nothing came out';
  expect(statusOf(restarted.get('interrupted'))).toEqual(['failed', text]);
  expect(outcomes[0]).toEqual(['interrupted', { status: 'failed', error: text, at: expect.any(String) }]);

  restarted.retry('interrupted');
  await restarted.attempt('interrupted');
  expect(texts(await printer.waitForTickets(2))).toEqual(['waiting', 'interrupted']);
});

test('closing the till waits for the receipt that is being sent', async () => {
  const { queue } = await openQueue();
  queue.enqueue(document('sale'));
  void queue.kick();

  await queue.stop();

  expect(queue.get('sale')?.status).toBe('printed');
});

describe('a full queue', () => {
  const names = (count: number) => Array.from({ length: count }, (_, index) => `job ${100 + index}`);

  test('is sent in batches, in the order in which it was filled', async () => {
    const { queue, printer } = await openQueue();
    for (const name of names(25)) queue.enqueue(document(name));

    await queue.kick();
    expect(texts(await printer.waitForTickets(20))).toEqual(names(20));
    await queue.kick();
    expect(texts(await printer.waitForTickets(25))).toEqual(names(25));
  });

  test('does not stall behind documents that have to wait or are out of date', async () => {
    const { queue, printer, outcomes } = await openQueue({
      isBlocked: (job) => job.documentKind === 'statement',
      isObsolete: (job) => job.documentKind === 'order_slip',
    });
    for (const name of names(40)) queue.enqueue(document(name, { kind: 'statement' }));
    for (const name of names(20)) {
      queue.enqueue(document(name, { jobId: `slip ${name}`, kind: 'order_slip' }));
    }
    queue.enqueue(document('good'));

    await queue.kick();

    expect(texts(await printer.waitForTickets(1))).toEqual(['good']);
    expect(queue.get('job 100')?.status).toBe('queued');
    expect(queue.get('slip job 119')).toMatchObject({ status: 'cancelled', cancelReason: 'superseded' });
    expect(outcomes.map(([jobId]) => jobId)).toEqual(['good']);
  });

  test('of a slow station does not hold the receipt printer up', async () => {
    const station = await startReceiptPrinter({ hang: true });
    const receipts = await startReceiptPrinter();
    closing.push(station.turnOff, receipts.turnOff);
    const { queue } = await openQueue({
      resolveDestination: (destination) => {
        const { host, port } = destination === 'receipt' ? receipts : station;
        return { host, port, timeoutMs: 400 };
      },
    });
    const render = () => ({ bytes: LONG_TICKET });
    queue.enqueue(document('ticket', { kind: 'kitchen_ticket', destination: 'bar', render }));
    const all = queue.kick();

    queue.enqueue(document('sale'));
    expect((await queue.attempt('sale'))?.status).toBe('printed');
    expect(queue.get('ticket')?.status).toBe('printing');
    await all;
    expect(statusOf(queue.get('ticket'))).toEqual(['failed', 'printer_timeout']);
  });
});

describe('a printer that does not answer', () => {
  test('is left alone for longer and longer, until it answers', async () => {
    const { queue, printer } = await openQueue();
    await printer.turnOff();
    queue.enqueue(document('sale'));
    const pause = () => (Date.parse(queue.get('sale')!.nextAttemptAt) - clock) / SECOND;

    const pauses: number[] = [];
    for (let failure = 1; failure <= 7; failure += 1) {
      await queue.kick();
      pauses.push(pause());
      clock += pause() * SECOND;
    }
    expect(pauses).toEqual([2, 4, 8, 16, 32, 60, 60]);

    await printer.turnOn();
    await queue.kick();
    await printer.turnOff();
    queue.enqueue(document('next'));
    await queue.kick();
    expect(queue.get('next')?.nextAttemptAt).toBe(new Date(clock + 2 * SECOND).toISOString());
  });

  test('is tried again soon although the clock was set back meanwhile', async () => {
    const { queue, printer } = await openQueue();
    await printer.turnOff();
    queue.enqueue(document('sale'));
    await queue.kick();
    clock -= 3 * 60 * MINUTE;
    await queue.kick();
    expect(queue.get('sale')).toMatchObject({
      attempts: 2,
      nextAttemptAt: new Date(clock + 4 * SECOND).toISOString(),
    });
  });

  test('is tried at once for a person, who makes the pause neither longer nor shorter', async () => {
    const { queue, printer } = await openQueue();
    await printer.turnOff();
    queue.enqueue(document('old'));
    for (const pause of [2, 4, 0]) {
      await queue.kick();
      clock += pause * SECOND;
    }
    const due = new Date(clock + 8 * SECOND).toISOString();
    expect(queue.get('old')?.nextAttemptAt).toBe(due);

    queue.enqueue(document('new'));
    for (let attempt = 1; attempt <= 5; attempt += 1) await queue.attempt('new');
    expect(queue.get('new')).toMatchObject({ status: 'queued', attempts: 5, nextAttemptAt: due });

    await printer.turnOn();
    expect((await queue.attempt('new'))?.status).toBe('printed');
    await queue.kick();
    expect(texts(await printer.waitForTickets(2))).toEqual(['new', 'old']);
  });
});

test('a receipt expires an hour after somebody last asked for it, a kitchen ticket by its age', async () => {
  const { queue, printer, outcomes } = await openQueue({
    kitchenStaleMs: () => 5 * MINUTE,
    isBlocked: () => true,
  });
  queue.enqueue(document('forgotten'));
  queue.enqueue(document('retried'));
  queue.enqueue(document('ticket', { kind: 'kitchen_ticket', destination: 'bar' }));

  clock += 5 * MINUTE;
  await queue.kick();
  expect(queue.get('ticket')?.status).toBe('queued');
  clock += 1;
  await queue.kick();
  expect(statusOf(queue.get('ticket'))).toEqual(['failed', 'kitchen_stale']);

  queue.retry('retried');
  clock += 55 * MINUTE;
  await queue.kick();
  expect(statusOf(queue.get('forgotten'))).toEqual(['failed', 'expired — not printed within an hour']);
  expect(queue.get('retried')?.status).toBe('queued');
  expect(outcomes.map(([jobId]) => jobId)).toEqual(['ticket', 'forgotten']);
  expect(printer.connections).toBe(0);
});

describe('what the outcome means to others', () => {
  test('is recorded with it, also for a station without a printer', async () => {
    const { queue, outcomes } = await openQueue({ resolveDestination: () => null });

    const job = queue.enqueue(
      document('ticket', { kind: 'kitchen_ticket', destination: 'bar', fallbackOf: 'cuisine' }),
    );

    expect(statusOf(job)).toEqual(['failed', 'kitchen_station_not_configured']);
    expect(outcomes).toEqual([
      ['ticket', { status: 'failed', error: 'kitchen_station_not_configured', at: job.createdAt }],
    ]);
  });

  test('when it cannot be recorded, the job is failed and never sent again by itself', async () => {
    const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
    const { queue, printer } = await openQueue({
      onOutcome: (_job, outcome) => {
        if (outcome.status === 'printed') throw new Error('no such ticket');
      },
    });
    queue.enqueue(document('sale'));

    await queue.kick();
    clock += 10 * MINUTE;
    await queue.kick();

    expect(statusOf(queue.get('sale'))).toEqual([
      'failed',
      'interrupted while recording the print outcome — check the printer, then retry if nothing came out',
    ]);
    expect(printer.connections).toBe(1);
    expect(errors).toHaveBeenCalledWith('[print-queue] outcome not recorded', 'sale', expect.any(Error));
  });
});

test('refuses what no printer of the shop could print', async () => {
  const { queue } = await openQueue();
  const refusals: [Partial<PrintRequest>, string][] = [
    [{ kind: 'invoice' as 'receipt' }, 'unknown print job kind invoice'],
    [{ kind: 'kitchen_ticket', destination: 'Bar' }, 'unknown print destination Bar'],
    [{ destination: 'bar' }, 'receipt documents print on the receipt printer only'],
    [{ fallbackOf: 'bar' }, 'receipt documents cannot stand in for station bar on receipt'],
  ];
  for (const [different, message] of refusals) {
    expect(() => queue.enqueue(document('x', different))).toThrow(new RangeError(message));
  }
  expect(queue.list()).toEqual([]);

  queue.enqueue(document('ticket', { kind: 'course_fire', destination: 'bar' }));
  expect(() => queue.retry('ticket')).toThrow('print job ticket is a kitchen ticket');
  expect([queue.retry('unknown'), queue.cancel('unknown'), await queue.attempt('unknown')]).toEqual([
    null,
    null,
    null,
  ]);
});

test('never reads through years of printed receipts', async () => {
  const { db, queueOptions } = await openQueue();
  let queue: PrintQueue | undefined;
  const plans = queryPlansOf(new CheckoutEngine(db), (explained) => {
    queue = new PrintQueue(explained, queueOptions);
  });

  queue?.enqueue(document('sale'));
  await queue?.kick();
  queue?.list();

  const reads = plans.filter((step) => step.includes('print_queue'));
  expect(reads.length).toBeGreaterThan(10);
  expect(reads.filter((step) => !/^SEARCH .*(job_id|status|document_id)=/.test(step))).toEqual([]);
});

test('lists first what still needs a printer or a person', async () => {
  const { db, queue } = await openQueue();
  const row = (jobId: string, status: string, minute: number, more = {}) => {
    const at = new Date(clock + minute * MINUTE).toISOString();
    insertRow(db, 'print_queue', {
      job_id: jobId,
      tenant_id: 'shop',
      document_kind: 'receipt',
      document_id: jobId,
      copy: 'duplicate',
      status,
      created_at: at,
      next_attempt_at: at,
      ...more,
    });
  };
  row('printed, new', 'printed', 9);
  row('failed, old', 'failed', 1, { next_attempt_at: new Date(clock + 8 * MINUTE).toISOString() });
  row('cancelled', 'cancelled', 5);
  row('queued', 'queued', 2);
  row('printed, old', 'printed', 3, { document_kind: 'labels' });
  row('of another shop', 'queued', 4, { tenant_id: 'other' });

  const ids = (...args: Parameters<PrintQueue['list']>) => queue.list(...args).map((job) => job.jobId);
  expect(ids()).toEqual(['queued', 'failed, old', 'printed, new', 'cancelled', 'printed, old']);
  expect(ids(1)).toEqual(['queued']);
  expect(ids(20, { kind: 'labels', destination: 'receipt' })).toEqual(['printed, old']);
});
