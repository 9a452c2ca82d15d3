import { newId } from '@kavru/domain/ids-and-hashes';
import { isRecord, type JsonRecord } from '@kavru/domain/json-values';
import { addCustomer, cash, openSellingShop } from '@kavru/tests/support/selling-shop';
import { openTill } from '@kavru/tests/support/till';
import { expect, it } from 'vitest';
import { ROUTE_MODULES } from '../route-modules.ts';
import type { Route } from './route.ts';
import type { Till } from './route-context.ts';

const NO_TEXT_FORM = { toString: 1, valueOf: 1 };
const WRONG_VALUES = [NO_TEXT_FORM, [NO_TEXT_FORM], [null], null, true, -1.5, 'x\n'];
/** A body has no more fields that it cannot do without. */
const MOST_REQUIRED_FIELDS = 20;

/** The value with each wrong one in its place, and in the place of each of its parts. */
function* spoiled(value: unknown): Generator<unknown> {
  yield* WRONG_VALUES;
  if (Array.isArray(value)) for (const entry of spoiled(value[0])) yield [entry];
  if (!isRecord(value)) return;
  for (const name of Object.keys(value)) {
    for (const part of spoiled(value[name])) yield { ...value, [name]: part };
  }
}

/** What gets past a refusal such as "sku is required" or "kind must be a, b or c". */
function fieldAskedFor(message: unknown): JsonRecord | null {
  const [, name, choice] = /^(\w+) (?:is required|must be (\w+)(?:,| or))/.exec(String(message)) ?? [];
  return name === undefined ? null : { [name]: choice === 'true' ? true : (choice ?? '1') };
}

/** Sound values by the name of a field or of a part of the path, so that the wrong one beside them gets far. */
function shopWithSoundValues() {
  const shop = openSellingShop({ tea: '10.00' });
  addCustomer(shop, 'amina');
  const { saleId, lines } = shop.sell([{ productId: 'tea', quantity: '900' }], [cash('9000')]);
  const discount = { kind: 'percent', value: '10', reason: 'regular' };
  const back = { originalLineId: lines[0]!.lineId, quantity: '1', serials: null };
  const line = { productId: 'tea', ...back, discount, unitPriceOverride: null, options: undefined };
  const sound: JsonRecord = {
    productId: 'tea',
    customerId: 'amina',
    staffId: shop.cashier.staffId,
    taxCategoryId: 'vat20',
    taxCategoryName: 'vat20',
    ratePercent: '20',
    pin: '135790',
    newPin: '135790',
    saleId,
    originalSaleId: saleId,
    lines: [line],
    newLines: [line],
    returnLines: [back],
    tenders: [{ ...cash('100'), reference: undefined, provider: undefined }],
    basketDiscount: discount,
    tip: { amount: '1', method: 'cash' },
  };
  return { shop, sound };
}

it('answers no value of the wrong type with 500, in any field of any route', {
  timeout: 300_000,
}, async () => {
  const { shop, sound } = shopWithSoundValues();
  // The routes tell their fields by reading them, so those to come need no line here.
  const read = { query: new Set<string>(), body: new Set<string>() };
  const watched = (fields: JsonRecord, names: Set<string>): JsonRecord =>
    new Proxy(fields, {
      get(target, name) {
        if (typeof name === 'string') names.add(name);
        return Reflect.get(target, name);
      },
    });
  let routes: Route[] = [];
  const allRoutes = (running: Till): Route[] => {
    routes = ROUTE_MODULES.flatMap((routesOf): readonly Route[] => routesOf(running));
    return routes.map((entry) => ({
      ...entry,
      answer: (request, { query, body }) =>
        entry.answer(request, { query: watched(query, read.query), body: watched(body, read.body) }),
    }));
  };
  const till = await openTill(shop, [], { routes: [allRoutes] });
  const failures = new Map<string, string>();
  const tried = new Set<string>();

  // Without an open shift many routes would refuse before they look at anything.
  const closes = ({ key }: Route): number => Number(key === 'POST /api/shift/close');
  for (const { key } of [...routes].sort((a, b) => closes(a) - closes(b))) {
    // A route may sign its caller out, or lock them out.
    const owner = shop.addStaff('owner');
    const address = key.replace(/:(\w+)/g, (_part, name) => String(sound[name] ?? 'unknown'));
    const usual = { ...sound };
    const send = async (to: string, fields: JsonRecord = {}) => {
      const body = { ...usual, checkoutId: newId(), returnId: newId(), ...fields };
      const answer = await till.call(owner, to, key.startsWith('GET') ? undefined : body);
      if (answer.status === 500) {
        failures.set(`${key}: ${till.errors.at(-1)?.error}`, `${to} ${JSON.stringify(fields)}`);
      }
      return answer.body;
    };
    read.query.clear();
    read.body.clear();

    for (let round = 0; round < MOST_REQUIRED_FIELDS; round += 1) {
      const asked = fieldAskedFor((await send(address))?.message);
      if (!asked) break;
      Object.assign(usual, asked);
    }
    await send(key.replace(/:\w+/g, 'x%0Ay'));
    for (const name of read.query) {
      for (const text of ['', 'x%0A', '-1.5', '1e99']) await send(`${address}?${name}=${text}`);
    }
    for (const name of read.body) {
      tried.add(`${key} ${name}`);
      for (const value of spoiled(usual[name])) await send(address, { [name]: value });
    }
  }

  expect(Object.fromEntries(failures)).toEqual({});
  expect([...tried]).toEqual(
    expect.arrayContaining(['POST /api/staff/:staffId outletIds', 'POST /api/checkout tenders']),
  );
});

it('says what is wrong with an unknown tax category, and with a role or outlet that is no text', async () => {
  const shop = openSellingShop();
  const till = await openTill(shop, ROUTE_MODULES);
  const status = async (to: string, body: JsonRecord) => (await till.call(shop.owner, to, body)).status;
  const account = `POST /api/staff/${shop.cashier.staffId}`;

  expect(await status('POST /api/tax-categories/x%0Ay/mode-rates', {})).toBe(404);
  expect(await status(account, { role: NO_TEXT_FORM })).toBe(400);
  expect(await status(account, { outletIds: [NO_TEXT_FORM] })).toBe(400);
});
