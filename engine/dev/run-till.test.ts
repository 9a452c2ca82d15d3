/*
 * Runs the development till as a separate process and judges it from outside, by what it prints,
 * its exit code, its files and its HTTP answers. Most steps go through one helper that starts the
 * till, waits for the welcome text and reads port, PINs and addresses from it. The first two tests
 * share a folder and must run in this order, as the second damages what the first left there. The
 * others make folders of their own.
 */
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer, get } from 'node:http';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { base32Decode, hotp, STEP_SECONDS } from '@kavru/checkout-engine/staff/one-time-codes';
import { newId } from '@kavru/domain/ids-and-hashes';
import { type RunningProcess, startProcess } from '@kavru/tests/support/engine-process';
import { type Screen, screenAt } from '@kavru/tests/support/screen';
import { temporaryFolder } from '@kavru/tests/support/temporary-folder';
import { listen } from '@kavru/till-server/http/listen';
import type { TillApi } from '@kavru/till-server/till-api';
import { expect, it, vi } from 'vitest';

// Twice the patience of a single wait below, so that a wait that fails can report its own
// assertion before the whole test times out.
vi.setConfig({ testTimeout: 120_000 });

const PATIENCE = { timeout: 60_000, interval: 20 };
/**
 * Shared by the first two tests, and by the helpers that open the empty shop and read its owner's
 * PIN.
 */
const folder = temporaryFolder();

/**
 * Extra arguments come after the defaults, so a test can give --port a second time. The port in
 * use is read from the output.
 */
const startIn = (place: string, ...args: string[]) =>
  startProcess('dev/run-till', '--folder', place, '--port', '0', ...args);
const read = (...path: string[]) => JSON.parse(readFileSync(join(...path), 'utf8'));
/**
 * Read at each call, because the file exists only after the first start has written it.
 */
const ownerPin = (): string => read(folder, 'demo.json').access.ownerPin;

/** A start as a newcomer sees it, who knows nothing but what it prints. */
async function open(place: string, ...args: string[]) {
  const host = startIn(place, ...args);
  await vi.waitFor(() => expect(host.output()).toContain('Ctrl+C'), PATIENCE);
  // Gives the first group of the pattern, or an empty text where nothing matches. A missing
  // address thus shows up later, as a failing request.
  const printed = (pattern: RegExp) => pattern.exec(host.output())?.[1] ?? '';
  const screen = screenAt(Number(printed(/The till is open: http:\/\/[\w.]+:(\d+)/)));
  return {
    host,
    screen,
    printed,
    // Fetches the page anew at each call, so that the code on it is a current one.
    authenticator: async () => (await fetch(printed(/read it at (\S+)/))).text(),
    // The flags let "cashier" match a line such as "Cashier         Karim, PIN 123456", which
    // gives 123456.
    pinOf: (role: string) => printed(new RegExp(`^${role} .*PIN (\\d+)`, 'im')),
  };
}

const openShop = () => open(folder, '--demo', 'empty');
const codeOn = (page: string) => /code: (\d{6})/.exec(page)?.[1];

/**
 * The till wants a staff id, so the role is looked up in the public list first. A missing code is
 * undefined and drops out of the JSON.
 */
async function signInAs(screen: Screen, role: string, pin: string, totpCode?: string): Promise<void> {
  const { staff } = await screen.get<{ staff: { staffId: string; role: string }[] }>('/api/device');
  await screen.post('/api/login', {
    staffId: staff.find((one) => one.role === role)?.staffId,
    pin,
    totpCode,
  });
}

const signIn = (screen: Screen, totpCode?: string) => signInAs(screen, 'owner', ownerPin(), totpCode);

/**
 * Waits for the process to end by itself with code 1, and only then reads the output, which is
 * complete by that time.
 */
async function refusalOf(host: RunningProcess): Promise<string> {
  expect(await host.ended).toBe(1);
  return host.output();
}

/**
 * Sells two loaves for 3.00, so the tests rely on PAIN costing 1.50. It throws when the catalogue
 * lacks the article, which lets a caller try again until it is there.
 */
async function sellBread(screen: Screen): Promise<string> {
  const { products } = await screen.get<{ products: { productId: string; sku: string }[] }>('/api/catalogue');
  const { productId } = products.find(({ sku }) => sku === 'PAIN')!;
  const { sale } = await screen.post<{ sale: { saleId: string; total: string } }>('/api/checkout', {
    checkoutId: newId(),
    lines: [{ productId, quantity: '2' }],
    tenders: [{ method: 'cash', amount: '3.00' }],
  });
  expect(sale.total).toBe('3.00');
  return sale.saleId;
}

const soldIds = async (screen: Screen) =>
  (await screen.get<{ saleId: string }[]>('/api/sales')).map((sale) => sale.saleId);

it('a new shop sells at once, and has all its sales after every kind of end', async () => {
  const first = await openShop();
  await signIn(first.screen);
  const { secret, backupCodes } = await first.screen.post<{ secret: string; backupCodes: string[] }>(
    '/api/mfa/enroll',
  );
  await first.screen.post('/api/shift/open', { openingFloat: '100' });
  const sold = [await sellBread(first.screen)];
  const synced = () => first.screen.get<{ pending: number; connection: string }>('/api/sync');
  // Nothing pending while online means that the development cloud has accepted the sale as well.
  await vi.waitFor(
    async () => expect(await synced()).toMatchObject({ pending: 0, connection: 'online' }),
    PATIENCE,
  );
  expect(await first.host.kill('SIGTERM')).toBe(0);

  const second = await openShop();
  // A backup code opens the till once, so this start and the next each take another one.
  await signIn(second.screen, backupCodes[0]);
  expect(await soldIds(second.screen)).toEqual(sold);
  // Put in front because the till lists its newest sale first.
  sold.unshift(await sellBread(second.screen));
  // Whatever the till is doing, it gets no time to finish it.
  const { pid } = read(folder, 'data/engine-state.json');
  // Kills the engine by the pid it has written down, not the host that started it. The host must
  // notice and end with 1.
  process.kill(pid, 'SIGKILL');
  expect(await second.host.ended).toBe(1);

  const third = await openShop();
  await signIn(third.screen, backupCodes[1]);
  expect(await soldIds(third.screen)).toEqual(sold);
  await third.host.kill('SIGINT');

  // Split at the PIN, the joined output of three starts gives four pieces: the PIN stands there
  // exactly three times, once for each start.
  const output = [first, second, third].map(({ host }) => host.output()).join('');
  // The host itself tells the owner's PIN. Nothing else does, and nothing tells what else opens the till.
  expect(output.split(ownerPin())).toHaveLength(4);
  // These secrets are read from the files, since the output must not show them.
  const { key, activationCode } = read(folder, 'cloud/cloud.json');
  const { token } = read(folder, 'engine-config.json');
  for (const hidden of [secret, ...backupCodes, key, activationCode, token]) {
    expect(output).not.toContain(hidden);
  }
});

it('ends with the reason when the till cannot open', async () => {
  // Needs the data that the test before has left in the shared folder.
  writeFileSync(join(folder, 'data/device/checkout.db.key'), 'damaged');
  const host = startProcess('dev/run-till', '--folder', folder, '--port', '0');
  expect(await host.ended).toBe(1);
  expect(host.output()).toContain('The till did not open: the encryption key in ');
});

type Answer<Route extends keyof TillApi> = TillApi[Route]['answer'];
type Catalogue = { products: { productId: string; nameFr: string; nameAr: string; onHand: string }[] };

it('the grocery is whole after an interrupted first start, and lets cashier and owner in at every start', async () => {
  const place = temporaryFolder();
  const interrupted = startIn(place);
  // This line comes from the engine, well before the welcome text, while the shop is still being
  // furnished.
  await vi.waitFor(() => expect(interrupted.output()).toContain('till serving'), PATIENCE);
  const halfShop = screenAt(Number(/till serving \S+:(\d+)/.exec(interrupted.output())?.[1]));
  // An enrolled authenticator shows that the owner has moved in. The kill below then hits a shop
  // that is begun but not finished.
  await vi.waitFor(
    async () => expect(await halfShop.get('/api/device')).toMatchObject({ staff: [{ mfaEnrolled: true }] }),
    PATIENCE,
  );
  // Its output ends only when the engine has gone too.
  await interrupted.kill('SIGKILL');
  // A start that did not finish has told nobody a PIN, so the next one may begin afresh.
  expect(interrupted.output()).not.toContain('PIN');

  const first = await open(place);
  await signInAs(first.screen, 'cashier', first.pinOf('cashier'));
  const { products } = await first.screen.get<Catalogue>('/api/catalogue');
  expect(products.length).toBeGreaterThanOrEqual(40);
  // Collects the offenders instead of checking one by one, so a failure shows which articles lack
  // an Arabic name or stock.
  expect(products.filter(({ nameAr, onHand }) => !nameAr || Number(onHand) <= 0)).toEqual([]);
  await sellBread(first.screen);
  const sold = await soldIds(first.screen);
  await signInAs(first.screen, 'owner', first.pinOf('owner'), codeOn(await first.authenticator()));
  expect(await first.screen.get('/api/onboarding')).toMatchObject({ autoStart: false });
  // The first host is still running here, and a second start in its folder has to be turned away.
  expect(await refusalOf(startIn(place))).toBe(`The till of ${place} is running already.\n`);
  await first.host.kill('SIGINT');

  // A folder keeps the demo it was made with. Asking for another is refused, while the start below
  // names none and gets the same shop.
  expect(await refusalOf(startIn(place, '--demo', 'restaurant'))).toContain('holds the demo "shop"');
  const second = await open(place);
  // A web site whose name leads to this machine.
  const [foreign] = await once(
    get(second.printed(/read it at (\S+)/), { headers: { host: 'a.example' } }),
    'response',
  );
  expect(foreign.resume().statusCode).toBe(404);
  // The authenticator page has the key on its last line.
  const key = (await second.authenticator()).trim().split('\n').at(-1) ?? '';
  // Takes the code of the coming time step. The sign-in above may have used the current one
  // moments ago, and the next is sure to belong to another step: during step 100 this computes the
  // code of step 101.
  const nextCodeOfApp = hotp(base32Decode(key), Math.floor(Date.now() / 1000 / STEP_SECONDS) + 1);
  await signInAs(second.screen, 'owner', second.pinOf('owner'), nextCodeOfApp);
  expect(await soldIds(second.screen)).toEqual(sold);
  await second.host.kill('SIGINT');
});

it('the restaurant serves a table from its recipes, and its kitchen screen answers this machine', async () => {
  const place = temporaryFolder();
  const { host, screen, pinOf, printed, authenticator } = await open(place, '--demo', 'restaurant');
  await signInAs(screen, 'cashier', pinOf('cashier'));
  // The sales of the lunch that was served during the furnishing.
  expect(await soldIds(screen)).toHaveLength(7);
  const { tables } = await screen.get<Answer<'GET /api/restaurant/floor'>>('/api/restaurant/floor');
  const { products } = await screen.get<Catalogue>('/api/catalogue');
  // A till that joins knows nothing of ingredients, and would offer them.
  expect(products).toContainEqual(expect.objectContaining({ nameFr: 'Sardines', listed: false }));
  const { order, tickets } = await screen.post<Answer<'POST /api/cafe/orders'>>('/api/cafe/orders', {
    requestId: newId(),
    mode: 'sur_place',
    restaurant: { tableId: tables[0]?.tableId, covers: 2 },
    lines: [
      { productId: products.find(({ nameFr }) => nameFr === 'Sardines grillées')?.productId, quantity: '2' },
    ],
  });
  // Lunch ran with the stations routed to none, so this shows that the furnishing has switched
  // them to the screen afterwards.
  expect(tickets).toMatchObject([{ station: 'cuisine', route: 'screen' }]);
  await screen.post('/api/checkout', {
    checkoutId: newId(),
    cafeOrderId: order.orderId,
    cafeOrderRevision: 1,
    tenders: [{ method: 'cash', amount: '110.00' }],
  });

  await signInAs(screen, 'owner', pinOf('owner'), codeOn(await authenticator()));
  // What is left of the opening stock after the lunch and the two portions above. A change to the
  // menu tables or the lunch moves this number.
  expect(await screen.get('/api/cafe/ingredients')).toContainEqual(
    expect.objectContaining({ nameFr: 'Sardines', onHand: '11.200' }),
  );
  const { status } = await screen.get<Answer<'GET /api/kds/status'>>('/api/kds/status');
  // Started without --lan, the kitchen screen listens on this machine alone.
  expect(status).toMatchObject({ listening: true, addresses: ['127.0.0.1'] });
  expect(printed(/(http\S+\/kds\/)/)).toBe(`http://127.0.0.1:${status.port}/kds/`);
  await host.kill('SIGINT');

  // Takes the port that the till has just given up, to play the other program that the welcome
  // text speaks of.
  const stranger = createServer();
  await listen(stranger, Number(status.port));
  // The port is released whether the start succeeds or fails. The till itself must open all the
  // same, with only the kitchen paragraph changed.
  const again = await open(place).finally(() => stranger.close());
  expect(again.host.output()).toContain(`Another program has its port ${status.port}.`);
  await again.host.kill('SIGINT');
});

it('a second till joins by the printed command, and opens again without its code', async () => {
  const first = await open(temporaryFolder());
  const page = await first.authenticator();
  await signInAs(first.screen, 'owner', first.pinOf('owner'), codeOn(page));
  // The code on the page went into the sign-in just above, so the join code is asked for with that
  // of the next step.
  const step = Math.floor(Date.now() / 1000 / STEP_SECONDS) + 1;
  const { code } = await first.screen.post<{ code: string }>('/api/multi/join-codes', {
    totpCode: hotp(base32Decode(page.trim().split('\n').at(-1) ?? ''), step),
  });
  // The address is taken from the printed command, as a reader would copy it.
  const cloud = ['--cloud', first.printed(/--cloud (\S+)/)];

  // A folder that does not exist yet, so the check below can tell that a refused join has not
  // created it.
  const place = join(temporaryFolder(), 'second');
  expect(await refusalOf(startIn(place, '--join', 'AAAA-AAAA-AAAA', ...cloud))).toContain('did not get into');
  expect(existsSync(place)).toBe(false);

  await (await open(place, '--join', code, ...cloud)).host.kill('SIGINT');
  // Neither code nor cloud is given: the folder alone has to be enough to open the joined till
  // again.
  const second = await open(place);
  // The cashier was hired at the first till, so the PIN printed there must open this one too.
  await signInAs(second.screen, 'cashier', first.pinOf('cashier'));
  await second.screen.post('/api/shift/open', { openingFloat: '100' });
  // The catalogue may still be on its way from the first till, so the sale is tried again until
  // the bread has arrived.
  await vi.waitFor(() => sellBread(second.screen), PATIENCE);
  for (const { host } of [second, first]) await host.kill('SIGINT');
});

// The last row has no arguments at all: there the foreign file by itself is the reason for the
// refusal.
it.each([
  [['--demo', 'bakery'], 'There is no demo "bakery": choose one of shop, restaurant, empty.'],
  [['--demo'], '--demo'],
  [['restaurant'], "Unexpected argument 'restaurant'"],
  [['--port', '80a'], '--port takes a number'],
  [['--join', '../x'], '--join takes the code'],
  [['--join', 'ABCD', '--demo', 'shop'], 'exclude each other'],
  [[], 'holds other files'],
])('answers %j in a folder of other files with one line, and leaves it alone', async (args, words) => {
  // The foreign file bears the name "data", which a till's folder uses too, so the name alone must
  // not pass for a shop.
  const place = temporaryFolder();
  writeFileSync(join(place, 'data'), 'of somebody else');
  const said = await refusalOf(startIn(place, ...args));
  expect(said.trimEnd().split('\n')).toEqual([expect.stringContaining(words)]);
  expect(readdirSync(place)).toEqual(['data']);
});

// Builds the real engine and reads the source list of its map. The check for main.ts comes first,
// since an empty list would otherwise pass the second check without proving anything.
it("keeps the stand-ins out of the engine's bundle", () => {
  const built = temporaryFolder();
  const script = fileURLToPath(new URL('../../tools/build-engine.mjs', import.meta.url));
  execFileSync(process.execPath, [script, built, 'engine/src/main.ts']);
  const sources: string[] = read(built, 'main.js.map').sources;
  expect(sources).toContainEqual(expect.stringMatching(/engine\/src\/main\.ts$/));
  expect(sources.filter((source) => source.includes('engine/dev/'))).toEqual([]);
});
