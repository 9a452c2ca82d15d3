import { act, type ReactNode } from 'react';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import type { SessionSummary } from '../api/records/session.ts';
import { SessionContext } from '../api/session.ts';
import { setMoneyScale } from '../format/money.ts';
import { Refusal, scriptedTill, testScreen } from '../testing/screen.ts';
import CafeReportsPage from './cafe/cafe-reports-page.tsx';
import MobileMoneyReportPage from './mobile-money-page.tsx';

const screen = testScreen();
const TODAY = '2026-03-01';

function draw(page: ReactNode, enabled = true) {
  // Holds just a few fields of a session; the cast hides the rest from the type check, so a page
  // that starts reading another field needs it added here.
  const me = { businessDate: TODAY, locale: {}, restaurant: { enabled } } as SessionSummary;
  return screen.draw(
    <SessionContext value={{ me, refresh: async () => {}, logout: async () => {} }}>{page}</SessionContext>,
  );
}

/** An answer that comes when the test says so. */
function late<Answer>(answer: Answer) {
  let release = () => {};
  // The executor runs at once, so the real release is in place before this function returns.
  const promise = new Promise<Answer>((resolve) => {
    release = () => resolve(answer);
  });
  // The release happens inside act, so React has handled the answer before the test looks at the
  // page.
  return { script: () => promise, arrive: () => act(async () => release()) };
}

describe("the café's reports", () => {
  const salesOf = <Day extends string>(day: Day) =>
    `GET /api/reports/cafe?from=${day}&to=${day}&sections=sales&compare=previous` as const;
  const sold = (orders: number) => ({
    skipped: {},
    summary: { orders, itemsPerOrder: '1.96', salesTotal: '0', refundTotal: '0', net: '0' },
  });

  // Today's answer, 111, arrives while yesterday is on screen and must not replace its 222.
  it('never show another period, and keep its late answer for when it is asked for', async () => {
    const today = late(sold(111));
    const asked = scriptedTill({ [salesOf(TODAY)]: today.script, [salesOf('2026-02-28')]: sold(222) });
    await draw(<CafeReportsPage />);
    await screen.press('Hier');
    await today.arrive();
    expect(screen.text()).toContain('Commandes222');
    await screen.press("Aujourd'hui");
    expect(screen.text()).toContain('Commandes111');
    // Two requests for three views: going back to today uses the answer that came late.
    expect(asked).toHaveLength(2);
  });

  it('ask again for what failed', async () => {
    // The first request for sales is refused and later ones succeed, so the 7 can appear only if
    // the page asks a second time.
    scriptedTill({
      [salesOf(TODAY)]: vi.fn().mockReturnValueOnce(new Refusal(500, 'internal')).mockReturnValue(sold(7)),
    });
    // The remembered tab is the restaurant's, while the session drawn next has the restaurant
    // switched off.
    localStorage.setItem('kavru.cafeReports.tab', 'restaurant');
    await draw(<CafeReportsPage />, false);
    await screen.press('Cuisine');
    await screen.press('Ventes');
    expect(screen.text()).toContain('Commandes7');
  });

  it('keep the decimals of what is no money in a currency without any', async () => {
    setMoneyScale(0);
    // The scale is shared by the whole module, so it is put back even when the test fails, or
    // later tests would format money without decimals.
    onTestFinished(() => setMoneyScale(2));
    const summary = { salesTotal: '0', refundTotal: '0', net: '0', averageDurationSeconds: 90 };
    const days = [{ turnover: '0.75', averageDurationSeconds: null }];
    scriptedTill({
      [salesOf(TODAY)]: sold(1),
      [`GET /api/reports/restaurant?from=${TODAY}&to=${TODAY}`]: {
        summary,
        days,
        waiters: [],
        openChecks: [],
        voids: [],
        comps: [],
      },
    });
    await draw(<CafeReportsPage />);
    expect(screen.text()).toContain('1,96');
    await screen.press('Restaurant');
    // An average of 90 seconds reads as 2 minutes, and the turnover keeps its two decimals
    // although money now has none.
    expect(screen.text()).toMatch(/2 min.*0,75/);
  });
});

describe('a statement of mobile money', () => {
  const choose = (content: BlobPart) =>
    act(async () => {
      const input = document.querySelector('input[type=file]')!;
      // A script cannot fill a file input with a plain array, so the property is redefined on the
      // element itself; it stays configurable to allow another choice on the same input.
      Object.defineProperty(input, 'files', {
        value: [new File([content], 'releve.csv')],
        configurable: true,
      });
      // The event has to bubble, because React listens at the root and not on the input.
      input.dispatchEvent(new Event('change', { bubbles: true }));
    });

  it('is not sent when it would grow too large on its way', async () => {
    const asked = scriptedTill({});
    await draw(<MobileMoneyReportPage />);
    // A quotation mark takes two characters once escaped in JSON, so 1.1 million of them become
    // about 2.2 million in the request body.
    await choose('"'.repeat(1_100_000));
    expect(screen.text()).toContain('Relevé trop volumineux');
    // Requests without a body are left aside, as the page also asks for its payments.
    expect(asked.filter(({ body }) => body)).toEqual([]);
  });

  it('saved by a French spreadsheet keeps the accents of its columns', async () => {
    const asked = scriptedTill({ 'POST /api/reports/mobile-money/match': new Refusal(500, 'internal') });
    await draw(<MobileMoneyReportPage />);
    // Writes one byte for each character, as Latin-1 does: é becomes the single byte 233, which is
    // not valid UTF-8 at that place. Read as UTF-8 alone, the accents would be lost.
    await choose(Uint8Array.from('Montant reçu;Référence', (character) => character.charCodeAt(0)));
    // The refusal does not matter here, since the test looks at what was sent.
    expect(asked.at(-1)?.body).toMatchObject({ csvText: 'Montant reçu;Référence' });
  });

  // Writing the same day leaves the statement card's key unchanged, so the comparison still shows.
  // Another day gives a new key and a new card, and the answer meant for the old one must not
  // appear.
  it.each([
    [TODAY, true],
    ['2026-02-01', false],
  ])('compared for today shows for the days from %s: %s', async (from, shown) => {
    const match = late({ errors: [], matched: [], missing: [], extra: [], mismatched: [] });
    scriptedTill({ 'POST /api/reports/mobile-money/match': match.script });
    await draw(<MobileMoneyReportPage />);
    await choose('date;montant;reference');
    // The date is written while the comparison is still under way; the answer comes after it.
    await screen.write('Du', from);
    await match.arrive();
    expect(screen.text().includes('Rapprochés')).toBe(shown);
  });
});
