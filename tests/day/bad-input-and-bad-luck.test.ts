/*
 * Drives the engine and its database directly, without a browser, with input that is too large and
 * with records or moments that fit badly together. A shop is opened anew inside each test or table
 * row, so nothing carries over. Refusals are recognised by their message. Where stored data has to
 * be older than the shop's currency or its kept balances, rows are written straight into the
 * tables behind the engine's back, and the engine is then asked for its view of them.
 */
import { statSync } from 'node:fs';
import { MIGRATIONS } from '@kavru/checkout-engine/store/migrations/migration-list';
import { runMigrations } from '@kavru/checkout-engine/store/migrations/run-migrations';
import { openDatabase } from '@kavru/checkout-engine/store/open-database';
import { Fixed } from '@kavru/decimal/fixed';
import { JobTable } from '@kavru/till-server/printing/queue/job-table';
import { describe, expect, it, vi } from 'vitest';
import { insertRow } from '../support/rows.ts';
import { addCustomer, cash, openSellingShop, type SellingShop } from '../support/selling-shop.ts';

/**
 * Thirteen digits, as long as a barcode. Read as money it is one hundredth above 999999999999.99,
 * which is still accepted below.
 */
const SCANNED = '1000000000000';
const tea = (quantity = '1') => [{ productId: 'tea', quantity }];
/**
 * The owner's identity with the scope replaced by the device. Shift, cash and stock commands are
 * given this, while the customer commands take the owner as is.
 */
const atDrawer = ({ owner, device }: SellingShop) => ({ ...owner, scope: device });

/**
 * Amina owes 12.50 from the start, and later tests count on that amount. The shop also comes with
 * a shift already open, which is why tests can close one without opening it.
 */
function openShop(): SellingShop {
  const shop = openSellingShop({ tea: '10.00' });
  addCustomer(shop, 'amina');
  const correction = { customerId: 'amina', direction: 'increase', amount: '12.50', reason: 'old book' };
  shop.engine.adjustCustomerBalance({ ...shop.owner, ...correction });
  return shop;
}

describe('a code that was scanned into a field', () => {
  const adjust = (shop: SellingShop, quantityDelta: string) =>
    shop.engine.adjustStock({
      ...atDrawer(shop),
      productId: 'tea',
      quantityDelta,
      reason: 'count',
      note: 'x',
    });

  // The opening float is tried while a shift is open, so its size has to be refused before the
  // open shift is noticed, or the message would differ. In the row for the quantity sold, the
  // tender of 10000000000 equals 1000000000 × 10.00 and lies below the money bound, which leaves
  // the quantity as the thing to refuse.
  it.each<[string, (shop: SellingShop) => unknown]>([
    ['opening float', (shop) => shop.engine.openShift({ ...atDrawer(shop), openingFloat: SCANNED })],
    ['count', (shop) => shop.engine.closeShift({ ...atDrawer(shop), countedCash: SCANNED })],
    [
      'cash movement',
      (shop) =>
        shop.engine.recordCashMovement({ ...atDrawer(shop), kind: 'paid_in', amount: SCANNED, note: null }),
    ],
    ['tender', (shop) => shop.sell(tea(), [cash(SCANNED)])],
    [
      'ceiling',
      (shop) => shop.engine.setCreditCeiling({ ...shop.owner, customerId: 'amina', ceiling: SCANNED }),
    ],
    ['quantity sold', (shop) => shop.sell(tea('1000000000'), [cash('10000000000')])],
    ['stock that comes', (shop) => adjust(shop, '1000000000')],
    ['stock that goes', (shop) => adjust(shop, '-89212010000000000017')],
  ])('is refused as %s', (_field, enter) => {
    expect(() => enter(openShop())).toThrow(/too large|must be under/);
  });

  it('leaves room for everything below the bounds', () => {
    const shop = openShop();
    // One thousandth below the 1000000000 that is refused above.
    adjust(shop, '999999999.999');
    // The largest tender less one tea: 999999999999.99 − 10.00. The result is compared as text, so
    // a digit lost to floating point would show.
    expect(shop.sell(tea(), [cash('999999999999.99')]).changeGiven).toBe('999999999989.99');
  });
});

it('does not read a number of endless digits', () => {
  expect(() => Fixed.fromString('9'.repeat(2000), 3)).toThrow('at most 100 characters');
});

it('closes a shift whose float is older than the currency', () => {
  const shop = openShop();
  const { engine, db, tenantId } = shop;
  engine.closeShift({ ...atDrawer(shop), countedCash: '0' });
  engine.openShift({ ...atDrawer(shop), openingFloat: '200.50' });
  // The order matters: 200.50 is stored first, and only then does the shop get a currency without
  // decimals.
  insertRow(db, 'locale_setting', {
    tenant_id: tenantId,
    time_zone: 'Africa/Dakar',
    currency: 'XOF',
    country: 'SN',
  });

  const closed = engine.closeShift({ ...atDrawer(shop), countedCash: '201' });
  // The recorded float keeps its decimals, while the expected cash is rounded from 200.50 to 201,
  // so a count of 201 leaves no variance.
  expect(closed).toMatchObject({ openingFloat: '200.50', expectedCash: '201', variance: '0' });
});

it('gives the statement of a customer whose ledger is older than the currency', () => {
  const { engine, db, tenantId } = openShop();
  insertRow(db, 'locale_setting', {
    tenant_id: tenantId,
    time_zone: 'Africa/Dakar',
    currency: 'XOF',
    country: 'SN',
  });
  const statement = engine.customerStatement(tenantId, 'amina', { from: '2000-01-01', to: '2100-01-01' });
  expect(statement.closingBalance).toBe('13');
  // Rounding 12.50 to 13 belongs to the statement alone. The ledger entry stays as it was written.
  expect(db.all('SELECT amount FROM customer_ledger_entry')).toEqual([{ amount: '12.50' }]);
});

it('opens no second shift when another writer is first by a moment', () => {
  const shop = openShop();
  const { engine, db } = shop;
  const open = () => engine.openShift({ ...atDrawer(shop), openingFloat: '0' });
  engine.closeShift({ ...atDrawer(shop), countedCash: '0' });
  // The other one gets in just before this one's transaction begins.
  const overtaken = vi.spyOn(db, 'run').mockImplementation((...[sql]) => {
    // The real method has to be back before anything else runs, or the rival's own BEGIN would
    // land in this mock again.
    overtaken.mockRestore();
    expect(sql).toBe('BEGIN IMMEDIATE');
    // The rival's whole transaction is finished before the statement that was held up goes
    // through. The outer call therefore notices the new shift only if it looks for one inside its
    // own transaction.
    open();
    return db.run(sql);
  });
  expect(open).toThrow('already has an open shift');
  expect(db.all("SELECT 1 FROM register_shift WHERE status = 'open'")).toHaveLength(1);
});

it('takes goods back after a claim that is older than the currency', () => {
  const shop = openSellingShop({ tea: '1000' }, 'XOF');
  const sale = shop.sell(tea('2'), [cash('2000')]);
  // One of the two teas is already claimed, in amounts with two decimals. That leaves 2000 − 1000
  // = 1000 to refund for the other, in whole francs.
  const claim = { original_line_id: sale.lines[0]!.lineId, original_sale_id: sale.saleId, quantity: '1' };
  insertRow(shop.db, 'remote_return_claim', { ...claim, line_total: '1000.00', tax_amount: '166.67' });
  expect(shop.takeBack(sale, [[0, '1']]).refundCash).toBe('1000');
});

it('begins the ids of sales differently, since receipts show and people search the beginning', () => {
  const shop = openShop();
  // Five sales in quick succession: ids that began with a slowly changing time would share their
  // first eight characters.
  const beginnings = Array.from({ length: 5 }, () => shop.sell(tea(), [cash('10')]).saleId.slice(0, 8));
  expect(new Set(beginnings).size).toBe(5);
});

it('posts no return without lines', () => {
  const shop = openShop();
  expect(() => shop.takeBack(shop.sell(tea(), [cash('10')]), [])).toThrow('at least one line');
});

describe("a customer's kept balance", () => {
  // Changes the ledger without touching the kept balance, so the two disagree until something
  // counts again. The balance is in thousandths: 40.00 is 40000.
  const CHANGE_LEDGER = "UPDATE customer_ledger_entry SET amount = '40.00'";
  const OWED = 'SELECT owed_milli AS milli FROM customer_balance';

  // Opens the same file through a second connection, so the answer includes whatever opening a
  // database repairs.
  function owedAfterRestart({ path }: SellingShop): unknown {
    const db = openDatabase(path);
    try {
      return db.get(OWED);
    } finally {
      db.close();
    }
  }

  it('is checked and counted anew with the stock', () => {
    const { engine, db, tenantId } = openShop();
    db.run(CHANGE_LEDGER);
    expect(engine.verifyStockProjection(tenantId)).toMatchObject({ ok: false, wrongBalances: ['amina'] });
    engine.rebuildStockProjection();
    expect([engine.verifyStockProjection(tenantId).ok, db.get(OWED)]).toEqual([true, { milli: 40_000 }]);
  });

  it('follows a migration that changed the ledger', () => {
    const shop = openShop();
    const { version } = MIGRATIONS.at(-1)!;
    // Set back by one, so that the correction, which carries the newest number, counts as a
    // migration still to be run.
    shop.db.exec(`PRAGMA user_version = ${version - 1}`);
    runMigrations(shop.db, undefined, [{ version, name: 'correction', up: (db) => db.exec(CHANGE_LEDGER) }]);
    expect(owedAfterRestart(shop)).toEqual({ milli: 40_000 });
  });

  it('comes back when its table is gone', () => {
    const shop = openShop();
    shop.db.exec('DROP TABLE customer_balance');
    expect(owedAfterRestart(shop)).toEqual({ milli: 12_500 });
  });
});

it('finds the print job of a credit note behind hundreds of receipts', () => {
  const { db, tenantId } = openShop();
  const jobs = new JobTable(db, tenantId);
  const job = { copy: 'original', status: 'queued', bytes: new Uint8Array(), drawer: false } as const;
  // Job 0 is the oldest and the only credit note, with 509 newer receipts after it, one second
  // apart. A list that took the newest 20 first and filtered afterwards would come back empty.
  for (let n = 0; n < 510; n += 1) {
    const what =
      n === 0
        ? ({ kind: 'credit_note', destination: 'bar' } as const)
        : ({ kind: 'receipt', destination: 'receipt' } as const);
    const ids = { jobId: `job ${n}`, documentId: `document ${n}`, staffId: null, fallbackOf: null };
    jobs.insert({ ...job, ...what, ...ids, lastError: null }, new Date(n * 1000).toISOString());
  }
  for (const filter of [
    { kind: 'credit_note' },
    { destination: 'bar' },
    { kind: 'credit_note', destination: 'bar' },
  ]) {
    expect(jobs.list(20, filter)).toMatchObject([{ jobId: 'job 0' }]);
  }
});

it('lets only the owner read the database and its side files', () => {
  const { path } = openShop();
  // The mask drops the file type and leaves the permissions. The side files exist only while a
  // connection is open, so the shop is not closed before this.
  expect(['', '-wal', '-shm'].map((part) => statSync(path + part).mode & 0o777)).toEqual([
    0o600, 0o600, 0o600,
  ]);
});
