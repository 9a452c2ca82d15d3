/*
 * Checks the way from a basket or a sale to what a customer display receives. Some tests drive the
 * publisher with a scripted API or a stubbed `fetch` and look at what was sent and in which order;
 * the others call the state builders directly and compare amounts, quantities and payment methods.
 * The last one covers the stored settings.
 */
import { newId } from '@kavru/domain/ids-and-hashes';
import { expect, test, vi } from 'vitest';
import type { DisplayState } from '../../api/records/customer-display.ts';
import type { PricedLine, Sale } from '../../api/records/sales.ts';
import type { BasketLine } from '../../basket/basket.ts';
import type { TicketQuote } from '../../basket/use-quote.ts';
import { loadCustomerDisplaySettings, saveCustomerDisplaySettings } from '../display-settings.ts';
import { basketDisplayState, paidDisplayState } from './selling-states.ts';
import { createDisplayStatePublisher } from './state-publisher.ts';

/**
 * A zero timer fires after the promise callbacks already queued, so the publisher's awaits have
 * moved on by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));
const ticket = (total: number) => ({ phase: 'basket', total: String(total) }) as DisplayState;

test('a slow till gets only the newest state, and the last customer does not stay on the tablet', async () => {
  let enabled = false;
  let answer = () => {};
  const sent: string[] = [];
  const publisher = createDisplayStatePublisher({
    enabled: async () => ({ enabled }),
    publish(state) {
      sent.push('total' in state ? state.total : state.phase);
      return new Promise((_resolve, reject) => {
        // Each request stays open until `answer` is called, and then fails. The sending loop must
        // carry on after a failure.
        answer = reject;
      });
    },
  });
  // Nothing goes out while the display is off, but the state is kept as the latest one.
  publisher.publish(ticket(0), {});
  await settled();
  expect(sent).toEqual([]);

  enabled = true;
  // Saving announces the settings, which makes the publisher ask again whether it is on. The
  // answer is now yes, so it sends the state it kept, 0.
  saveCustomerDisplaySettings({ accepts: [], message: null });
  await settled();
  // The request for 0 is still open, so these ten replace one another in the single waiting place
  // and 10 alone is left.
  for (let total = 1; total <= 10; total++) publisher.publish(ticket(total), {});
  answer();
  await settled();
  publisher.publish(ticket(11), {});
  publisher.close();
  // State 11 was waiting behind the open request for 10, and closing put the idle state in its
  // place. That is why 11 is missing from the list.
  expect(sent).toEqual(['0', '10']);
  answer();
  await settled();
  expect(sent).toEqual(['0', '10', 'idle']);
});

test('a window that is closed takes its ticket off the tablet', async () => {
  const sent: [string, boolean | undefined][] = [];
  vi.stubGlobal('fetch', async (_path: string, { body, keepalive }: RequestInit) => {
    // The question whether displays are on carries no text body, so it is answered but not
    // recorded.
    if (typeof body === 'string') sent.push([JSON.parse(body).state.phase, keepalive]);
    return Response.json({ enabled: true });
  });
  const publisher = createDisplayStatePublisher();
  publisher.publish(ticket(12), {});
  await vi.waitFor(() => expect(sent).toHaveLength(1));
  window.dispatchEvent(new Event('pagehide'));
  // Checked without awaiting anything: the idle state has to leave during the event itself, with
  // `keepalive` set so that the request can outlive the page.
  expect(sent).toEqual([
    ['basket', false],
    ['idle', true],
  ]);
  // Closing sends another idle state, so the `fetch` stub has to stay until that has settled.
  publisher.close();
  await settled();
  vi.unstubAllGlobals();
});

test('a long ticket still reaches the tablet, with its end and its total', async () => {
  const sent: string[] = [];
  const publisher = createDisplayStatePublisher({
    enabled: async () => ({ enabled: true }),
    publish: async (...publication) => ({ rev: sent.push(JSON.stringify(publication)) }),
  });
  // Lets the answer that displays are on arrive before the ticket is published.
  await settled();
  // Arabic letters take two bytes each in UTF-8, which is why the size below is measured in bytes
  // and not in characters.
  const name = 'زيت زيتون بكر ممتاز '.repeat(4);
  const product = { productId: newId(), nameFr: name, nameAr: name, imageHash: 'f'.repeat(64) };
  const basket = Array.from(
    { length: 400 },
    (_, index) => ({ key: `line ${index}`, quantity: '1', product }) as BasketLine,
  );
  const quote = { subtotal: '', taxTotal: '', total: '9876.00' } as TicketQuote['quote'];
  const priced = () => undefined;
  publisher.publish(basketDisplayState(basket, { quote, priced }, { paying: false, method: null }), {});
  await settled();

  // The item count is still 400 although just the last 60 lines are sent, because it is taken
  // before the publisher cuts the list.
  expect(sent[0]).toMatch(/"line 399".*"itemCount":400.*"9876.00"/);
  // More than this is refused, and the tablet would keep the total of an earlier line.
  expect(Buffer.byteLength(sent[0]!)).toBeLessThan(60 * 1024);
});

test("a line never shows another article's price", () => {
  const [juice, cake] = ['Jus', 'Gâteau'].map(
    (key) => ({ key, quantity: '1', product: { nameFr: key } }) as BasketLine,
  );
  const price = { lineTotal: '8.25', discountAmount: '1.50', basketDiscountShare: '0.25' } as PricedLine;
  // Just the cake has a price. The juice must stay without one, and the saving is 1.50 + 0.25 =
  // 1.75. The method is dropped because nobody is paying yet.
  const priced = vi.fn((line: BasketLine) => (line === cake ? price : undefined));
  expect(
    basketDisplayState([juice!, cake!], { quote: null, priced }, { paying: false, method: 'cash' }),
  ).toMatchObject({
    lines: [
      { lineTotal: '', saving: null },
      { lineTotal: '8.25', saving: '1.75' },
    ],
    saving: '1.75',
    method: null,
  });
});

test('a price that the scale printed stands for as much of the goods as on the ticket', () => {
  // The line says 0.208 but the priced line says 0.200, and that one agrees with the label: 0.200
  // × 62.50 = 12.50.
  const cheese = { key: 'c', quantity: '0.208', labelPrice: '12.50', product: {} } as BasketLine;
  const priced = () => ({ quantity: '0.200', unitPrice: '62.50', lineTotal: '12.50' }) as PricedLine;
  const shown = basketDisplayState([cheese], { quote: null, priced }, { paying: false, method: null });
  expect(shown).toMatchObject({ lines: [{ quantity: '0.200', unitPrice: '62.50', lineTotal: '12.50' }] });
});

// Two terminal payments collapse into one shown method, card, while the paid sum still counts
// both: 10.00. A lone loyalty payment is shown as mixed.
test.each([
  [['external_terminal', 'external_terminal'], 'card'],
  [['external_terminal', 'cash'], 'mixed'],
  [['loyalty'], 'mixed'],
])('a sale paid by %s is shown as %s', (methods, method) => {
  const sale = { tenders: methods.map((method) => ({ method, amount: '5' })) } as unknown as Sale;
  expect(paidDisplayState(sale)).toMatchObject({ method, paid: `${methods.length * 5}.00` });
});

test('stored settings are read with care', () => {
  localStorage.setItem(
    'kavru.customer-display.settings.v1',
    '{"accepts":["mobile","cash","other"],"message":"  "}',
  );
  expect(loadCustomerDisplaySettings()).toEqual({ accepts: ['cash', 'mobile'], message: null });
});
