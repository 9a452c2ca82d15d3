import { act } from 'react';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import type { CheckoutRequest } from '../api/records/sales.ts';
import type { SessionSummary } from '../api/records/session.ts';
import { SessionContext } from '../api/session.ts';
import { type Answers, Refusal, scriptedTill, testScreen } from '../testing/screen.ts';
import type { Reply } from '../testing/scripted-answers.ts';
import { dropStrayTaps } from '../ui/taps-and-scans/double-tap.ts';
import { watchScanner } from '../ui/taps-and-scans/scanner.ts';
import { type BillSplit, paySplitPart, startBillSplit } from './bill-split/bill-split.ts';
import { keepSplit } from './bill-split/kept-parts.ts';
import { PaymentDialog } from './payment-dialog.tsx';
import type { PaymentDialogProps } from './payment-props.ts';

const screen = testScreen();
const CONFIRM = 'Valider le paiement';
const CHECKOUT = 'POST /api/checkout';

const me = {
  staff: { staffId: 'Karim', role: 'cashier' },
  businessDate: '2026-03-02',
  locale: { currency: 'MAD' },
} as SessionSummary;

async function openPayment(answers: Answers, props: Partial<PaymentDialogProps> = {}) {
  const asked = scriptedTill(answers);
  const paid = vi.fn();
  const closed = vi.fn();
  const dialog = (
    <SessionContext value={{ me, refresh: async () => {}, logout: async () => {} }}>
      <PaymentDialog
        ticketKey="ticket"
        total="48.50"
        lines={[{ productId: 'tea', quantity: '1' }]}
        basketDiscount={null}
        draftId={null}
        loyaltyCustomerId={null}
        priceCustomerId={null}
        cafe={null}
        onClose={closed}
        onPaid={paid}
        {...props}
      />
    </SessionContext>
  );
  await screen.draw(dialog);
  const sent = () =>
    asked.filter(({ request }) => request === CHECKOUT).map(({ body }) => body as CheckoutRequest);
  const reopen = async () => {
    await screen.draw(null);
    await screen.draw(dialog);
  };
  return { sent, paid, closed, reopen };
}

describe('a sale is booked once', () => {
  it('however often it is sent', async () => {
    const answers: Reply<typeof CHECKOUT>[] = [undefined, new Refusal(422, 'no_open_shift'), { sale: {} }];
    const { sent, paid } = await openPayment({ [CHECKOUT]: () => answers.shift() });
    await screen.press('50,00');
    await screen.press(CONFIRM);
    expect(screen.text()).toContain("réessayez, elle ne sera enregistrée qu'une fois.");
    await screen.press(CONFIRM);
    await screen.press(CONFIRM);
    expect(new Set(sent().map((request) => request.checkoutId)).size).toBe(1);
    expect(sent()[2]).toMatchObject({ tenders: [{ method: 'cash', amount: '50.00' }], customerId: null });
    expect(paid).toHaveBeenCalledOnce();
  });

  it.each([
    ['although the dialog was closed before any answer came', undefined, 1],
    ['while an answered refusal leaves nothing behind', new Refusal(422, 'no_open_shift'), 2],
  ])('%s', async (_case, answer, ids) => {
    const { sent, reopen } = await openPayment({ [CHECKOUT]: () => answer });
    await screen.press(CONFIRM);
    await reopen();
    await screen.press(CONFIRM);
    expect(new Set(sent().map((request) => request.checkoutId)).size).toBe(ids);
  });

  it('and the next customer who buys the same pays a sale of their own', async () => {
    const first = await openPayment({});
    await screen.press(CONFIRM);
    await screen.draw(null);
    const next = await openPayment({ [CHECKOUT]: { sale: {} } }, { ticketKey: 'next' });
    await screen.press(CONFIRM);
    expect(next.sent()[0]?.checkoutId).not.toBe(first.sent()[0]?.checkoutId);
  });

  it('and whoever has changed the payment meanwhile learns that it counted as it was', async () => {
    const booked = { sale: { total: '48.50', postedAt: '2026-03-02T08:00:00.000Z' } };
    const answers: Reply<typeof CHECKOUT>[] = [undefined, booked, booked];
    const { paid } = await openPayment({ [CHECKOUT]: () => answers.shift() });
    await screen.press(CONFIRM);
    await screen.press('Carte (TPE)');
    await screen.press(CONFIRM);
    expect(screen.text()).toContain('déjà enregistrée (48,50 MAD)');
    expect(paid).not.toHaveBeenCalled();
    await screen.press(CONFIRM);
    expect(paid).toHaveBeenCalledOnce();
  });

  it('and not by a finger that touched the button below twice, but at once by one that comes back', async () => {
    onTestFinished(dropStrayTaps());
    await screen.draw(<button type="button">Encaisser</button>);
    await screen.press('Encaisser');
    const { sent } = await openPayment({ [CHECKOUT]: { sale: {} } });
    const touch = (detail: number) =>
      act(async () => {
        const event = new MouseEvent('click', { detail, bubbles: true, cancelable: true });
        screen.button(CONFIRM).dispatchEvent(event);
      });
    await touch(2);
    expect(sent()).toEqual([]);
    await touch(1);
    expect(sent()).toHaveLength(1);
  });

  it.each([
    ['a price changed', new Refusal(422, 'tender_mismatch'), 'Un prix a changé'],
    ['a colleague added to the order', new Refusal(409, 'cafe_order_revision_conflict'), 'a été modifiée'],
  ])('and not at a total that nobody can have read after %s', async (_case, refusal, words) => {
    vi.useFakeTimers({ toFake: ['performance'] });
    onTestFinished(dropStrayTaps());
    const refused = { [CHECKOUT]: refusal };
    await openPayment(refused);
    await screen.press(CONFIRM);
    const enterAfter = (ms: number) => {
      vi.advanceTimersByTime(ms);
      return screen.key('Enter');
    };
    expect([await enterAfter(300), await enterAfter(1000)]).toEqual([false, true]);
    await openPayment(refused, { total: '50.00' });
    expect(screen.text()).toContain(words);
    expect([await enterAfter(300), await enterAfter(1000)]).toEqual([false, true]);
  });

  it('and is known to be booked although its screen was left meanwhile', async () => {
    let answer = (_booked: object) => {};
    const waiting = new Promise<object>((resolve) => {
      answer = resolve;
    });
    const { sent, reopen } = await openPayment({ [CHECKOUT]: () => waiting });
    await screen.press(CONFIRM);
    await screen.draw(null);
    await act(async () => answer({ sale: {} }));
    await reopen();
    await screen.press(CONFIRM);
    expect(new Set(sent().map((request) => request.checkoutId)).size).toBe(1);
  });

  it('and cannot be left while the engine books it', async () => {
    const { sent, closed } = await openPayment({ [CHECKOUT]: () => new Promise(() => {}) });
    await screen.press(CONFIRM);
    await screen.press(CONFIRM);
    await screen.key('Escape');
    expect([sent().length, closed.mock.calls.length]).toEqual([1, 0]);
  });
});

describe('a large payment with points', () => {
  const redemption = {
    enabled: true,
    pointsPerMad: '10',
    minPoints: 0,
    maxPerSale: null,
    approvalAbove: '10',
  };

  /** Pays with points until a manager has approved. */
  async function payWithPoints(answers: Reply<typeof CHECKOUT>[]) {
    const payment = await openPayment(
      {
        'GET /api/loyalty/redemption': redemption,
        'POST /api/customers/awa/loyalty/prepare': { redemption, maxAmount: '20.00' },
        'GET /api/device': { staff: [{ staffId: 'Salma', displayName: 'Salma', role: 'owner' }] },
        'POST /api/approvals/manager': { approvalId: 'a1', approverName: 'Salma' },
        [CHECKOUT]: () => answers.shift(),
      },
      { loyaltyCustomerId: 'awa' },
    );
    await screen.press('Points fidélité');
    await screen.press(CONFIRM);
    await act(() => vi.dynamicImportSettled());
    await screen.press('SalmaPropriétaire');
    await screen.write('Code PIN du gérant', '1111');
    await screen.press('Valider');
    return payment;
  }
  const unapproved = new Refusal(403, 'approval_required');

  it('is not taken in cash while the cloud is asked for the points', async () => {
    const { sent } = await openPayment(
      {
        'GET /api/loyalty/redemption': redemption,
        'POST /api/customers/awa/loyalty/prepare': () => new Promise(() => {}),
      },
      { loyaltyCustomerId: 'awa' },
    );
    await screen.press('Points fidélité');
    await screen.press(CONFIRM);
    expect(sent()).toEqual([]);
  });

  it('is approved by a manager, and another amount again', async () => {
    const { sent } = await payWithPoints([unapproved, new Refusal(422, 'no_open_shift'), unapproved]);
    await screen.write('Montant du paiement 1', '15');
    await screen.press(CONFIRM);
    expect(sent().map((request) => request.loyaltyApprovalId)).toEqual([undefined, 'a1', undefined]);
    expect(sent()[1]?.tenders).toEqual([
      { method: 'loyalty', amount: '20.00' },
      { method: 'cash', amount: '28.50' },
    ]);
  });

  it('is approved anew when the approval has expired', async () => {
    const expired = new Refusal(409, 'approval_invalid', { why: 'expired' });
    const { sent } = await payWithPoints([unapproved, expired, unapproved]);
    await screen.press(CONFIRM);
    expect(sent().map((request) => request.loyaltyApprovalId)).toEqual([undefined, 'a1', undefined]);
    expect(screen.text()).toContain('Validation par un gérant');
  });
});

it.each([
  ['takes Enter from fingers after a long reference', 90, true],
  ['pays nothing when one more article is scanned', 10, false],
])('%s', async (_case, pause, accepted) => {
  onTestFinished(watchScanner());
  await openPayment({});
  await screen.press('Carte (TPE)');
  await screen.write('Référence du ticket TPE', '504112345678');
  const keyAt = (key: string, timeStamp: number) => {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true });
    Object.defineProperty(event, 'timeStamp', { value: timeStamp });
    return document.activeElement?.dispatchEvent(event);
  };
  keyAt('8', 1000);
  expect(keyAt('Enter', 1000 + pause)).toBe(accepted);
});

it('closes with a touch beside it while nothing but the way to pay was chosen', async () => {
  const { closed } = await openPayment({});
  const touchBeside = () =>
    act(async () => {
      const layer = document.querySelector('[role=dialog]');
      for (const type of ['pointerdown', 'click'])
        layer?.dispatchEvent(new MouseEvent(type, { bubbles: true }));
    });
  await screen.press('Chèque');
  await touchBeside();
  expect(closed).toHaveBeenCalledOnce();
  await screen.write('Numéro du chèque', '4711');
  await touchBeside();
  expect(closed).toHaveBeenCalledOnce();
});

it('lists the parts of a split payment in the order in which they were added', async () => {
  await openPayment({});
  await screen.press('Paiement fractionné (carte, chèque, crédit et espèces)');
  await screen.press('Ajouter un chèque');
  const methods = [...document.querySelectorAll('select')].map((select) => select.value);
  expect(methods).toEqual(['external_terminal', 'cheque']);
});

it.each([
  ['also away from its table', false],
  ['also while the payment is open in another window', true],
])('asks only for the rest of a bill that guests have begun to pay, %s', async (_case, isOpen) => {
  const payPart = () =>
    keepSplit('ticket', paySplitPart(startBillSplit(4850n, 2), { method: 'cash' }) as BillSplit);
  if (!isOpen) payPart();
  const { sent } = await openPayment({ [CHECKOUT]: { sale: {} } });
  if (isOpen) {
    payPart();
    await act(async () => window.dispatchEvent(new StorageEvent('storage', { key: 'kavru.salle.parts' })));
  }
  await act(() => vi.dynamicImportSettled());
  expect(screen.text()).toContain('Reste à payer 24,25');
  await screen.press(CONFIRM);
  expect(sent()).toEqual([]);
});

it('offers a customer with special prices no other account to buy on', async () => {
  const customer = (customerId: string) => ({
    customerId,
    displayName: customerId,
    active: true,
    balance: '0',
  });
  const { sent } = await openPayment(
    { 'GET /api/customers': [customer('Awa'), customer('Ali')], [CHECKOUT]: { sale: {} } },
    { priceCustomerId: 'Awa' },
  );
  await screen.press('Crédit client');
  expect([...document.querySelectorAll('option')].map((option) => option.value)).toEqual(['', 'Awa']);
  await screen.press(CONFIRM);
  expect(sent()[0]).toMatchObject({ customerId: 'Awa', priceCustomerId: 'Awa' });
});

it.each<[string, PaymentDialogProps['cafe'], object]>([
  [
    'a new order',
    { kind: 'now', mode: 'emporter', label: null },
    { cafeOrder: { mode: 'emporter', label: null, requestId: expect.any(String) } },
  ],
  [
    'an order that the kitchen has',
    { kind: 'pickup', orderId: 'o1', revision: 2, orderNumber: 7 },
    { lines: [], draftId: null, cafeOrderId: 'o1', cafeOrderRevision: 2 },
  ],
  [
    'more of a paid order',
    { kind: 'addition', orderId: 'o1', baseRevision: 2 },
    { lines: [{ productId: 'tea' }], draftId: null, cafeAddition: { orderId: 'o1', baseRevision: 2 } },
  ],
])('pays %s of the café', async (_case, cafe, fields) => {
  const { sent } = await openPayment({ [CHECKOUT]: { sale: {} } }, { cafe, draftId: 'd1' });
  await screen.press(CONFIRM);
  expect(sent()[0]).toMatchObject(fields);
});
