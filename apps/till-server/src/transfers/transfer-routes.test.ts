/*
 * Plays transfers and transfer requests between two tills, a depot and a shop, that reach each
 * other only through a scripted cloud. Most steps go through a till's HTTP routes, then `sync` or
 * a refresh carries the news, and the checks read the answers, the stock, the database rows or
 * what the cloud was asked. `refused` gives status and error code as one text. Tills and cloud are
 * made anew before each test, so numbering starts at TR-000001 each time.
 */
import { transferLossesOn } from '@kavru/checkout-engine/transfers/losses';
import { newId } from '@kavru/domain/ids-and-hashes';
import { addProduct } from '@kavru/tests/support/catalogue';
import { refusal, type ScriptedCloud, startScriptedCloud } from '@kavru/tests/support/cloud/scripted-cloud';
import { relayTransfers } from '@kavru/tests/support/cloud/transfer-cloud';
import { everyRow } from '@kavru/tests/support/rows';
import { openTradingTill, type TradingTill } from '@kavru/tests/support/trading-till';
import { beforeEach, expect, it } from 'vitest';

const FEED = 'GET /v1/transfers/sync';

let cloud: ScriptedCloud;
let depot: TradingTill;
let shop: TradingTill;
// The cloud has to exist before the tills that open against it, and the relay needs the
// configurations of both.
beforeEach(async () => {
  cloud = await startScriptedCloud();
  depot = await openTradingTill(cloud);
  shop = await openTradingTill(cloud);
  relayTransfers(cloud, [depot.config, shop.config]);
});

const goods = (productId: string, quantity: string | number, more = {}) => ({ productId, quantity, ...more });
/**
 * Each call makes a new `transferId`, so a test that repeats a draft has to keep the object.
 * `more` comes last and can replace the fields before it.
 */
const draft = (lines: object[], more = {}) => ({
  transferId: newId(),
  toOutletId: shop.outletId,
  lines,
  ...more,
});

/** From the depot through the cloud to the shop. The draft is sent twice, as after a lost answer. */
async function send(lines: object[], more = {}) {
  const prepared = draft(lines, more);
  const path = `/api/transfers/${prepared.transferId}`;
  // Equal answers to the same body show that the second post made no second draft.
  expect(await depot.post('/api/transfers', prepared)).toEqual(await depot.post('/api/transfers', prepared));
  const sent = await depot.post(`${path}/send`);
  // The elements are awaited in order: the depot has to hand the transfer to the cloud before the
  // shop can apply it.
  expect([await depot.sync(), await shop.sync()]).toMatchObject([
    { ok: true },
    { ok: true, transfersApplied: 1 },
  ]);
  // `lineId` is that of the first line. Tests with several lines read the others from `sent`.
  return { path, receive: `${path}/receive`, sent, lineId: sent.lines[0].lineId };
}

/**
 * The shop goes first, so that its receipts are in the cloud when the depot asks.
 */
async function tellDepot() {
  await shop.sync();
  await depot.sync();
}

it('a transfer goes from one till to another, with stock and average cost right on both sides', async () => {
  await depot.buy(goods('oil', '30', { unitCost: '12.3456' }));
  await shop.buy(goods('oil', '4', { unitCost: '10' }));
  // The value is 10 × 12.3456 = 123.456, rounded to 123.46.
  const { path, receive, sent, lineId } = await send([goods('oil', 10)]);
  expect(sent).toMatchObject({ number: 'TR-000001', status: 'sent', valueTotal: '123.46' });
  // Sending again must not take the goods twice: the depot ends with 30 − 10 = 20.
  await depot.post(`${path}/send`);
  expect(await shop.get('/api/transfers')).toMatchObject({
    transfers: [{ direction: 'in', receivable: true, receivableOffline: false }],
  });

  // The first receipt is no final one and leaves 4 of 10 open. It is posted twice under one
  // `receiptId` and must count once.
  const first = { receiptId: newId(), final: false, lines: [{ lineId, quantityReceived: 6 }] };
  await cloud.turnOff();
  // The transfer names no register, so the shop needs the cloud's claim before its first receipt.
  expect(await shop.refused(receive, first)).toBe('409 transfer_requires_cloud');
  await cloud.turnOn();
  await shop.post(receive, first);
  expect(await shop.post(receive, first)).toMatchObject({
    status: 'partially_received',
    quantityRemaining: '4.000',
  });
  // 4 at 10 and 6 at 12.3456 make 114.0736 for 10 pieces, an average of 11.4074.
  expect(shop.stock('oil')).toEqual(['10.000', '11.4074']);
  // The cloud knows of the claim, and of no receipt yet.
  await shop.post('/api/transfers/refresh');
  expect(await shop.get(path)).toMatchObject({ status: 'partially_received', quantityRemaining: '4.000' });

  await cloud.turnOff();
  // Works without the cloud because the claim was obtained with the first receipt. Of the 4 still
  // open, 2 arrive whole and 1 damaged. `final` is left out and so holds, which makes the last one
  // a shortage that needs a reason.
  const last = { receiptId: newId(), lines: [{ lineId, quantityReceived: '2', quantityDamaged: '1' }] };
  expect(await shop.refused(receive, last)).toBe('422 transfer_discrepancy_reason_required');
  const { receipts } = await shop.post(receive, { ...last, reason: 'Casse' });
  await cloud.turnOn();
  await tellDepot();

  for (const till of [depot, shop]) {
    // One damaged and one missing piece are worth 12.35 each once rounded, together 24.70.
    // Rounding only the sum of 24.6912 would give 24.69.
    expect(await till.get(path)).toMatchObject({
      status: 'received',
      damagedValue: '12.35',
      discrepancyValue: '24.70',
      receivedHere: till === shop,
      lines: [{ quantityReceived: '8.000', quantityDamaged: '1.000', quantityShort: '1.000' }],
      receipts: [{ final: false }, { final: true }],
    });
  }
  // The shop's average goes on from the rounded one: 10 × 11.4074 + 2 × 12.3456 = 138.7652,
  // divided by 12 is 11.5638. The unrounded 114.0736 would lead to 11.5637.
  expect([depot.stock('oil'), shop.stock('oil')]).toEqual([
    ['20.000', '12.3456'],
    ['12.000', '11.5638'],
  ]);
  // The loss is the shop's alone and covers the damaged piece, not the missing one.
  const losses = [depot, shop].map(
    ({ db, tenantId }) => transferLossesOn(db, tenantId, receipts[1].businessDate).total,
  );
  expect(losses).toEqual(['0.00', '12.35']);
});

it('refuses what is wrong, and writes nothing then', async () => {
  // Addressing the shop's register lets it receive without a claim, so the refusals below are not
  // about the cloud.
  const toRegisterId = shop.config.registerId;
  const { path, receive, lineId } = await send([goods('oil', 3)], { toRegisterId });
  const { transferId } = await depot.post('/api/transfers', draft([goods('oil', 1)]));
  // A transfer that the shop itself drafted for the depot, which the shop must not be able to
  // receive.
  const own = await shop.post('/api/transfers', { ...draft([goods('oil', 1)]), toOutletId: depot.outletId });
  const arrived = (quantityReceived: string, more = {}) => ({ lineId, quantityReceived, ...more });
  const toItself = draft([goods('oil', 1)], { toRegisterId: depot.config.registerId });
  const request = (more = {}) => ({
    requestId: newId(),
    sourceOutletId: depot.outletId,
    lines: [goods('oil', 1)],
    ...more,
  });
  // Taken after all preparations, so that any row that a refused call leaves behind shows up in
  // the comparison at the end.
  const before = [depot, shop].map((till) => everyRow(till.db));

  // Each case names the till, the path, the body and the expected refusal. A damaged quantity of
  // −1 beside 4 received would add up to the 3 that were sent, and is refused all the same. A
  // receipt of 4 without damage fails only for want of a reason.
  for (const [till, target, body, answer] of [
    [depot, '/api/transfers', draft([]), '422 invalid_value'],
    [depot, '/api/transfers', draft([goods('oil', '0')]), '422 invalid_value'],
    [depot, '/api/transfers', draft([goods('milk', 1, { lotId: newId() })]), '404 lot_not_found'],
    [depot, '/api/transfers', toItself, '422 transfer_destination'],
    [
      shop,
      '/api/transfers',
      { ...draft([goods('oil', 1)]), transferId: path.split('/').at(-1) },
      '409 transfer_id_conflict',
    ],
    [depot, `${path}/cancel`, { reason: 'Erreur' }, '409 transfer_state'],
    [depot, `/api/transfers/${transferId}/cancel`, { reason: ' ' }, '422 invalid_value'],
    [depot, receive, { lines: [arrived('3')] }, '409 transfer_state'],
    [shop, `/api/transfers/${own.transferId}/receive`, { lines: [arrived('3')] }, '409 transfer_state'],
    [shop, receive, { lines: [arrived('1'), arrived('2')] }, '422 invalid_value'],
    [shop, receive, { lines: [arrived('3'), arrived('1', { lineId: newId() })] }, '422 invalid_value'],
    [shop, receive, { lines: [arrived('4', { quantityDamaged: '-1' })] }, '422 invalid_value'],
    [shop, receive, { lines: [arrived('0')], final: false }, '422 invalid_value'],
    [shop, receive, { lines: [arrived('4')] }, '422 transfer_discrepancy_reason_required'],
    [shop, '/api/transfer-requests', request({ lines: [] }), '422 invalid_value'],
    [
      shop,
      '/api/transfer-requests',
      request({ sourceOutletId: shop.outletId }),
      '422 transfer_request_source',
    ],
    [shop, '/api/transfer-requests', request({ note: 'x'.repeat(501) }), '422 invalid_value'],
  ] as const) {
    // The body is the failure message, as many cases share a path and an answer.
    expect(await till.refused(target, body), JSON.stringify(body)).toBe(answer);
  }
  expect([depot, shop].map((till) => everyRow(till.db))).toEqual(before);
});

it('goods whose code belongs to an article of the shop name it, and come in once the code is free', async () => {
  const { engine, tenantId, device } = shop;
  // Applies a page of the cloud's catalogue straight in the engine, without a sync.
  const pull = (products: object[]) =>
    engine.applyCloudCatalogue({ tenantId, deviceId: device.deviceId, products, version: 1 });
  addProduct(depot, 'soap', { unitPrice: '9' });
  // The shop's own article holds barcode 611, which the cloud's soap brings as well.
  addProduct(shop, 'own', { unitPrice: '9', barcode: '611', name_fr: 'Savon noir' });
  const soap = {
    productId: 'soap',
    sku: 'SAV-1',
    nameFr: 'Savon',
    unit: 'piece',
    unitPrice: '9',
    version: 1,
  };
  pull([{ ...soap, taxCategoryName: 'vat20', barcode: '611' }]);

  const { receive, lineId } = await send([goods('soap', 3)]);
  const arrived = { lines: [{ lineId, quantityReceived: 3 }] };
  // `call` is used here because `refused` shows no body, and the name of the article in the way is
  // the point.
  expect(await shop.till.call(shop.owner, `POST ${receive}`, arrived)).toMatchObject({
    status: 409,
    body: { error: 'transfer_product_clash', productName: 'Savon noir' },
  });
  shop.db.run("UPDATE product SET barcode = NULL WHERE product_id = 'own'");
  // Freeing the code is not enough. The soap enters the shop's catalogue only when the next page
  // is applied.
  expect(await shop.refused(receive, arrived)).toBe('404 product_not_found');
  // Even a page without products brings the soap in, so it was kept from the earlier page.
  pull([]);
  await shop.post(receive, arrived);
  expect(shop.stock('soap')[0]).toBe('3.000');
});

it('a delivery is complete with its damaged goods, and brings what was not sent for a reason', async () => {
  const toRegisterId = shop.config.registerId;
  const { path, receive, sent } = await send([goods('oil', 5), goods('rice', 2)], { toRegisterId });
  const [{ lineId: oil }, { lineId: rice }] = sent.lines;
  // The oil is complete with 2 whole and 3 damaged of 5. The rice is 1 over, as 3 came of 2, and
  // that calls for the reason.
  const lines = [
    { lineId: oil, quantityReceived: 2, quantityDamaged: 3 },
    { lineId: rice, quantityReceived: 3 },
  ];
  // Nothing is left open after this, so the transfer counts as received although `final` is false.
  await shop.post(receive, { final: false, lines, reason: 'Carton ouvert' });
  await tellDepot();
  for (const till of [depot, shop]) {
    expect(await till.get(path)).toMatchObject({
      status: 'received',
      lines: [
        { quantityShort: '0.000', quantityOver: '0.000', quantityDamaged: '3.000' },
        { quantityShort: '0.000', quantityOver: '1.000', quantityDamaged: '0.000' },
      ],
    });
  }
  // Damaged pieces do not enter the stock: 2 of the 5 oils are there.
  expect([shop.stock('oil')[0], shop.stock('rice')[0]]).toEqual(['2.000', '3.000']);
});

it('sends lots by expiry, expired ones last and recalled ones never, and the receiver keeps their dates', async () => {
  const lot = (lotNumber: string, expiryDate: string) =>
    goods('milk', '2', { unitCost: '4', lotNumber, expiryDate });
  // B is bought before A but expires later, so the order of purchase would give another result
  // than the order of expiry.
  await depot.buy(
    lot('old', '2020-01-01'),
    lot('bad', '2080-01-01'),
    lot('B', '2091-01-01'),
    lot('A', '2090-01-01'),
  );
  // The second lot is "bad". It expires before A and B and would go out ahead of them if it were
  // not recalled.
  const { lotId } = depot.lots()[1]!;
  depot.engine.recallLot({ ...depot.owner, lotId, reason: 'Listeria' });
  expect(await depot.refused('/api/transfers', draft([goods('milk', 1, { lotId })]))).toBe(
    '409 lot_recalled',
  );

  // Six pieces may go out: 2 each of A, B and "old". The first 3 take both of A and one of B. The
  // next 4 take the other of B, then both of "old", and the last piece goes without a lot.
  const { sent, receive } = await send([goods('milk', 3), goods('milk', 4)]);
  const pieces: { lineId: string; lotNumber: string | null; quantity: string }[] = sent.lines;
  expect(pieces.map((one) => `${one.lotNumber} ${one.quantity}`)).toEqual([
    'A 2.000',
    'B 1.000',
    'B 1.000',
    'old 2.000',
    'null 1.000',
  ]);
  const lines = pieces.map(({ lineId, quantity }) => ({ lineId, quantityReceived: quantity }));
  // The piece without a lot cannot be received until the shop names one.
  expect(await shop.refused(receive, { lines })).toBe('422 lot_required');
  // Leaving that line out is refused as well, and not taken for a shortage.
  expect(await shop.refused(receive, { lines: lines.slice(0, 4) })).toBe('422 invalid_value');
  // Lot Z comes without a date, which is why the list below ends with a null.
  await shop.post(receive, { lines: [...lines.slice(0, 4), { ...lines[4], lotNumber: 'Z' }] });
  expect(shop.lots().map((one) => `${one.expiryDate} ${one.onHand}`)).toEqual([
    '2020-01-01 2.000',
    '2090-01-01 2.000',
    '2091-01-01 2.000',
    'null 1.000',
  ]);
});

it('follows units from one till to the other, which needs no claim for what is addressed to it', async () => {
  // Sorted by serial, so the places in the result stand for SN1, SN2 and SN3.
  const units = (till: TradingTill) =>
    till.db
      .all<{ status: string }>('SELECT status FROM product_serial ORDER BY serial')
      .map((unit) => unit.status);
  const serials = ['SN1', 'SN2', 'SN3'];
  await depot.buy(goods('phone', '3', { unitCost: '700', serials }));
  const { receive, lineId } = await send([goods('phone', 3, { serials })], {
    toRegisterId: shop.config.registerId,
  });
  // The serial is sent in small letters and must still find SN1. There is no `receiptId`, so the
  // second post is a new receipt and fails on a unit that has already come in.
  const one = { final: false, lines: [{ lineId, quantityReceived: 1, serials: ['sn1'] }] };
  await shop.post(receive, one);
  expect(await shop.refused(receive, one)).toBe('422 serial_not_on_sale');
  await tellDepot();
  expect(units(depot)).toEqual(['gone', 'in_transit', 'in_transit']);

  // This receipt is final: SN2 comes damaged and SN3 not at all.
  const lines = [{ lineId, quantityReceived: 0, quantityDamaged: 1, damagedSerials: ['SN2'] }];
  await shop.post(receive, { lines, reason: 'Colis ouvert' });
  await tellDepot();
  // The depot writes off all three. The shop has two rows only, since SN3 never reached it.
  expect([units(depot), units(shop)]).toEqual([
    ['gone', 'gone', 'gone'],
    ['in_stock', 'gone'],
  ]);
  // The transfer names the shop's register, so no claim may have been asked for.
  expect(cloud.requests.filter(({ route }) => route.endsWith('/claim'))).toEqual([]);
});

it('answers a request under the cloud’s claim, in parts, at the declared cost', async () => {
  // Nothing was bought, so the declared cost is what the transfer can use. It goes out rounded to
  // four places, as 1.2346.
  depot.db.run("UPDATE product SET cost_basis = '1.23456' WHERE product_id = 'rice'");
  const requestId = newId();
  const path = `/api/transfer-requests/${requestId}`;
  // The same article stands on two lines, to show how a partial answer is spread over them.
  const lines = [goods('rice', 4), goods('rice', 6)];
  await shop.post('/api/transfer-requests', { requestId, sourceOutletId: depot.outletId, lines });
  await tellDepot();
  const answer = (quantity: number) => draft([goods('rice', quantity)], { requestId });
  await cloud.turnOff();
  expect(await depot.refused('/api/transfers', answer(6))).toBe('409 transfer_request_claim_required');
  await cloud.turnOn();

  // Making the draft claims the request, which then cannot be declined while that draft exists.
  const { transferId } = await depot.post('/api/transfers', answer(6));
  expect(await depot.refused(`${path}/decline`, { reason: 'Non' })).toBe('409 transfer_request_state');
  // A draft that answers a request has to stay addressed to the outlet that asked.
  const elsewhere = { ...answer(6), toOutletId: 'elsewhere' };
  expect(await depot.refused(`/api/transfers/${transferId}`, elsewhere)).toBe('422 transfer_destination');
  // Cancelling the draft gives the claim back to the cloud, so that the request can be answered
  // again.
  await depot.post(`/api/transfers/${transferId}/cancel`, { reason: 'Erreur' });
  expect(cloud.requestsTo(`POST /v1/transfer-requests/${requestId}/release-claim`)).toHaveLength(1);

  const part = await depot.post('/api/transfers', answer(6));
  expect((await depot.post(`/api/transfers/${part.transferId}/send`)).lines[0].unitCost).toBe('1.2346');
  // The 6 pieces fill the lines in order: 4 close the first, and 2 leave 4 open on the second. The
  // claim ended with the sending, so the rest needs a new one.
  expect(await depot.get(path)).toMatchObject({
    status: 'pending',
    claimNeeded: true,
    draftTransferId: null,
    quantityFulfilled: '6.000',
    quantityRemaining: '4.000',
    lines: [{ quantityRemaining: '0.000' }, { quantityRemaining: '4.000' }],
  });
  const rest = await depot.post('/api/transfers', answer(4));
  await depot.post(`/api/transfers/${rest.transferId}/send`);
  // The cloud still says "pending".
  await depot.post('/api/transfers/refresh');
  // The number is the third because the cancelled draft had used up the first.
  expect(await depot.get(path)).toMatchObject({ status: 'fulfilled', fulfilledTransferNumber: 'TR-000003' });
});

it('loses the receipt to a later grant only, and learns who holds it when refused', async () => {
  const { path, receive, sent, lineId } = await send([goods('oil', 2)]);
  const one = { final: false, lines: [{ lineId, quantityReceived: 1 }] };
  await shop.post(receive, one);
  // Lets the next refresh hear one changed entry of the feed, and returns how many receipts the
  // shop lost by it.
  const released = async (claim: object) => {
    cloud.next(FEED, { body: { transfers: [{ ...sent, status: 'in_transit', receipts: null, ...claim }] } });
    return (await shop.post('/api/transfers/refresh')).released;
  };
  // Another holder under epoch 1 takes nothing away. Under epoch 2, an undefined holder drops out
  // of the JSON and says nothing either, whereas null says that nobody holds it, and this releases
  // the receipt.
  expect(await released({ claimedByDeviceId: 'other', claimEpoch: 1 })).toBe(0);
  expect(await released({ claimedByDeviceId: undefined, claimEpoch: 2 })).toBe(0);
  expect(await released({ claimedByDeviceId: null, claimEpoch: 2 })).toBe(1);

  // The first claim gets lost on the way, the second is refused.
  cloud.next(`POST /v1${path.slice('/api'.length)}/claim`, { lost: 'request' }, refusal(409, 'held'));
  expect(await shop.refused(receive, one)).toBe('409 transfer_claim_released');
  // Counted after the lost claim, so that the one further pull belongs to the 409, which makes the
  // till fetch the list again.
  const pulls = cloud.requestsTo(FEED).length;
  expect(await shop.refused(receive, one)).toBe('409 held');
  expect(cloud.requestsTo(FEED)).toHaveLength(pulls + 1);
});

it('skips what is no transfer, keeps nothing of a page that it cannot store, and stops after 20 pages', async () => {
  // An entry that the shop would accept. Each case spoils one thing in it through the arguments.
  const entry = (quantity: unknown, more = {}) => ({
    transferId: newId(),
    number: 'TR-000009',
    status: 'in_transit',
    seq: 12,
    sentAt: '2026-01-15T10:00:00.000Z',
    fromOutletId: 'o',
    fromRegisterId: 'r',
    fromDeviceId: 'd',
    toOutletId: shop.outletId,
    claimEpoch: null,
    lines: [{ lineId: newId(), lineNo: 1, productId: 'unknown', quantity }],
    ...more,
  });
  const apply = (...transfers: unknown[]) =>
    shop.engine.applyTransferFeed(shop.tenantId, shop.config.deviceId, {
      transfers,
      cursor: 12,
      requestCursor: 3,
    });
  const before = everyRow(shop.db);
  // A good entry goes ahead of each broken one. If the page were not stored as a whole, that one
  // would remain.
  for (const broken of [entry(2), entry('2', { sentAt: null })])
    expect(() => apply(entry('1'), broken)).toThrow();
  expect(everyRow(shop.db)).toEqual(before);
  // Null, an unknown status and a negative quantity are passed over without stopping the page, so
  // only the last entry goes in.
  expect(apply(null, entry('1', { status: 'lost' }), entry('-1'), entry('1'))).toMatchObject({ inserted: 1 });
  // The request cursor stays at 0 although the page gives 3, since it brings no list of requests.
  expect(shop.engine.transferSyncState(shop.tenantId)).toMatchObject({ cursor: '12', requestCursor: '0' });

  // A cloud that promises more each time would keep the till asking without end.
  cloud.answer(FEED, () => ({ body: { more: true } }));
  expect(await shop.post('/api/transfers/refresh')).toMatchObject({ online: true });
  expect(cloud.requestsTo(FEED)).toHaveLength(20);
  await cloud.turnOff();
  expect(await shop.post('/api/transfers/refresh')).toMatchObject({ online: false, error: 'unreachable' });
});

async function askDepot() {
  const requestId = newId();
  const lines = [goods('rice', 4)];
  const asked = { requestId, sourceOutletId: depot.outletId, lines };
  // Posting the request twice must give the same answer, as for a draft.
  expect(await shop.post('/api/transfer-requests', asked)).toEqual(
    await shop.post('/api/transfer-requests', asked),
  );
  await tellDepot();
  return { requestId, lines, path: `/api/transfer-requests/${requestId}` };
}

it('claims no request for somebody who may not answer it', async () => {
  const { requestId, lines, path } = await askDepot();
  const statusOf = async (body: object) =>
    (await depot.till.call(depot.cashier, 'POST /api/transfers', body)).status;
  // The cashier's first body lacks required fields and the second is complete. Neither the 400 nor
  // the 403 may come after a call to the cloud, as a claim made there would outlast the refusal.
  expect([await statusOf({ requestId }), await statusOf(draft(lines, { requestId }))]).toEqual([400, 403]);
  expect(cloud.requestsTo(`POST /v1/transfer-requests/${requestId}/claim`)).toEqual([]);
  expect(await depot.get(path)).toMatchObject({ claimedByDeviceId: null });
});

it('says why the cloud grants nothing, and tries again when asked', async () => {
  const { path, receive, lineId } = await send([goods('oil', 2)]);
  const { path: requestPath, requestId, lines } = await askDepot();
  const everything = { lines: [{ lineId, quantityReceived: 2 }] };
  const answer = draft(lines, { requestId });
  // Each row holds the cloud's status, then the till's answer to a receipt and to a draft for a
  // request. They differ at 403, where only the receipt speaks of the device, and at 404, where
  // only the request gets a code of the till's own.
  for (const [status, received, answered] of [
    [403, '409 device_rejected', '409 no'],
    [404, '404 no', '404 transfer_request_not_found'],
    [500, '502 no', '502 no'],
  ] as const) {
    cloud.next(`POST ${path.replace('/api', '/v1')}/claim`, refusal(status, 'no'));
    expect(await shop.refused(receive, everything)).toBe(received);
    cloud.next(`POST ${requestPath.replace('/api', '/v1')}/claim`, refusal(status, 'no'));
    expect(await depot.refused('/api/transfers', answer)).toBe(answered);
  }
  // The same bodies succeed once the cloud grants the claims, so the refusals left nothing in the
  // way.
  await shop.post(receive, everything);
  await depot.post('/api/transfers', answer);
});

it.each([
  ['cancel', 'cancelled', 'cancelReason'],
  ['decline', 'declined', 'declineReason'],
])('only its own side can %s a request, and both learn of it', async (action, status, reasonField) => {
  const { requestId, lines, path } = await askDepot();
  // Cancelling belongs to the shop that asked, declining to the depot that was asked.
  const [own, other] = action === 'cancel' ? [shop, depot] : [depot, shop];
  const end = `${path}/${action}`;
  expect(await other.refused(end, { reason: 'Non' })).toBe('409 transfer_request_state');
  expect(await own.refused(end, { reason: ' ' })).toBe('422 invalid_value');
  // A reason of 600 characters is cut to 500, while a note that is too long is refused. The second
  // call is accepted but changes nothing: the first reason stays, and the cloud gets a single
  // event.
  await own.post(end, { reason: 'x'.repeat(600) });
  await own.post(end, { reason: 'Encore' });
  // The side that ended the request syncs first, otherwise the other would learn nothing yet.
  await own.sync();
  await other.sync();

  const reason = 'x'.repeat(500);
  for (const till of [own, other]) {
    expect(await till.get(path)).toMatchObject({ status, [reasonField]: reason, actionable: false });
  }
  expect(cloud.events.filter(({ eventType }) => eventType === `transfer.request_${status}`)).toMatchObject([
    { payload: { request: { requestId, number: 'DT-000001', reason, staffId: own.owner.staffId } } },
  ]);
  expect(await depot.refused('/api/transfers', draft(lines, { requestId }))).toBe(
    '409 transfer_request_state',
  );
});

it('sends a draft as it was last changed, and tells the cloud just that', async () => {
  await depot.buy(goods('phone', '2', { unitCost: '700', serials: ['SN1', 'SN2'] }));
  const { transferId } = await depot.post('/api/transfers', draft([goods('oil', 5)], { note: 'Avant' }));
  const path = `/api/transfers/${transferId}`;
  const toRegisterId = shop.config.registerId;
  // `draft` gives this body another `transferId`, but the path decides which draft changes. The
  // change replaces the whole draft, so the note left out here becomes null.
  const change = draft([goods('phone', 1, { serials: ['sn2'] })], { toRegisterId });
  expect(await depot.post(path, change)).toMatchObject({ transferId, note: null, quantityTotal: '1.000' });
  const { sentAt, lines } = await depot.post(`${path}/send`);
  expect(await depot.refused(path, change)).toBe('409 transfer_state');
  // Oil was only in the draft before the change, and its stock has not moved. One of the two
  // phones has left.
  expect([depot.stock('oil')[0], depot.stock('phone')[0]]).toEqual(['0.000', '1.000']);

  await depot.sync();
  const [sent, units] = cloud.events.filter(({ aggregateId }) => aggregateId === transferId);
  const line = {
    lineId: lines[0].lineId,
    lineNo: 1,
    productId: 'phone',
    sku: 'SKU-phone',
    nameFr: 'phone',
    quantity: '1.000',
    unitCost: '700.0000',
    lotNumber: null,
    expiryDate: null,
    serials: ['SN2'],
  };
  // `toEqual` also fails on a field too many, so this fixes all that the cloud is told. The serial
  // sent as "sn2" arrives as "SN2".
  expect(sent!.payload).toEqual({
    transfer: {
      transferId,
      number: 'TR-000001',
      note: null,
      sentAt,
      staffId: depot.owner.staffId,
      fromOutletId: depot.outletId,
      fromRegisterId: depot.config.registerId,
      toOutletId: shop.outletId,
      toRegisterId,
      businessDate: sent!.businessDate,
      lines: [line],
    },
  });
  expect(units!.payload).toMatchObject({ serialEvents: [{ serial: 'SN2', kind: 'transfer_out' }] });
});

it('asks again for what the owner addressed anew, and takes nothing more of what they closed', async () => {
  const { path, receive, sent, lineId } = await send([goods('oil', 3)], {
    toRegisterId: shop.config.registerId,
  });
  // Lets the shop hear that the transfer is now for the whole outlet and no longer for its own
  // register.
  const hear = (change: object) => {
    cloud.next(FEED, { body: { transfers: [{ ...sent, toRegisterId: null, ...change }] } });
    return shop.post('/api/transfers/refresh');
  };
  const one = { final: false, lines: [{ lineId, quantityReceived: 1 }] };
  expect(await hear({ status: 'in_transit' })).toMatchObject({ released: 1 });
  await cloud.turnOff();
  expect(await shop.refused(receive, one)).toBe('409 transfer_claim_released');
  await cloud.turnOn();
  // With the cloud back, the same receipt obtains a claim on its way. That clears the mark of the
  // release and allows receiving offline again.
  expect(await shop.post(receive, one)).toMatchObject({ claimReleasedAt: null, receivableOffline: true });

  // The owner closes it after 1 of 3 has come in, and the other 2 count as short.
  await hear({ status: 'closed', closeNote: 'Perdu' });
  expect(await shop.get(path)).toMatchObject({
    status: 'closed',
    closeNote: 'Perdu',
    receivedByStaffId: shop.owner.staffId,
    lines: [{ quantityReceived: '1.000', quantityShort: '2.000' }],
  });
  // The new `receiptId` makes sure that this is refused as a further receipt and not answered as a
  // repeated one.
  expect(await shop.refused(receive, { ...one, receiptId: newId() })).toBe('409 transfer_state');
});
