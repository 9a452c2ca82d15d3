/*
 * Checks how the report to a tax authority bears on a sale: an adapter that throws leaves a
 * pending result, the adapter "none" leaves null, and an unknown name throws before a hook is
 * called. The table at the end covers answers that arrive later, where invalidFiscalResult returns
 * the first problem it meets.
 */
import { expect, it } from 'vitest';
import {
  type FiscalDocument,
  fiscalAdapter,
  fiscalOnIssue,
  invalidFiscalResult,
  resultOfIssue,
  UnknownFiscalAdapterError,
} from './fiscal.ts';

const SALE: FiscalDocument = {
  kind: 'sale',
  id: 's1',
  tenantId: 't1',
  number: 'A-1',
  total: '12.00',
  at: '2026-03-07T10:00:00.000Z',
};

it('a sale is neither lost nor forgotten when the tax authority cannot be reached', () => {
  const unreachable = {
    ...fiscalAdapter('none'),
    // Thrown inside the try of `resultOfIssue`, so its text becomes the stored message.
    onDocumentIssued: () => {
      throw new Error('no connection');
    },
  };
  expect(resultOfIssue(unreachable, SALE)).toEqual({
    state: 'pending',
    message: 'no connection',
    at: SALE.at,
  });
});

it('a sale without an authority to report to carries no fiscal record', () => {
  expect(fiscalOnIssue('none', SALE)).toBeNull();
});

it('an adapter that this build lacks stops the sale', () => {
  expect(() => fiscalOnIssue('xyz', SALE)).toThrow(UnknownFiscalAdapterError);
  expect(() => fiscalOnIssue('xyz', SALE)).toThrow('unknown fiscal adapter: "xyz"');
});

const ISSUED = { state: 'issued', at: '2026-03-07T10:00:00Z' };

// The second row sits exactly on both length limits, 200 and 1000. Month 13 fits the pattern and
// fails only at `Date.parse`.
it.each([
  [ISSUED, null],
  [{ ...ISSUED, reference: 'r'.repeat(200), message: 'm'.repeat(1000) }, null],
  [[ISSUED], 'fiscal must be an object'],
  [null, 'fiscal must be an object'],
  [{ ...ISSUED, state: 'done' }, 'fiscal.state "done" is unknown'],
  [{ ...ISSUED, at: '2026-03-07' }, 'fiscal.at must be an ISO instant'],
  [{ ...ISSUED, at: '2026-13-07T10:00:00Z' }, 'fiscal.at must be an ISO instant'],
  [{ ...ISSUED, at: '2026-03-07T10:00:00Z (later)' }, 'fiscal.at must be an ISO instant'],
  [{ ...ISSUED, reference: 'r'.repeat(201) }, 'fiscal.reference must be text'],
  [{ ...ISSUED, reference: null }, 'fiscal.reference must be text'],
  [{ ...ISSUED, message: 5 }, 'fiscal.message must be text'],
])('a later answer of the authority is checked: %j', (value, problem) => {
  expect(invalidFiscalResult(value)).toBe(problem);
});
