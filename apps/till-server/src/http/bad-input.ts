import { HttpError } from './http-error.ts';
import type { Route } from './route.ts';

/**
 * For the few routes that answer a `RangeError` with 400, where all others say 422. What answers at once still does: the
 * gate stores such an answer in one transaction with the change.
 */
export function badInputAs400<Entry extends Route>(routes: readonly Entry[]): Entry[] {
  return routes.map((entry) => {
    const answer: Route['answer'] = (request, sent) => {
      try {
        const given = entry.answer(request, sent);
        return given instanceof Promise ? given.catch(throwBadInputAs400) : given;
      } catch (error) {
        return throwBadInputAs400(error);
      }
    };
    return { ...entry, answer };
  });
}

/** For one step of a route: its `RangeError` is answered with 400. */
export function throwBadInputAs400(error: unknown): never {
  throw error instanceof RangeError ? invalidValue(error.message) : error;
}

export function invalidValue(message: string): HttpError {
  return new HttpError(400, 'invalid_value', message);
}
