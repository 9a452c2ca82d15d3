/*
 * Draws the sales page against a scripted server and drives it as staff would, by field labels,
 * button texts and row clicks. openPage joins a test's answers to two defaults, the day's list and
 * the detail of its one sale, and hands back the log of requests, which keeps growing while the
 * test runs. The first group follows a ticket from the local search to the other tills. The second
 * posts returns whose first answer is lost and compares what was sent.
 */
import { act } from 'react';
import { describe, expect, it } from 'vitest';
import type { SaleDetail, SaleSummary } from '../api/records/sales.ts';
import type { SessionSummary } from '../api/records/session.ts';
import { SessionContext } from '../api/session.ts';
import { type Answers, Refusal, scriptedTill, testScreen } from '../testing/screen.ts';
import { ToastProvider } from '../ui/toasts.tsx';
import SalesPage from './sales-page.tsx';

const screen = testScreen();
const AT = '2026-03-02T10:00:00Z';

const listed = {
  saleId: 'abcdef12-0000',
  receiptNumber: 'T-000123',
  postedAt: AT,
  staffName: 'Salma',
  total: '25.00',
  receivableAmount: '0.00',
  lineCount: 1,
} as SaleSummary;

/**
 * Two pieces at 12.50 make the total of 25.00 and none has come back yet, so a test can return one
 * for 12.50.
 */
const detail = {
  sale: {
    ...listed,
    subtotal: '20.83',
    taxTotal: '4.17',
    cashTendered: '25.00',
    changeGiven: '0.00',
    tenders: [],
    lines: [
      {
        lineId: 'l1',
        productId: 'tea',
        nameFr: 'Thé',
        unit: 'piece',
        quantity: '2.000',
        unitPrice: '12.50',
        lineTotal: '25.00',
      },
    ],
  },
  staffName: 'Salma',
  returnedByLine: [],
  returns: [],
} as unknown as SaleDetail;

/**
 * The limits here and in found must equal DAY_MAX and FOUND_MAX of the page, because an answer is
 * looked up by the whole request.
 */
const day = 'GET /api/sales?date=2026-03-02&limit=300';
const found = <Text extends string>(text: Text) => `GET /api/sales?q=${text}&limit=50` as const;

async function openPage(role: 'admin' | 'cashier', answers: Answers) {
  // The test's own answers are spread last, so they replace a default under the same key.
  const asked = scriptedTill({
    [day]: [listed],
    [`GET /api/sales/${listed.saleId}`]: detail,
    ...answers,
  });
  // The business date has to match the one in day: the page loads that list before anything is
  // typed.
  const me = { staff: { staffId: 'me', role }, businessDate: '2026-03-02', locale: {} } as SessionSummary;
  await screen.draw(
    <ToastProvider>
      <SessionContext value={{ me, refresh: async () => {}, logout: async () => {} }}>
        <SalesPage />
      </SessionContext>
    </ToastProvider>,
  );
  return asked;
}

const search = (text: string) => screen.write('Rechercher par n° de ticket', text);

describe('a ticket of another till can be found', () => {
  const remoteButton = 'Chercher sur les autres caisses';

  it('although this till has a ticket with the same number', async () => {
    const asked = await openPage('admin', {
      [found('T-000123')]: [listed],
      [found('T-0001234')]: [],
      'GET /api/multi/remote-sales?q=T-000123': { sales: [] },
    });
    // The spaces are trimmed before the request, or its key would not match the scripted one.
    await search(' T-000123 ');
    expect(screen.text()).toContain('T-000123');
    await screen.press(remoteButton);
    expect(asked.at(-1)?.request).toBe('GET /api/multi/remote-sales?q=T-000123');
    expect(screen.text()).toContain("Aucun ticket d'une autre caisse ne correspond.");
    // Another number must also clear the remote result, which belonged to the number before it.
    await search('T-0001234');
    expect(screen.text()).toContain('Aucun ticket ne correspond à « T-0001234 »');
    expect(screen.text()).not.toContain("Aucun ticket d'une autre caisse ne correspond.");
  });

  it('by the digits of its number alone', async () => {
    const asked = await openPage('admin', { [found('123')]: [listed] });
    await search('123');
    await screen.press(remoteButton);
    // The local search above asked for 123 as typed; only the request to the other tills carries
    // the padded number.
    expect(asked.at(-1)?.request).toBe('GET /api/multi/remote-sales?q=T-000123');
  });

  it('by its id, once four characters are typed', async () => {
    await openPage('admin', { [found('a1b')]: [], [found('a1b2')]: [] });
    // Three characters that are no ticket number stay as they are and fall short of the minimum. A
    // lone digit would pass it, since it is padded first.
    await search('a1b');
    expect(screen.text()).not.toContain(remoteButton);
    await search('a1b2');
    expect(screen.text()).toContain(remoteButton);
  });

  it('and sends the customer to the till that sold it, if no other can take the goods back', async () => {
    // The line has no name and the catalogue comes back empty, so the form labels the quantity
    // with the product id, p.
    const phone = { lineId: 'l', productId: 'p', quantity: '1', unitPrice: '900', returnedQuantity: '0.000' };
    await openPage('admin', {
      [found('T-000123')]: [],
      'GET /api/multi/remote-sales?q=T-000123': {
        sales: [{ saleId: 'away', registerId: 'r', total: '900', receivableAmount: '0', lines: [phone] }],
      },
      'GET /api/catalogue?all=1': { products: [] },
      'POST /api/returns': new Refusal(409, 'cross_till_return_not_allowed'),
    });
    await search('T-000123');
    await screen.press(remoteButton);
    // The local search found nothing and draws no table, so the first row in the document is the
    // remote sale. act lets React finish the updates of the click before the next step.
    await act(async () => document.querySelector<HTMLElement>('tbody tr')?.click());
    await screen.write('Quantité retournée — p', '1');
    await screen.write('Motif du retour', 'trop fort');
    await screen.press('Enregistrer le retour');
    expect(screen.text()).toContain('Faites le retour sur la caisse qui a vendu ce ticket');
  });
});

describe('a return', () => {
  const posted = { returnId: 'r', refundTotal: '12.50', refundCash: '12.50', creditNote: undefined };

  // Fills in the return of one piece out of two but does not send it: each test presses its own
  // button for that.
  async function takeBackOne() {
    await act(async () => document.querySelector<HTMLElement>('tbody tr')?.click());
    await screen.press('Retour');
    await screen.write('Quantité retournée — Thé', '1');
    await screen.write('Motif du retour', 'trop fort');
  }

  it('is posted once when its answer got lost', async () => {
    // Handed out one per request: undefined plays the lost answer, and the retry gets the posted
    // return.
    const answers = [undefined, posted];
    const asked = await openPage('admin', { 'POST /api/returns': () => answers.shift() });
    await takeBackOne();
    await screen.press('Enregistrer le retour');
    await screen.press('Enregistrer le retour');
    const [first, second] = asked.filter(({ request }) => request === 'POST /api/returns');
    // Equal bodies mean the same return id too, so the second request repeats the first return and
    // does not start another.
    expect(first?.body).toEqual(second?.body);
    expect(screen.text()).toContain('Retour enregistré — 12,50 MAD à rembourser');
  });

  it('of a cashier is posted exactly as the manager saw it, who need not come again after a lost answer', async () => {
    // The first request gets no answer, the second is refused. The third press therefore has to
    // ask for a manager again.
    const answers = [undefined, new Refusal(422, 'return_allowance_exceeded')];
    const asked = await openPage('cashier', {
      'GET /api/device': {
        staff: [{ staffId: 'boss', displayName: 'Salma', role: 'admin', mfaEnrolled: false }],
      },
      'POST /api/approvals': { approvalId: 'a1', approverName: 'Salma' },
      'POST /api/returns': () => answers.shift(),
    });
    await takeBackOne();
    await screen.press('Demander la validation');
    // The button's text is the name and the role with nothing between them.
    await screen.press('SalmaGérant');
    await screen.write('Code PIN du gérant', '1111');
    await screen.press('Valider');
    // What the manager approved is read from the log, and the posted return must be just that plus
    // the approval id.
    const seen = asked.find(({ request }) => request === 'POST /api/approvals')?.body as { request: object };
    const sent = { request: 'POST /api/returns', body: { ...seen.request, approvalId: 'a1' } };
    expect(asked.at(-1)).toEqual(sent);
    await screen.press('Demander la validation');
    // The last two requests are both the return, so no new approval was asked for between them.
    expect(asked.slice(-2)).toEqual([sent, sent]);
    expect(screen.text()).toContain('Quantité supérieure à ce qui reste retournable.');
    await screen.press('Demander la validation');
    expect(screen.text()).toContain('Validation par un gérant');
  });
});
