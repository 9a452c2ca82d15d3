/*
 * Checks the request layer against a stubbed `fetch`: which path, method, body and content type go
 * out, and how answers, refusals and lost connections come back. `answers` queues the responses
 * and returns the growing list of requests sent, which the tests inspect afterwards. Some tests
 * use the bare `call`, others go through `tillApi` to check what its operations add. The last test
 * is about types and passes at run time by design.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { onAnnounced } from '../base/window-events.ts';
import { tillApi } from './calls/till-api.ts';
import { ApiError, call, queryString, sessionEvents } from './request.ts';

/** What goes over the wire, and what comes back. */
function answers(...responses: (Response | Error)[]) {
  // Returned before any request is made and filled by the stub later, so a test must await its
  // calls before it reads the list.
  const sent: { path: string; method: string; body: unknown; type: string | null }[] = [];
  vi.stubGlobal('fetch', async (path: string, init: RequestInit) => {
    sent.push({
      path,
      method: init.method ?? 'GET',
      body: init.body,
      type: new Headers(init.headers).get('content-type'),
    });
    // Responses are used up in order, one for each request, so a test must queue them in the order
    // of its calls.
    const response = responses.shift();
    // An `Error` in the queue plays a connection that fails before any answer. An empty queue also
    // throws, which `call` would report as `server_unreachable`.
    if (!response || response instanceof Error) throw response ?? new Error('no answer prepared');
    return response;
  });
  return sent;
}

/**
 * Makes a fresh `Response` each time, because a response body can be read only once.
 */
const json = (status: number, body: unknown) => new Response(JSON.stringify(body), { status });

// Removes the stubbed `fetch` even after a failed test, so that no queue leaks into the next one.
afterEach(() => vi.unstubAllGlobals());

it('sends what the engine accepts, with or without a body', async () => {
  const sent = answers(json(200, {}), json(200, {}), json(200, {}));
  await call('POST /api/logout');
  // No route deletes anything yet.
  await call('DELETE /api/kds/code' as 'POST /api/logout');
  // A GET carries neither body nor content type, whereas the two calls above send "{}" although
  // they were given no fields.
  await call('GET /api/me');
  expect(sent).toEqual([
    { path: '/api/logout', method: 'POST', body: '{}', type: 'application/json' },
    { path: '/api/kds/code', method: 'DELETE', body: '{}', type: 'application/json' },
    { path: '/api/me', method: 'GET', body: undefined, type: null },
  ]);
});

it('ends the session only when the server no longer knows it', async () => {
  const expired = vi.fn();
  sessionEvents.addEventListener('expired', expired);
  // Both answers have status 401; only the error code tells a mistyped PIN from a session that has
  // ended.
  answers(json(401, { error: 'wrong_pin', attemptsRemaining: 2 }), json(401, { error: 'session_invalid' }));
  await expect(call('POST /api/me/pin', { currentPin: '1111', newPin: '2222' })).rejects.toMatchObject({
    code: 'wrong_pin',
    data: { attemptsRemaining: 2 },
  });
  // Must stand between the two calls: after the second one the event has been fired.
  expect(expired).not.toHaveBeenCalled();
  await expect(call('GET /api/catalogue')).rejects.toBeInstanceOf(ApiError);
  expect(expired).toHaveBeenCalledOnce();
  sessionEvents.removeEventListener('expired', expired);
});

it('tells other screens of a change, not of a question or a refusal', async () => {
  const changed = vi.fn();
  const stop = onAnnounced('kavru:changed', changed);
  // One answer each for the quote, the refused checkout and the accepted checkout, in that order.
  answers(json(200, {}), json(409, { error: 'no_open_shift' }), json(200, {}));
  await tillApi.quote([], null);
  await expect(tillApi.checkout({ checkoutId: 'c', lines: [], tenders: [] })).rejects.toMatchObject({
    status: 409,
  });
  // The quote succeeded but is sent as silent, and the 409 throws before the announcement is
  // reached.
  expect(changed).not.toHaveBeenCalled();
  await tillApi.checkout({ checkoutId: 'c', lines: [], tenders: [] });
  expect(changed).toHaveBeenCalledOnce();
  stop();
});

it('never takes a lost answer for a success', async () => {
  // The headers arrive with status 200 and the body breaks off inside the JSON, so `fetch`
  // succeeds and reading the text fails.
  const brokenOff = new Response(
    new ReadableStream({
      start(stream) {
        stream.enqueue(new TextEncoder().encode('{"sale":'));
        stream.error(new Error('connection lost'));
      },
    }),
  );
  answers(
    new Error('refused'),
    brokenOff,
    new Response('<html>', { status: 502, statusText: 'Bad Gateway' }),
  );
  const sale = { checkoutId: 'c', lines: [], tenders: [] };
  // Status 0 with `data` undefined means no complete answer came. The 502 below did arrive, so it
  // has `data`, empty because HTML is not JSON.
  const unreachable = { status: 0, code: 'server_unreachable', data: undefined };
  await expect(call('POST /api/checkout', sale)).rejects.toMatchObject(unreachable);
  await expect(call('POST /api/checkout', sale)).rejects.toMatchObject(unreachable);
  await expect(call('POST /api/checkout', sale)).rejects.toMatchObject({
    code: 'internal',
    message: 'Bad Gateway',
    data: {},
  });
});

it('gives a till up that hangs, later for what takes long', async () => {
  const limits: number[] = [];
  // Records each limit and hands back a signal that has already been aborted, so the test does not
  // wait for real time to pass.
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => {
    limits.push(ms);
    return AbortSignal.abort();
  });
  // Plays the part of the real `fetch`, which rejects when its signal is aborted.
  vi.stubGlobal('fetch', async (_path: string, { signal }: RequestInit) => signal?.throwIfAborted());
  const unreachable = { status: 0, code: 'server_unreachable' };
  await expect(call('POST /api/logout')).rejects.toMatchObject(unreachable);
  await expect(call('POST /api/backup')).rejects.toMatchObject(unreachable);
  // The first limit belongs to the logout and the second to the backup; only their order is
  // checked, not their values.
  expect(limits[1]).toBeGreaterThan(limits[0]!);
  // `unstubAllGlobals` restores globals but not this spy, which would otherwise hand aborted
  // signals to later tests.
  vi.restoreAllMocks();
});

it('asks for what the page means', async () => {
  const sent = answers(...Array.from({ length: 6 }, () => json(200, {})));
  await tillApi.createCustomer('Salma', '', true);
  await tillApi.repay('c/1', { amount: '20', method: 'cheque', reference: '123' });
  await tillApi.reportsMobileMoney({ from: '2025-01-01', to: '2025-01-31', provider: null });
  await tillApi.printSale('s');
  await tillApi.printSale('s');
  // A GET has no body, so its place holds undefined and the indexes still match those of `sent`.
  const bodies = sent.map(({ body }) => (typeof body === 'string' ? JSON.parse(body) : undefined));
  expect(bodies[0]).toEqual({ displayName: 'Salma', phone: '' });
  expect(sent[1]?.path).toBe('/api/customers/c%2F1/repay');
  expect(bodies[1]).toMatchObject({ cash: false, method: 'cheque' });
  expect(sent[2]?.path).toBe('/api/reports/mobile-money?from=2025-01-01&to=2025-01-31');
  // Two prints of the same sale need different job ids, or the second could pass for a repetition
  // of the first.
  expect(bodies[3].jobId).not.toBe(bodies[4].jobId);
  // The form of a version 4 UUID: "4" opens the third group, and 8, 9, a or b the fourth.
  expect(bodies[3].jobId).toMatch(/^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/);
  expect(queryString({})).toBe('');
  expect(tillApi.mobileMoneyExportUrl({ from: 'a', to: 'b', provider: 'wave' })).toContain(
    'delimiter=semicolon',
  );
});

it('puts each field in one place: the path, the query or the body', async () => {
  const sent = answers(...Array.from({ length: 3 }, () => json(200, {})));
  // The customer id fills the path, with its space written as "%20", and the two dates remain for
  // the query.
  await tillApi.statement('c 1', '2025-01-01', '2025-01-31');
  await tillApi.setCeiling('c1', '50');
  await tillApi.printerTest('kitchen:bar');
  expect(sent.map(({ path, body }) => [path, body])).toEqual([
    ['/api/customers/c%201/statement?from=2025-01-01&to=2025-01-31', undefined],
    ['/api/customers/c1/ceiling', '{"ceiling":"50"}'],
    ['/api/printer/test?destination=kitchen%3Abar', '{}'],
  ]);
});

// It is the type check that fails, when it lets one of these mistakes pass.
it('does not compile a call that the server would not understand', async () => {
  // The mistakes exist only for the compiler. At run time all six calls are sent, so each needs an
  // answer.
  answers(...Array.from({ length: 6 }, () => json(200, {})));
  const float = { openingFloat: '0', note: '' };
  // @ts-expect-error No such path.
  await call('POST /api/shift/opne', { openingFloat: '0' });
  // @ts-expect-error A field is missing.
  await call('POST /api/shift/open');
  // @ts-expect-error A parameter of the path is missing.
  await call('POST /api/customers/:customerId/ceiling', { ceiling: '0' });
  // @ts-expect-error No such field, although it comes in a variable.
  await call('POST /api/shift/open', float);
  // @ts-expect-error No such field, on a route that takes none.
  await call('GET /api/shift', { all: '1' });
  // @ts-expect-error No such field in the answer.
  expect((await call('GET /api/shift')).drawer).toBeUndefined();
});
