import { expect, it } from 'vitest';
import * as errors from './errors.ts';

it('keeps the class of a refusal apart from the name that the error log shows', () => {
  const classes = Object.values(errors) as (new (...args: string[]) => Error)[];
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
