import { setTimeout as pause } from 'node:timers/promises';
import type { Sale } from '@kavru/checkout-engine/sales/sale-types';
import type { Connection } from '@kavru/checkout-engine/store/db';
import { CUSTOMER_BALANCES } from '@kavru/checkout-engine/store/totals/customer-balances';
import { ensureTotals, outdateTotals } from '@kavru/checkout-engine/store/totals/kept-totals';
import { LOT_TOTALS } from '@kavru/checkout-engine/store/totals/lot-totals';
import { newId } from '@kavru/domain/ids-and-hashes';
import { expect, it } from 'vitest';
import { startScriptedCloud, type Turn } from '../support/cloud/scripted-cloud.ts';
import { addProduct, RefusedError, setUpTill, type TillData, type TillToKill } from './till-to-kill.ts';
import { expectNumberedInTurn, expectWholeJournals, reportedIds, valuesOf } from './whole-books.ts';

/** What the cloud does to one push in each life of the till. Every other push goes as it should. */
const LIVES: Turn[] = [
  { lost: 'answer' },
  { status: 429, headers: { 'retry-after': '60' } },
  { lost: 'request' },
  { status: 500 },
  { lost: 'rest' },
];
const CASHIERS = 3;
const SALES_PER_LIFE = 10;
/** Small lots, so that most sales take from two of them. */
const LOTS = 100;
const LOT_SIZE = 4;
const BOTTLES_SOLD = 3;

it('loses and doubles nothing when it is killed again and again while it sells', async () => {
  const cloud = await startScriptedCloud();
  const till = await setUpTill(cloud);
  const shop = await till.withData(openShop);
  const sales: Sale[] = [];
  const unanswered: object[] = [];

  for (const [life, turn] of LIVES.entries()) {
    cloud.next('POST /v1/sync/push', turn);
    const enough = sales.length + SALES_PER_LIFE;
    const sellUntilTillDies = async (): Promise<void> => {
      for (;;) {
        const payment = unanswered.pop() ?? paymentOf(shop);
        try {
          sales.push(await pay(till, payment));
        } catch (error) {
          if (error instanceof RefusedError) throw error;
          unanswered.push(payment);
          return;
        }
        if (sales.length !== enough) continue;
        // Each time at another point of the sales that are being posted.
        await pause(life);
        await till.kill();
      }
    };
    await till.start();
    await Promise.all(Array.from({ length: CASHIERS }, sellUntilTillDies));
  }

  await till.start();
  // As the browser does, which cannot know whether these were posted.
  for (const payment of unanswered) sales.push(await pay(till, payment));
  await till.kill();

  await till.withData(async (data) => {
    const { engine, db, config } = data;
    const { tenantId, outletId } = config;
    for (const sale of sales) expect(engine.getSaleByCheckoutId(tenantId, sale.checkoutId)).toEqual(sale);
    expectNumberedInTurn(valuesOf(db, 'SELECT receipt_number FROM sale'), 'T', sales.length);

    const bottlesLeft = LOTS * LOT_SIZE - sales.length * BOTTLES_SOLD;
    expect(engine.getStockOnHand(tenantId, outletId, shop.milk)).toBe(`${bottlesLeft}.000`);
    expect(engine.getCustomerBalance(tenantId, shop.customer)).toBe(`${sales.length}.00`);

    await expectWholeJournals(data, cloud);
    expect(reportedIds(cloud, 'sale.posted')).toEqual(sales.map((sale) => sale.saleId).sort());
    expect(keptTotals(db)).toEqual(recountedTotals(db));
  });
}, 180_000);

interface Shop {
  milk: string;
  customer: string;
}

function openShop(data: TillData): Shop {
  const { engine, config, owner } = data;
  const here = { ...owner, scope: config };
  const milk = addProduct(data, 'Lait', '2.00');
  engine.setStockSettings({ ...owner, productId: milk, trackLots: true });
  for (let lot = 1; lot <= LOTS; lot += 1) {
    engine.receiveStock({ ...here, productId: milk, quantity: String(LOT_SIZE), lotNumber: `L${lot}` });
  }
  const { customerId: customer } = engine.createCustomer({ ...owner, displayName: 'Samira' });
  engine.setCreditCeiling({ ...owner, customerId: customer, ceiling: '10000' });
  engine.openShift({ ...here, openingFloat: '100' });
  return { milk, customer };
}

/** Milk for 6 dirhams, one of them on the customer's carnet. */
function paymentOf({ milk, customer }: Shop): object {
  return {
    checkoutId: newId(),
    customerId: customer,
    lines: [{ productId: milk, quantity: String(BOTTLES_SOLD) }],
    tenders: [
      { method: 'cash', amount: '5.00' },
      { method: 'credit', amount: '1.00' },
    ],
  };
}

async function pay(till: TillToKill, payment: object): Promise<Sale> {
  const { sale } = await till.ask<{ sale: Sale }>('POST /api/checkout', payment);
  return sale;
}

function keptTotals(db: Connection): unknown[] {
  return [
    db.all('SELECT lot_id, on_hand_milli FROM stock_lot_on_hand ORDER BY lot_id'),
    db.all('SELECT customer_id, owed_milli FROM customer_balance ORDER BY customer_id'),
  ];
}

/** The totals as the till counts them from the journals in a file that has none. */
function recountedTotals(db: Connection): unknown[] {
  for (const totals of [LOT_TOTALS, CUSTOMER_BALANCES]) {
    outdateTotals(db, totals);
    ensureTotals(db, totals);
  }
  return keptTotals(db);
}
