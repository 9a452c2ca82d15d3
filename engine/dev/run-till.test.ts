import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { newId } from '@kavru/domain/ids-and-hashes';
import { type RunningProcess, startProcess } from '@kavru/tests/support/engine-process';
import { type Screen, screenAt } from '@kavru/tests/support/screen';
import { temporaryFolder } from '@kavru/tests/support/temporary-folder';
import { expect, it, vi } from 'vitest';

const folder = temporaryFolder();

const OPEN = /The till is open: http:\/\/127\.0\.0\.1:(\d+)/;
const ownerPin = () => readFileSync(join(folder, 'owner-pin'), 'utf8');

async function openShop(): Promise<{ host: RunningProcess; screen: Screen }> {
  const host = startProcess('dev/run-till', '--folder', folder, '--port', '0');
  const port = await vi.waitFor(
    () => {
      const [, found] = OPEN.exec(host.output()) ?? [];
      expect(found, host.output()).toBeDefined();
      return Number(found);
    },
    { timeout: 15_000, interval: 50 },
  );
  return { host, screen: screenAt(port) };
}

async function signIn(screen: Screen, totpCode?: string): Promise<void> {
  const { staff } = await screen.get<{ staff: [{ staffId: string }] }>('/api/device');
  await screen.post('/api/login', { staffId: staff[0].staffId, pin: ownerPin(), totpCode });
}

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
  await vi.waitFor(async () => expect(await synced()).toMatchObject({ pending: 0, connection: 'online' }));
  expect(await first.host.kill('SIGTERM')).toBe(0);

  const second = await openShop();
  await signIn(second.screen, backupCodes[0]);
  expect(await soldIds(second.screen)).toEqual(sold);
  sold.unshift(await sellBread(second.screen));
  // Whatever the till is doing, it gets no time to finish it.
  const { pid } = JSON.parse(readFileSync(join(folder, 'data/engine-state.json'), 'utf8')) as { pid: number };
  process.kill(pid, 'SIGKILL');
  expect(await second.host.ended).toBe(1);

  const third = await openShop();
  await signIn(third.screen, backupCodes[1]);
  expect(await soldIds(third.screen)).toEqual(sold);
  await third.host.kill('SIGINT');

  const output = [first, second, third].map(({ host }) => host.output()).join('');
  // The host itself tells the owner's PIN. Nothing else does, and nothing tells what else opens the till.
  expect(output.split(ownerPin())).toHaveLength(4);
  const { key, activationCode } = JSON.parse(readFileSync(join(folder, 'cloud.json'), 'utf8'));
  const { token } = JSON.parse(readFileSync(join(folder, 'engine-config.json'), 'utf8'));
  for (const hidden of [secret, ...backupCodes, key, activationCode, token]) {
    expect(output).not.toContain(hidden);
  }
}, 60_000);

it('ends with the reason when the till cannot open', async () => {
  writeFileSync(join(folder, 'data/device/checkout.db.key'), 'damaged');
  const host = startProcess('dev/run-till', '--folder', folder, '--port', '0');
  expect(await host.ended).toBe(1);
  expect(host.output()).toContain('The till did not open: the encryption key in ');
});
