import { ApiError } from '../../api/request.ts';

/** For a form's `onRefused`: somebody has changed the order since it was read, and the refusal says that it is read again. */
export function ifChanged(readAgain: () => void): (error: unknown) => undefined {
  return (error) => {
    if (error instanceof ApiError && error.code === 'cafe_order_revision_conflict') readAgain();
  };
}
