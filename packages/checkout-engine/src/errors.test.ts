/*
 * Checks the error classes of the general module and of ten areas as one set: which of them carry
 * a name of their own, which are RangeErrors, which count as a denied permission, and how the
 * fixed messages read.
 */
import { expect, it } from 'vitest';
import * as approvals from './approvals/errors.ts';
import * as catalogue from './catalogue/errors.ts';
import * as devices from './devices/errors.ts';
import * as general from './errors.ts';
import * as locale from './locale/errors.ts';
import * as pricing from './pricing/errors.ts';
import * as promotions from './promotions/errors.ts';
import * as returns from './returns/errors.ts';
import * as sales from './sales/errors.ts';
import * as shifts from './shifts/errors.ts';
import * as staff from './staff/errors.ts';

/**
 * Spreading keeps one entry per exported name. If two modules exported the same name, only the
 * later one would be tested.
 */
const errors = {
  ...general,
  ...approvals,
  ...catalogue,
  ...devices,
  ...locale,
  ...pricing,
  ...promotions,
  ...returns,
  ...sales,
  ...shifts,
  ...staff,
};

it('keeps the class of a refusal apart from the name that the error log shows', () => {
  // Each export is constructed with two strings, so exporting a plain constant from one of these
  // modules would break this test.
  const classes = Object.values(errors) as (new (...args: string[]) => Error)[];
  // A subclass that sets no name inherits "Error" or "RangeError" and is filtered out. A new class
  // with its own name therefore fails the test until it is listed here.
  const named = classes
    .map((Class) => new Class('a', 'b'))
    .filter((error) => !/^(Range)?Error$/.test(error.name));
  expect(named.map((error) => error.name)).toEqual(['TenantIsolationError']);
  const rangeErrors = classes.filter((Class) => new Class('a', 'b') instanceof RangeError);
  expect(rangeErrors).toEqual([errors.InvalidPinFormatError]);
  expect(new errors.ShiftCloseNotAllowedError()).toBeInstanceOf(errors.PermissionDeniedError);
  expect(new errors.ApprovalRequiredError()).toBeInstanceOf(errors.PermissionDeniedError);
});

it('writes the refusals whose text is fixed', () => {
  const { AccountLockedError, ApprovalInvalidError, ProductNotListedError, WrongPinError } = errors;
  expect(new AccountLockedError('2026-03-07T10:00:00.000Z').message).toBe(
    'account locked until 2026-03-07T10:00:00.000Z',
  );
  expect(new WrongPinError(0).message).toBe('incorrect PIN (0 attempt(s) remaining before lockout)');
  expect(new ApprovalInvalidError('used')).toMatchObject({
    why: 'used',
    message: 'return approval refused: used',
  });
  expect(new ProductNotListedError('T-1', 'Thé').message).toBe(
    'product T-1 (Thé) is not listed at this outlet and cannot be sold here',
  );
});
