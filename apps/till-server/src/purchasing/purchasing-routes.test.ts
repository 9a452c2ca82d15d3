/*
 * Drives the purchasing routes of a till from order to receipt, invoice, payment and return, and
 * its exchange of central orders with a scripted cloud. A fresh cloud and shop are opened before
 * each test, so documents and numbering start anew. Small builders make the request bodies with
 * new ids, and postTwice repeats a request to prove that the repeat writes nothing. A refusal is
 * compared as one text of status and error code.
 */
import { onceForEachRefusal } from '@kavru/checkout-cli/multi-till/central-purchasing';
import { cashMoved } from '@kavru/checkout-engine/shifts/cash-movements';
import { getOpenShiftId } from '@kavru/checkout-engine/shifts/open-shift';
import { newId } from '@kavru/domain/ids-and-hashes';
import { addProduct } from '@kavru/tests/support/catalogue';
import { type ScriptedCloud, startScriptedCloud } from '@kavru/tests/support/cloud/scripted-cloud';
import { everyRow } from '@kavru/tests/support/rows';
import { openTradingTill, type TradingTill } from '@kavru/tests/support/trading-till';
import { beforeEach, expect, it } from 'vitest';

const ORDERS = '/api/purchase-orders';
const RECEIPTS = '/api/supplier-receipts';
const INVOICES = '/api/supplier-invoices';
const PAYMENTS = '/api/supplier-payments';
const RETURNS = '/api/supplier-returns';

let cloud: ScriptedCloud;
let shop: TradingTill;
beforeEach(async () => {
  cloud = await startScriptedCloud();
  shop = await openTradingTill(cloud);
});

/**
 * The reference is new for every invoice, because a supplier's reference can be taken once; a test
 * about clashes passes its own. The builders read the shop when called, so they follow a test that
 * opens another one.
 */
const invoice = (totalExclTax: string, more = {}) => ({
  invoiceId: newId(),
  supplierId: shop.supplierId,
  supplierReference: newId(),
  invoiceDate: '2026-01-02',
  totalExclTax,
  ...more,
});
const payment = (amount: string, more = {}) => ({
  paymentId: newId(),
  supplierId: shop.supplierId,
  method: 'cash',
  amount,
  ...more,
});
const sendBack = (lines: object[], more = {}) => ({
  returnId: newId(),
  supplierId: shop.supplierId,
  reason: 'Abîmé',
  lines,
  ...more,
});
const oil = (quantity: string, more = {}) => ({ productId: 'oil', quantity, ...more });
/**
 * The net cash moved in the open shift, with the given number of decimals; money paid out is
 * negative. A shift must be open when this is called.
 */
const drawer = (scale: number) =>
  cashMoved(shop.db, getOpenShiftId(shop.db, shop.tenantId, shop.config.registerId)!, scale).toString();

/**
 * Creates and sends an order, both through postTwice, and returns it as sent, with the line ids
 * that a receipt refers to.
 */
async function sentOrder(...lines: object[]) {
  const { poId } = await postTwice(ORDERS, { poId: newId(), supplierId: shop.supplierId, lines });
  return postTwice(`${ORDERS}/${poId}/send`);
}

/** Sent twice, as after a lost answer. */
async function postTwice(path: string, body: object = {}) {
  const first = await shop.post(path, body);
  // The snapshot covers the rows of the database and not just the document, so a repeat that added
  // a cash movement or an audit event would fail as well.
  const written = everyRow(shop.db);
  expect(await shop.post(path, body)).toEqual(first);
  expect(everyRow(shop.db)).toEqual(written);
  return first;
}

it('an order is received in two parts, invoiced, paid and partly returned', async () => {
  const { poId, lines, ...order } = await sentOrder(oil('10', { unitCostExpected: '12.5' }));
  expect(order).toMatchObject({ number: 'BC-000001', status: 'sent', orderedTotal: '125.00' });
  // Without a unit cost the receipt takes the one expected on the order, here 12.5.
  const part = (quantity: string, unitCost?: string) => ({
    receiptId: newId(),
    poId,
    lines: [{ poLineId: lines[0].poLineId, quantity, unitCost }],
  });

  const first = await postTwice(RECEIPTS, part('6'));
  expect(await shop.get(`${ORDERS}/${poId}`)).toMatchObject({
    status: 'partially_received',
    lines: [{ quantityReceived: '6.000', quantityRemaining: '4.000' }],
  });
  // Only 4 of the 10 are still to come, so 5 needs a reason.
  expect(await shop.refused(RECEIPTS, part('5'))).toBe('422 over_receipt_reason_required');
  const second = await shop.post(RECEIPTS, part('4', '15'));
  // The average cost is (6 × 12.5 + 4 × 15) / 10 = 13.5.
  expect(shop.stock('oil')).toEqual(['10.000', '13.5000']);
  // With all 10 received the state of the order is what refuses, before any question of a reason.
  expect(await shop.refused(RECEIPTS, part('1'))).toBe('409 purchase_order_state');

  // The first receipt is named twice on purpose. It counts once: the received total is 75 + 60 =
  // 135 and not 210.
  const receiptIds = [first.receiptId, second.receiptId, first.receiptId];
  const billed = await postTwice(
    INVOICES,
    invoice('135.50', { taxTotal: '27.10', receiptIds, tolerance: '1' }),
  );
  // The variance is 135.50 - 135.00 = 0.50, within the tolerance of 1. It is taken before tax; the
  // total adds the 27.10.
  expect(billed).toMatchObject({
    total: '162.60',
    receivedTotal: '135.00',
    variance: '0.50',
    matchStatus: 'matched',
  });
  expect(await postTwice(PAYMENTS, payment('162.60'))).toMatchObject({ unallocated: '0.00' });
  // The payment was sent twice, yet the cash left the drawer once.
  expect(drawer(2)).toBe('-162.60');

  const back = await postTwice(RETURNS, sendBack([oil('3')], { receiptId: second.receiptId }));
  // Goods go back at the cost of the named receipt, 3 × 15 = 45, and not at the average of 13.5.
  expect(back).toMatchObject({ number: 'RF-000001', total: '45.00' });
  expect(shop.stock('oil')).toEqual(['7.000', '13.5000']);

  const { statement, invoices, receipts } = await shop.get(`/api/suppliers/${shop.supplierId}/statement`);
  // The balance is what the shop owes: 162.60 after the invoice, nothing once paid, and 45.00 in
  // its favour after the return.
  expect(statement).toMatchObject({
    entries: [{ runningBalance: '162.60' }, { runningBalance: '0.00' }, { runningBalance: '-45.00' }],
    openInvoices: [],
    uninvoicedReceipts: [],
  });
  // Receipts are listed newest first, each now bearing the invoice that billed it.
  expect(receipts).toEqual([second, first].map((receipt) => ({ ...receipt, invoiceId: billed.invoiceId })));
  expect(invoices).toMatchObject([
    { paid: '162.60', outstanding: '0.00', receiptIds: receiptIds.slice(0, 2) },
  ]);
  // No reason is needed to close an order that was received in full; the next test shows one being
  // asked for while goods are outstanding.
  await shop.post(`${ORDERS}/${poId}/close`);
  expect(await shop.get('/api/purchasing/overview')).toMatchObject({
    suppliers: [{ balance: '-45.00' }],
    purchaseOrders: [{ status: 'closed', lineCount: 1, orderedTotal: '125.00' }],
  });
});

it('refuses what is wrong, and writes nothing then', async () => {
  const { supplierId } = shop;
  const { poId, lines } = await sentOrder(oil('10', { unitCostExpected: '5' }));
  const six = { poLineId: lines[0].poLineId, quantity: '6' };
  // This delivery belongs to no order, so the order above still has its 10 to come.
  const { receiptId } = await shop.buy(oil('10', { unitCost: '5' }));
  await shop.post(INVOICES, invoice('50', { supplierReference: 'A1', receiptIds: [receiptId] }));
  await shop.post(RETURNS, sendBack([oil('4')], { receiptId }));
  const delivery = (...goods: object[]) => ({ receiptId: newId(), supplierId, poId, lines: goods });
  const phone = { productId: 'phone', quantity: '1', unitCost: '1', serials: ['SN1'] };
  const { poId: cancelled } = await sentOrder(oil('1'));
  await shop.post(`${ORDERS}/${cancelled}/close`, { reason: 'Rupture' });
  const another = { supplierId: (await shop.post('/api/suppliers', { displayName: 'Rif' })).supplierId };
  // Taken after the whole setup, so any difference at the end comes from the refused requests.
  const before = everyRow(shop.db);

  // Some rows hold only because lines are added up: two lines of 6 exceed an order of 10 though
  // each fits alone, and returning 4 and 3 exceeds the 6 left of the delivery. The reference ' A1
  // ' clashes with A1 despite its spaces. Where another supplier is given, the order or receipt
  // named belongs to the first one.
  for (const [path, body, answer] of [
    [ORDERS, { lines: {} }, '400 bad_field'],
    [ORDERS, { lines: Array(5001).fill({}) }, '400 bad_field'],
    [`${ORDERS}/${poId}/close`, {}, '422 invalid_value'],
    [`${ORDERS}/${cancelled}/close`, { reason: 'Rupture' }, '409 purchase_order_state'],
    [`${ORDERS}/${cancelled}/send`, {}, '409 purchase_order_state'],
    [RECEIPTS, { ...delivery(oil('1', { unitCost: '5' })), poId: cancelled }, '409 purchase_order_state'],
    [RECEIPTS, { ...delivery(six), ...another }, '422 invalid_value'],
    [RECEIPTS, delivery({ ...six, productId: 'rice' }), '422 invalid_value'],
    [RECEIPTS, delivery({ ...six, poLineId: newId() }), '404 purchasing_not_found'],
    [RECEIPTS, delivery(six, six), '422 over_receipt_reason_required'],
    [RECEIPTS, delivery(six, { productId: 'milk', quantity: '1', unitCost: '4' }), '422 lot_required'],
    [RECEIPTS, delivery(phone, phone), '422 serial_duplicate'],
    [RECEIPTS, delivery(oil('1', { unitCost: '6111234500026' })), '422 invalid_value'],
    [INVOICES, invoice('-1', { supplierReference: ' A1 ' }), '409 supplier_reference_taken'],
    [INVOICES, invoice('1', { receiptIds: [receiptId] }), '409 receipt_already_invoiced'],
    [INVOICES, invoice('1', { receiptIds: [receiptId], ...another }), '422 invalid_value'],
    [INVOICES, invoice('-1', { taxTotal: '2' }), '422 invalid_value'],
    [INVOICES, invoice('1', { taxTotal: '' }), '400 missing_field'],
    [PAYMENTS, payment('1', { method: 'cheque' }), '422 payment_reference_required'],
    [PAYMENTS, payment('1', { invoiceId: newId() }), '404 purchasing_not_found'],
    [RETURNS, sendBack([oil('4'), oil('3')], { receiptId }), '422 supplier_return_exceeds_receipt'],
    [RETURNS, sendBack([oil('1')], { receiptId, ...another }), '422 invalid_value'],
    [RETURNS, sendBack([oil('1')], { reason: ' ' }), '422 invalid_value'],
    [RETURNS, sendBack([{ productId: 'rice', quantity: '1' }]), '422 invalid_value'],
  ] as const) {
    // The body serves as the message, to tell which row of the table failed.
    expect(await shop.refused(path, body), JSON.stringify(body)).toBe(answer);
  }
  expect(everyRow(shop.db)).toEqual(before);
  expect((await shop.till.call(shop.cashier, `POST ${PAYMENTS}`, payment('1'))).status).toBe(403);
  // Exactly the 6 that remain of 10 after the first return of 4 may still go back, so the refused
  // returns used up nothing.
  await shop.post(RETURNS, sendBack([oil('6')], { receiptId }));
});

it('pays the named invoice, then by due date, and keeps the rest as an advance', async () => {
  const ids: string[] = [];
  // The order of creation differs from that of the due dates, so the two cannot be confused.
  for (const dueDate of [null, '2026-01-10', '2026-01-05', '2026-03-01']) {
    ids.push((await shop.post(INVOICES, invoice('100', { dueDate }))).invoiceId);
  }
  // The named invoice is paid first, then the due dates from the earliest, and the one without a
  // date last. That happens to be the reverse of creation. Four times 100 leaves 50 of the 450
  // unallocated.
  const paid = await shop.post(PAYMENTS, payment('450', { invoiceId: ids[3] }));
  expect(paid.allocations).toEqual(ids.toReversed().map((invoiceId) => ({ invoiceId, amount: '100.00' })));
  expect(paid.unallocated).toBe('50.00');
  await shop.post(PAYMENTS, payment('20', { direction: 'refund' }));
  // The opening balance heads the statement as an entry of its own: 1200 + 400 invoiced - 450 paid
  // + 20 refunded = 1170. The drawer has -450 + 20 = -430.
  shop.db.run("UPDATE supplier SET opening_balance = '1200'");
  const { statement } = await shop.get(`/api/suppliers/${shop.supplierId}/statement`);
  expect([statement.entries[0].number, statement.balance, drawer(2)]).toEqual([
    'REPRISE',
    '1170.00',
    '-430.00',
  ]);
  // The list of balances must agree with the statement.
  expect(shop.engine.supplierBalances(shop.tenantId)).toMatchObject([{ balance: '1170.00' }]);
});

it('a payment that runs out leaves the rest owed, which is overdue from the day after', async () => {
  // The day comes from the engine, so the invoice is due on the same business date that overdue is
  // judged by.
  const today = shop.engine.businessDateNow(shop.tenantId);
  for (const dueDate of ['2026-01-05', '2026-01-10', today])
    await shop.post(INVOICES, invoice('100', { dueDate }));
  const { allocations } = await shop.post(PAYMENTS, payment('150'));
  expect(allocations).toMatchObject([{ amount: '100.00' }, { amount: '50.00' }]);
  const { invoices } = await shop.get(`/api/suppliers/${shop.supplierId}/statement`);
  // Newest first: the invoice due today is open but not yet overdue, the second still lacks 50 and
  // is late, and the oldest is paid, so its past due date no longer matters.
  expect(invoices).toMatchObject([
    { outstanding: '100.00', overdue: false },
    { outstanding: '50.00', overdue: true },
    { outstanding: '0.00', overdue: false },
  ]);
});

it('takes in more than was ordered for a reason, which the journal keeps', async () => {
  const { poId, lines } = await sentOrder(oil('10', { unitCostExpected: '5' }));
  const { poLineId } = lines[0];
  // The first line fits within the 10 ordered, so its reason is not recorded. The second takes the
  // total to 12 and needs one.
  const goods = [
    { poLineId, quantity: '9', overReason: 'Inutile' },
    { poLineId, quantity: '3', overReason: ' Offert ' },
  ];
  await shop.post(RECEIPTS, { receiptId: newId(), poId, lines: goods });
  expect(await shop.get(`${ORDERS}/${poId}`)).toMatchObject({
    status: 'received',
    lines: [{ quantityReceived: '12.000', quantityRemaining: '0.000' }],
  });
  const { detail } = shop.engine.listAuditEvents(shop.tenantId)[0]!;
  // The journal keeps the whole quantity of the line that went over, 3 and not the excess of 2,
  // with the reason trimmed. What remains to come stops at 0 instead of going negative.
  expect(detail).toMatchObject({ overReceived: [{ quantity: '3.000', reason: 'Offert' }] });
});

it('only cash comes out of the drawer, and only while it is open', async () => {
  const transfer = { method: 'bank_transfer', reference: 'V-17' };
  await shop.post(PAYMENTS, payment('30', transfer));
  expect(drawer(2)).toBe('0.00');
  shop.engine.closeShift({ ...shop.owner, scope: shop.config, countedCash: '0' });
  expect(await shop.refused(PAYMENTS, payment('30'))).toBe('409 cash_payment_needs_open_shift');
  // The transfer goes through with the shift closed. Its number follows directly on the first
  // payment, so the refused one used none up.
  expect(await shop.post(PAYMENTS, payment('30', transfer))).toMatchObject({ number: 'PF-000002' });
});

it('says when it is the cost that is missing, of goods that come in or go back', async () => {
  // The order states no expected cost and the delivery gives none, so there is nothing to value
  // the goods by. The rice was never bought, so its return has no cost either.
  const { poId, lines } = await sentOrder(oil('10'));
  const delivery = { receiptId: newId(), poId, lines: [{ poLineId: lines[0].poLineId, quantity: '6' }] };
  for (const [path, body] of [
    [RECEIPTS, delivery],
    [RETURNS, sendBack([{ productId: 'rice', quantity: '1' }])],
  ] as const) {
    // Calls the till directly because the reason in the body is checked too; it tells a missing
    // cost from other invalid values.
    expect(await shop.till.call(shop.owner, `POST ${path}`, body)).toMatchObject({
      status: 422,
      body: { error: 'invalid_value', reason: 'unit_cost_missing' },
    });
  }
});

it('takes only whole francs out of a drawer of francs', async () => {
  // The CFA franc has no minor unit, so cash with a fraction cannot be paid out.
  shop = await openTradingTill(cloud, 'XOF');
  expect(await shop.refused(PAYMENTS, payment('5000.50'))).toBe('422 invalid_value');
  expect(await shop.post(PAYMENTS, payment('5000'))).toMatchObject({ amount: '5000.00' });
  // The payment shows two decimals, while the cash movement is stored in whole francs.
  expect(shop.db.all("SELECT amount FROM cash_movement WHERE kind = 'supplier_payment'")).toEqual([
    { amount: '5000' },
  ]);
});

it('an invoice in francs matches goods that are worth parts of a franc', async () => {
  shop = await openTradingTill(cloud, 'XOF');
  const billed = async (totalExclTax: string) => {
    // Every call buys anew, since a receipt can be invoiced once. The goods are worth 7 ×
    // 2833.3333 = 19833.33 when rounded to two decimals.
    const { receiptId } = await shop.buy(oil('7', { unitCost: '2833.3333' }));
    return shop.post(INVOICES, invoice(totalExclTax, { receiptIds: [receiptId] }));
  };
  // No tolerance is sent, so the default for this currency applies: 0.67 and -0.33 still match,
  // 1.67 does not.
  expect(await billed('19834')).toMatchObject({ variance: '0.67', matchStatus: 'matched' });
  expect(await billed('19833')).toMatchObject({ variance: '-0.33', matchStatus: 'matched' });
  expect(await billed('19835')).toMatchObject({ variance: '1.67', matchStatus: 'variance' });
});

it('sends back the lots of the named delivery, then the recalled, then the expired', async () => {
  const lot = (lotNumber: string, expiryDate: string) => ({
    productId: 'milk',
    quantity: '2',
    unitCost: '4',
    lotNumber,
    expiryDate,
  });
  await shop.buy(lot('old', '2020-01-01'), lot('good', '2090-01-01'), lot('bad', '2091-01-01'));
  const { receiptId } = await shop.buy(lot('new', '2092-01-01'));
  // The lots stand in the order they were bought, so the third is 'bad'.
  shop.engine.recallLot({ ...shop.owner, lotId: shop.lots()[2]!.lotId, reason: 'Listeria' });
  await shop.post(RETURNS, sendBack([{ productId: 'milk', quantity: '1' }], { receiptId }));
  // Without a receipt the 3 units take both of the recalled lot and then one of the expired. The
  // good lot keeps its 2, and 'new' lost one to the return before, which named its delivery.
  await shop.post(RETURNS, sendBack([{ productId: 'milk', quantity: '3' }]));
  expect(shop.lots().map((one) => one.onHand)).toEqual(['1.000', '2.000', '0.000', '1.000']);
});

it('takes the back office’s orders in their order, waits for a product, and reports what arrived', async () => {
  const supplier = { supplierId: newId(), displayName: 'Centrale' };
  const portion = (seq: number, productId: string) => ({
    seq,
    centralPoId: newId(),
    number: `C-${seq}`,
    supplier,
    lines: [{ lineId: newId(), productId, quantity: '5', unitCostExpected: '2' }],
  });
  const known = portion(5, 'oil');
  // The later order comes first in the answer, and its product is not in the catalogue yet.
  const portions = [portion(7, 'tea'), known];
  cloud.answer('GET /v1/purchase-orders/inbound', () => ({ body: { portions, cursor: 9 } }));
  expect(await shop.sync()).toMatchObject({ ok: true, suppliersPushed: 1, centralOrdersReceived: 1 });
  // The cloud offers 9, but the cursor stops at 6, just before the order that waits for its
  // product, so that order 7 is asked for again.
  expect(shop.engine.centralPurchaseState().inboundCursor).toBe(6);
  addProduct(shop, 'tea', { unitPrice: '3' });
  expect(await shop.sync()).toMatchObject({ suppliersPushed: 2, centralOrdersReceived: 1 });

  const { lineId } = known.lines[0]!;
  const lines = [
    { poLineId: lineId, quantity: '2' },
    { productId: 'rice', quantity: '1', unitCost: '1' },
  ];
  // The line id of the central order serves as the line id here. The rice is on no line of that
  // order, and the event sent to the cloud leaves it out.
  await shop.post(RECEIPTS, { receiptId: newId(), poId: known.centralPoId, lines });
  // Only 2 of the 5 arrived, so closing takes a reason, which the event carries along.
  await shop.post(`${ORDERS}/${known.centralPoId}/close`, { reason: 'Rupture' });
  expect(await shop.sync()).toMatchObject({ suppliersPushed: 0, centralOrdersReceived: 0 });
  expect(cloud.events.slice(-2)).toMatchObject([
    { eventType: 'purchase.received', payload: { receipt: { lines: [{ lineId, quantity: '2.000' }] } } },
    { eventType: 'purchase.order_closed', payload: { closure: { status: 'closed', reason: 'Rupture' } } },
  ]);

  portions.push({ ...portion(12, 'oil'), centralPoId: 'x' });
  const logged: string[] = [];
  const listener = onceForEachRefusal((error) => logged.push(error.message));
  // Both syncs meet the same malformed order, but the listener reports it once. The cursor stays
  // at 9, before the refused order.
  for (const result of [await shop.sync(), await shop.sync()]) listener(result);
  expect([logged, shop.engine.centralPurchaseState().inboundCursor]).toEqual([
    ['malformed central order "x"'],
    9,
  ]);
});

/**
 * Made outside the test because the table of cases is built before any test runs. The first order
 * uses this id, and the third case claims it again.
 */
const firstLineId = newId();
it.each([
  ['orders none of an article', { quantity: '0' }, 'ordered quantity must be positive, got 0.000'],
  ['has a comma in a quantity', { quantity: '5,5' }, 'not an exact decimal literal: 5,5'],
  ['names a line of another one', { lineId: firstLineId }, 'order line id already used'],
])(
  'an order that %s holds up neither those behind it nor the transfers, and is taken once corrected',
  async (_case, fault, refusal) => {
    const order = (seq: number, fields: object = {}) => ({
      seq,
      centralPoId: newId(),
      supplier: { supplierId: newId(), displayName: 'Centrale' },
      lines: [{ lineId: newId(), productId: 'oil', quantity: '4', ...fields }],
    });
    const orders = [order(1, { lineId: firstLineId }), order(2, fault), order(3)];
    // Hands out one order per request, the first beyond the cursor asked for, and says there is
    // more until none is left. The till has to get past the faulty second order to reach the
    // third.
    cloud.answer('GET /v1/purchase-orders/inbound', ({ query }) => {
      const [next] = orders.filter(({ seq }) => seq > Number(query.get('since')));
      return { body: { portions: next ? [next] : [], cursor: next?.seq ?? 3, more: next !== undefined } };
    });
    // The first sync takes orders 1 and 3. The second finds nothing new but still reports the
    // refusal, so the fault stays visible until it is corrected.
    for (const centralOrdersReceived of [2, 0]) {
      const refused = { ok: false, error: refusal, centralOrderRefusal: refusal };
      expect(await shop.sync()).toMatchObject({ ...refused, centralOrdersReceived });
    }
    // Transfers were asked for in both syncs, although each ended with a refusal.
    expect(cloud.requestsTo('GET /v1/transfers/sync')).toHaveLength(2);

    // The cloud gives out only what lies beyond the cursor, so order 2 can be taken now only
    // because the till still asks from before it.
    orders[1] = order(2);
    expect(await shop.sync()).toMatchObject({ ok: true, centralOrdersReceived: 1 });
    expect(shop.engine.centralPurchaseState().inboundCursor).toBe(3);
  },
);

it('takes a mistyped IMEI in only on a manager’s word, and sends that unit back once', async () => {
  addProduct(shop, 'mobile', { unitPrice: '900', serial_tracking: 'imei' });
  // The last digit of an IMEI is a check digit. The two numbers differ in that digit alone, and it
  // is right in the first.
  const [sound, mistyped] = ['490154203237518', '490154203237519'];
  const lines = [{ productId: 'mobile', quantity: '2', unitCost: '700', serials: [sound, mistyped] }];
  const receiptId = newId();
  const delivery = { receiptId, supplierId: shop.supplierId, lines };
  const vouched = { ...delivery, imeiOverride: { reason: 'Lu sur la boîte' } };
  expect(await shop.refused(RECEIPTS, delivery)).toBe('422 imei_check_digit');
  // A cashier is turned away even with the reason given.
  expect((await shop.till.call(shop.cashier, `POST ${RECEIPTS}`, vouched)).status).toBe(403);
  expect(await postTwice(RECEIPTS, vouched)).toMatchObject({
    number: 'BR-000001',
    lines: [{ serials: [sound, mistyped] }],
  });
  // The delivery was sent twice, but the override is recorded once, against the receipt.
  expect(
    shop.db.all("SELECT subject_type, subject_id FROM audit_event WHERE action = 'serial.imei_override'"),
  ).toEqual([{ subject_type: 'supplier_receipt', subject_id: receiptId }]);

  const unit = [{ productId: 'mobile', quantity: '1', serials: [mistyped] }];
  const back = await postTwice(RETURNS, sendBack(unit, { receiptId }));
  expect(back).toMatchObject({ total: '700.00', lines: [{ serials: [mistyped] }] });
  // This return has a new id, so it is no repeat of the one before: the unit itself has already
  // left the stock.
  expect(await shop.refused(RETURNS, sendBack(unit))).toBe('409 serial_not_in_stock');
  expect(shop.stock('mobile')).toEqual(['1.000', '700.0000']);

  await shop.sync();
  const received = { kind: 'received', documentNumber: 'BR-000001', supplierName: 'Atlas' };
  const returned = { kind: 'supplier_return', serial: mistyped, documentNumber: 'RF-000001', note: 'Abîmé' };
  // Serial events are grouped by document: the receipt sends one event with both units, the return
  // one with its single unit.
  expect(cloud.events.filter(({ eventType }) => eventType === 'serial.recorded')).toMatchObject([
    { aggregateId: receiptId, payload: { serialEvents: [received, received] } },
    { aggregateId: back.returnId, payload: { serialEvents: [returned] } },
  ]);
});

it('lists the newest orders alone when asked to, and says how many there are', async () => {
  const lines = [{ productId: 'oil', quantity: '1' }];
  for (const poId of ['a', 'b', 'c'])
    await shop.post('/api/purchase-orders', { poId, supplierId: shop.supplierId, lines });
  // The limit shortens the list, newest first, while the count still covers the orders left out.
  expect(await shop.get('/api/purchasing/overview?limit=2')).toMatchObject({
    purchaseOrders: [{ poId: 'c' }, { poId: 'b' }],
    orderCount: 3,
  });
  expect((await shop.get('/api/purchasing/overview')).purchaseOrders).toHaveLength(3);
});
