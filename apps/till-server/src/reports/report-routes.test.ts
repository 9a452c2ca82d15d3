import { openSellingShop, wave } from '@kavru/tests/support/selling-shop';
import { openTill } from '@kavru/tests/support/till';
import { expect, test } from 'vitest';
import { reportRoutes } from './report-routes.ts';

const shop = openSellingShop({ savon: '500' }, 'XOF');
const till = await openTill(shop, [reportRoutes]);
const today = shop.engine.businessDateNow(shop.tenantId);
const soap = [{ productId: 'savon', quantity: '1' }];
const om = { ...wave('500', 'OM 1'), provider: 'orange_money' as const };
shop.sell(soap, [om], { businessDate: today });
shop.sell(soap, [wave('500', 'TX 1')], { businessDate: today });
const returned = shop.sell(soap, [wave('500', 'TX 2')], { businessDate: today });
shop.takeBack(returned, [[0, '1']], {
  businessDate: today,
  refundMobileMoney: { provider: 'wave', reference: 'TX 3' },
});

const get = async (path: string) => (await till.call(shop.owner, `GET /api/reports/${path}`)).body;

test('a report covers today unless it names its days', async () => {
  expect(await get('daily')).toMatchObject({ businessDate: today });
  expect(await get('mobile-money?from=&provider=')).toMatchObject({ from: today, to: today, provider: null });
  const quiet = await get('mobile-money?from=2020-02-28');
  expect(quiet).toEqual({ from: '2020-02-28', to: '2020-02-28', provider: null, rows: [], totals: [] });
  for (const range of ['from=2020-02-30', 'from=2020-02-02&to=2020-02-01', 'provider=paypal']) {
    expect(await get(`mobile-money?${range}`)).toMatchObject({ error: 'invalid_value' });
  }
});

test('the totals of mobile money are those of each provider', async () => {
  const waveTotal = { provider: 'wave', in: '1000', out: '500', net: '500', count: 3 };
  const { totals } = await get('mobile-money');
  expect(totals).toEqual([
    waveTotal,
    { provider: 'orange_money', in: '500', out: '0', net: '500', count: 1 },
  ]);
  expect((await get('mobile-money?provider=wave')).totals).toEqual([waveTotal]);
});

test('the movements can be saved for a spreadsheet', async () => {
  const save = (query: string) => till.call(shop.owner, `GET /api/reports/mobile-money.csv${query}`);
  const file = await save('');
  const name = `kavru-mobile-money_${today}_${today}`;
  expect(file.headers['content-disposition']).toBe(`attachment; filename="${name}.csv"`);
  expect(file.body).toContain('date;heure;type');
  expect((await save('?delimiter=comma')).body).toContain('date,heure,type');
  expect((await save('?format=xlsx')).headers['content-disposition']).toContain(`${name}.xlsx`);
});

test("a provider's statement is held against what the till took", async () => {
  const match = async (body: object) =>
    (await till.call(shop.owner, 'POST /api/reports/mobile-money/match', body)).body;
  const csvText = `date;montant;reference\n${today};500;tx1\n${today};400;TX 2\n${today};900;TX9\n`;
  expect(await match({ csvText, provider: 'wave' })).toMatchObject({
    from: today,
    errors: [],
    columns: { reference: 'reference' },
    matched: [{ till: { reference: 'TX 1' } }],
    mismatched: [{ reason: 'amount' }],
    missing: [{ reference: 'TX9' }],
    extra: [{ reference: 'TX 3', direction: 'out' }],
  });
  expect(await match({ csvText: 'date;montant\n' })).toMatchObject({ errors: [{ line: 1 }], matched: [] });
  expect(await match({ provider: true })).toMatchObject({ message: "csvText must be the statement's text" });
  expect(await match({ csvText, provider: true })).toMatchObject({ message: 'provider must be a string' });
});
