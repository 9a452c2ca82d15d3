/*
 * Checks how a return draft becomes a request, what the cashier is told afterwards, and how much
 * of a line is left to bring back. The first group runs drafts against one shared sale, where
 * `null` stands for incomplete. The second feeds split refunds to `returnToast`. The expected
 * texts are French with decimal commas and MAD, so they hold only under that language and
 * currency.
 */
import { describe, expect, it } from 'vitest';
import type { PostedReturn } from '../api/records/returns.ts';
import type { SaleDetail, Tender } from '../api/records/sales.ts';
import {
  EMPTY_RETURN,
  isMoreThanLeft,
  type ReturnDraft,
  returnedSoFar,
  returnRequest,
  returnToast,
} from './return-request.ts';

/**
 * Only the cake has a recipe, and the one tender names a provider, so both the unprepared lines
 * and the refund by telephone can be reached.
 */
const sale = {
  saleId: 's1',
  lines: [{ lineId: 'tea' }, { lineId: 'cake', hasRecipe: true }, { lineId: 'phone' }],
  tenders: [{ method: 'mobile_money', amount: '50', reference: 'A1', provider: 'wave' }] satisfies Tender[],
};
/**
 * Starts from a valid reason, so that a case needs to spoil just one thing. `more` is spread last
 * and can override it.
 */
const draft = (quantities: Record<string, string>, more: Partial<ReturnDraft> = {}): ReturnDraft => ({
  ...EMPTY_RETURN,
  reasonCode: 'defective',
  quantities: new Map(Object.entries(quantities)),
  ...more,
});

describe('goods come back only with a quantity and a reason', () => {
  // Blank text counts as nothing typed, but "0,000" counts as an entry and fails the whole
  // request, even beside a valid "1". Quantities go down to thousandths, so a fourth decimal is
  // refused.
  it.each<[string, ReturnDraft, boolean]>([
    ['nothing typed', draft({ tea: ' ' }), false],
    ['a zero beside a quantity', draft({ tea: '1', cake: '0,000' }), false],
    ['four decimals', draft({ tea: '0,1234' }), false],
    ['a known reason', draft({ tea: '1' }), true],
    ['no reason', draft({ tea: '1' }, { reasonCode: null, reason: ' ' }), false],
    ['a reason in words', draft({ tea: '1' }, { reasonCode: null, reason: 'trop petit' }), true],
    ['"other" without words', draft({ tea: '1' }, { reasonCode: 'other' }), false],
    ['money sent by telephone without reference', draft({ tea: '1' }, { byTelephone: true }), false],
  ])('%s', (_case, typed, complete) => {
    expect(returnRequest(sale, typed) !== null).toBe(complete);
  });

  it('sends what the engine reads, and nothing that was not chosen', () => {
    expect(returnRequest(sale, draft({ tea: '1,5' }, { reasonCode: null, reason: ' sec ' }))).toEqual({
      originalSaleId: 's1',
      reason: 'sec',
      lines: [{ originalLineId: 'tea', quantity: '1.5' }],
    });
    // The phone is typed first, yet the lines come out in the order of the sale. The empty tea is
    // dropped, "1," is sent as "1", and the double blank within the reference shrinks to one.
    const everything = draft(
      { phone: '2', cake: '1,', tea: '' },
      {
        serials: new Map([['phone', ['A', 'B']]]),
        notPrepared: new Map([['cake', true]]),
        byTelephone: true,
        telephoneReference: ' TX  9 ',
      },
    );
    expect(returnRequest(sale, everything)).toEqual({
      originalSaleId: 's1',
      reason: '',
      reasonCode: 'defective',
      lines: [
        { originalLineId: 'cake', quantity: '1' },
        { originalLineId: 'phone', quantity: '2', serials: ['A', 'B'] },
      ],
      notPreparedLineIds: ['cake'],
      refundMobileMoney: { provider: 'wave', reference: 'TX 9' },
    });
  });
});

describe('the cashier hands out what is due in cash, and not more', () => {
  // The total stays at 100.00 in these cases, so a text with 60,00 proves that the cash share was
  // used. Only an answer without `refundCash` falls back to the total.
  const refund = (amounts: Partial<PostedReturn>) =>
    returnToast({ refundTotal: '100.00', ...amounts } as PostedReturn);
  it.each<[string, Partial<PostedReturn>, string]>([
    ['a sale paid in cash', { refundCash: '100.00', refundToCredit: '0.00' }, '100,00 MAD à rembourser'],
    [
      'a sale paid partly with points',
      { refundCash: '60.00', refundToPoints: '40.00' },
      '60,00 MAD à rembourser',
    ],
    ['an answer that does not split the refund', {}, '100,00 MAD à rembourser'],
    [
      'a sale on credit',
      { refundCash: '0.00', refundToCredit: '100.00' },
      '0,00 MAD à rendre en espèces, 100,00 MAD déduits du carnet du client',
    ],
    [
      'a sale paid by telephone',
      {
        refundCash: '20.00',
        refundToMobileMoney: '80.00',
        mobileMoneyRefund: { provider: 'orange_money', reference: 'X' },
      },
      '80,00 MAD remboursés par Orange Money, 20,00 MAD à rendre en espèces',
    ],
  ])('%s', (_case, amounts, words) => {
    expect(refund(amounts)).toBe(`Retour enregistré — ${words}`);
  });
});

it('knows what is left to bring back before a manager is called', () => {
  // Tea came back twice: 1.500 less 0.250 and 0.250 leaves 1.000, so "1" still fits and "1.001"
  // does not. Cake has 9.000 less 9.000, nothing left, and jam has no earlier return at all.
  const detail = {
    sale: {
      lines: [
        { lineId: 'tea', quantity: '1.500' },
        { lineId: 'cake', quantity: '9.000' },
        { lineId: 'jam', quantity: '1.000' },
      ],
    },
    returnedByLine: [
      { line_id: 'tea', quantity: '0.250' },
      { line_id: 'cake', quantity: '9.000' },
      { line_id: 'tea', quantity: '0.250' },
    ],
  } as unknown as SaleDetail;
  const tea = (quantity: string) => isMoreThanLeft(detail, [{ originalLineId: 'tea', quantity }]);
  expect([tea('1'), tea('1.001')]).toEqual([false, true]);
  const shown = ['jam', 'tea', 'cake'].map((lineId) => returnedSoFar(detail, lineId));
  expect(shown).toEqual(['nothing', 'part', 'all']);
});
