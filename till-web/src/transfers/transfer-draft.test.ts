/*
 * Checks how a transfer is proposed and turned into the body to send, using plain data and no
 * network. One fixed sender serves all the tests.
 */
import { expect, it } from 'vitest';
import type { TransferRequest } from '../api/calls/transfers-api.ts';
import {
  draftToSend,
  emptyTransferLine,
  proposedTransfer,
  type Sender,
  tillChoices,
} from './transfer-draft.ts';

/**
 * The own outlet has no till besides this one, and the other outlet lists a revoked till before a
 * live one; the expectations below rest on both facts.
 */
const SENDER: Sender = {
  outletId: 'here',
  registerId: 'me',
  destinations: {
    outlets: [
      { outletId: 'here', name: 'Ici', registers: [{ registerId: 'me' }] },
      {
        outletId: 'there',
        name: 'Là',
        registers: [{ registerId: 'gone', revoked: true }, { registerId: 'new' }],
      },
    ],
  },
};

it('numbers the tills before the revoked ones are left out', () => {
  // 'gone' takes number 1 although it is hidden, so 'new' remains 'Caisse 2'.
  expect(tillChoices(SENDER, 'there', {}).map(({ name }) => name)).toEqual(['Caisse 2']);
});

it('answers a request with what it still lacks, to every till when the one that asked is revoked', () => {
  const lines = [
    { productId: 'oil', quantityRemaining: '2.500' },
    { productId: 'rice', quantityRemaining: '0.000' },
  ];
  // Holds only the fields that the proposal reads, hence the cast below.
  const request = { number: 'DT-000007', requesterOutletId: 'there', requesterRegisterId: 'gone', lines };
  const typed = proposedTransfer(SENDER, { request: request as unknown as TransferRequest });
  // 'rice' has nothing remaining and is dropped, '2.500' becomes '2.5', and the revoked till turns
  // into null, meaning every till.
  expect(draftToSend(typed, SENDER, [])).toEqual({
    toOutletId: 'there',
    toRegisterId: null,
    lines: [{ productId: 'oil', quantity: '2.5' }],
    note: 'Demande DT-000007',
  });
});

it.each([
  ['', 'Choisissez le magasin'],
  ['here', 'Aucune autre caisse'],
  ['there', 'Choisissez un produit'],
])('refuses an empty transfer to "%s"', (toOutletId, problem) => {
  expect(() => draftToSend({ ...proposedTransfer(SENDER, {}), toOutletId }, SENDER, [])).toThrow(problem);
});

it('says that a transfer is too long, and takes one that is as long as it may be', () => {
  const line = { ...emptyTransferLine(), productId: 'oil', quantity: '1' };
  const send = (count: number) =>
    draftToSend(
      { ...proposedTransfer(SENDER, {}), toOutletId: 'there', lines: Array(count).fill(line) },
      SENDER,
      [],
    );
  // The limit is inclusive: 500 lines pass and 501 are refused.
  expect(send(500).lines).toHaveLength(500);
  expect(() => send(501)).toThrow('500 lignes au plus');
});
