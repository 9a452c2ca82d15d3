/*
 * Checks the rules for tips, mobile money, kitchen tickets, merging of checks and problem texts
 * with plain values, without rendering or network. The cases share no state, so they can run in
 * any order. Several expectations pair a value with its neighbour in one array, so that both sides
 * of a limit are read together.
 */
import { expect, it } from 'vitest';
import type { SessionSummary } from '../api/records/session.ts';
import { kitchenFallbackState, stationTicketName, withQuantitySuffix } from './kitchen-labels.ts';
import {
  hasMobileMoney,
  isMobileMoneyEntryComplete,
  mobileMoneyProviders,
  otherTenderMethods,
  paymentReferenceText,
} from './mobile-money.ts';
import { makeProblem, problemMessage } from './problems.ts';
import { mergeTargets } from './table-checks.ts';
import { amountToCollect, changeOf, isLargeTip, roundUpTip, tipIssue, tipTenderKind } from './tips.ts';

it('keeps a tip within what the engine accepts', () => {
  // `cardPart` is left out of the object when it was not given, which keeps "unknown" apart from a
  // card part of `0n`.
  const tip = (amount: bigint, total: bigint, method = 'cash', cardPart?: bigint) =>
    tipIssue({
      tip: amount,
      total,
      method: tipTenderKind(method),
      ...(cardPart !== undefined && { cardPart }),
    });
  // The total is not the limit here: 2000n on 1500n passes, and one unit more is too large.
  expect(tip(2000n, 1500n)).toBeNull();
  expect(tip(2001n, 1500n)).toBe('too_large');
  expect(tip(5000n, 5000n)).toBeNull();
  expect(tip(100n, 5000n, 'cheque')).toBe('method');
  expect(tip(100n, 5000n, 'external_terminal', 0n)).toBe('no_card');
  expect(tip(0n, 5000n, 'credit')).toBeNull();
  // Exactly half of this total does not count as large yet.
  expect([isLargeTip(600n, 1000n), isLargeTip(500n, 1000n)]).toEqual([true, false]);
  // 1230n goes up to 1500n, which makes a tip of 270n. An amount already on the step gets a whole
  // step more, not a tip of zero.
  expect([roundUpTip(1230n, 500n), roundUpTip(1500n, 500n)]).toEqual([270n, 500n]);
  expect([changeOf(2000n, 1500n), changeOf(1500n, 1500n)]).toEqual([500n, null]);
  // The negative first amount counts as nothing in cash, so 10n is left rather than 5n. On the
  // terminal the 10n is not added to the 100n.
  expect([amountToCollect(-5n, 10n, 'cash'), amountToCollect(100n, 10n, 'external_terminal')]).toEqual([
    10n,
    100n,
  ]);
});

it('offers mobile money only where the country has it', () => {
  const shop = (pack?: object) => ({ locale: { pack } }) as unknown as SessionSummary;
  const tenderMethods = ['cash', 'mobile_money'];
  expect(hasMobileMoney(shop())).toBe(false);
  expect(mobileMoneyProviders(shop())).toEqual([]);
  expect(hasMobileMoney(shop({ tenderMethods }))).toBe(true);
  // A provider that the till does not know is dropped. A pack without a list gets all three,
  // unlike a missing pack, which gets none.
  expect(mobileMoneyProviders(shop({ mobileMoneyProviders: ['wave', 'pigeon'] }))).toEqual(['wave']);
  expect(mobileMoneyProviders(shop({}))).toEqual(['wave', 'orange_money', 'free_money']);
  expect(otherTenderMethods(false)).toEqual(['cheque', 'bank_transfer']);
});

it('asks for a reference that can be found again', () => {
  const complete = (reference: string) => isMobileMoneyEntryComplete({ provider: 'wave', reference });
  // The text has 43 characters, but the run of white space counts as one: 20 + 1 + 19 = 40, which
  // passes where 41 does not.
  expect(complete(`${'a'.repeat(20)}  \n ${'b'.repeat(19)}`)).toBe(true);
  expect(complete('a'.repeat(41))).toBe(false);
  expect(complete(' \t ')).toBe(false);
  // Only the first colon separates the provider, so the reference keeps its own. Without a
  // provider, or for a cheque, the text stays as it is.
  expect(paymentReferenceText('mobile_money', 'wave:TX:1')).toBe('Wave — réf. TX:1');
  expect(paymentReferenceText('mobile_money', ':TX')).toBe(':TX');
  expect(paymentReferenceText('cheque', 'wave:1')).toBe('wave:1');
});

it('says on the paper why a kitchen ticket was printed', () => {
  const state = (fallbackReason: string, screenSeenAt: string | null = null) =>
    kitchenFallbackState({ fallbackAt: 'x', fallbackReason, screenSeenAt });
  expect(kitchenFallbackState({ fallbackReason: 'no_screen' })).toBeNull();
  // A screen that has shown the ticket outweighs the offline reason, whereas 'screen_unseen' below
  // gives 'no_response' either way.
  expect([state('screen_offline'), state('screen_offline', 'x')]).toEqual(['offline', 'shown']);
  expect([state('screen_unseen'), state('screen_unseen', 'x')]).toEqual(['no_response', 'no_response']);
  expect([state('screen_unacked', 'x'), state('hub_offline')]).toEqual(['unacked', null]);
  expect([stationTicketName('bar'), stationTicketName('poste_c')]).toEqual(['BAR', 'POSTE_C']);
  expect([withQuantitySuffix('Fromage', { quantity: 2 }), withQuantitySuffix('Fromage', {})]).toEqual([
    'Fromage ×2',
    'Fromage',
  ]);
});

it('offers every other open check that stands on the floor plan', () => {
  const check = (orderId: string) => ({ orderId });
  // 'c' drops out because its table is not on the floor plan, and 'a' because it is the check
  // being merged. The result follows the order of `state`, not of `floor`.
  const state = {
    tables: [
      { tableId: 't1', checks: [check('a'), check('b')] },
      { tableId: 'gone', checks: [check('c')] },
      { tableId: 't2', checks: [check('d')] },
    ],
  };
  const floor = { tables: [{ tableId: 't2' }, { tableId: 't1' }] };
  expect(
    mergeTargets(state, floor, 'a').map(({ check: { orderId }, table }) => orderId + table.tableId),
  ).toEqual(['bt1', 'dt2']);
  expect(mergeTargets(undefined, floor, 'a')).toEqual([]);
});

it('explains a problem within a problem', () => {
  // A problem given as a parameter is put into words itself before it fills `{why}`.
  const why = makeProblem('Quantité invalide.');
  expect(problemMessage(makeProblem('Ligne {n} : {why}', { n: 3, why }))).toBe(
    'Ligne 3 : Quantité invalide.',
  );
  expect(problemMessage(null)).toBe('');
});
