/*
 * Checks when an arrival needs a reason, which input is refused and what is finally sent. The
 * cases start from the proposal for two lines, one with 10 left and one with nothing left, and
 * change the first line only.
 */
import { expect, it } from 'vitest';
import type { TransferLine } from '../api/calls/transfers-api.ts';
import { type ArrivedLine, arrivalToSend, hasDiscrepancy, proposedArrival } from './arrived-lines.ts';

/**
 * What remains takes precedence over the 12 that were sent, so the differences are measured
 * against 10 and 0.
 */
const sent = (lineId: string, quantityRemaining: string) =>
  ({ lineId, quantity: '12.000', quantityRemaining, lotNumber: 'L1', expiryDate: null }) as TransferLine;

function arrival(typed: Partial<ArrivedLine>, restComesLater = false) {
  const proposed = proposedArrival([sent('open', '10.000'), sent('done', '0.000')]);
  return { ...proposed, restComesLater, lines: proposed.lines.with(0, { ...proposed.lines[0]!, ...typed }) };
}

// Being 2 short passes while the rest is to come. But 9 good and 1 damaged need a reason although
// they add up to 10, as damage counts by itself.
it.each<[Partial<ArrivedLine>, later: boolean, differs: boolean]>([
  [{}, false, false],
  [{ received: '9,999' }, false, true],
  [{ received: '8', damaged: '0' }, true, false],
  [{ received: '9', damaged: '1' }, true, true],
  [{ received: '10.001' }, true, true],
])('%j, the rest coming later: %s, needs a reason: %s', (typed, later, differs) => {
  expect(hasDiscrepancy(arrival(typed, later))).toBe(differs);
});

// Zero received needs no lot, so the fourth case gets past that check and fails because nothing
// arrived.
it.each<[Partial<ArrivedLine>, string]>([
  [{ received: '' }, 'Quantité invalide'],
  [{ damaged: '1.2345' }, 'Quantité invalide'],
  [{ lot: ' ' }, 'numéro de lot'],
  [{ received: '0', lot: '' }, 'ce qui est arrivé maintenant'],
  [{ damaged: '1' }, 'indiquez le motif'],
])('refuses the partial receipt %j', (typed, problem) => {
  expect(() => arrivalToSend(arrival(typed, true), () => true)).toThrow(problem);
});

it('sends every line, and a lot only for what is followed by lot', () => {
  expect(
    arrivalToSend(arrival({ received: '2,5' }, true), (line) => line.sent.lineId === 'open'),
  ).toMatchObject({
    final: false,
    lines: [
      { quantityReceived: '2.5', quantityDamaged: null, lotNumber: 'L1' },
      { quantityReceived: '0', lotNumber: null },
    ],
  });
});
