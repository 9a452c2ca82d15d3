/**
 * The routes that the browser calls and the server does not have yet: it answers them 404. What stands here is the
 * browser's expectation, and nothing checks it. Whoever builds a route deletes its line, since `routes.ts` does not
 * compile while a route stands on both sides.
 */
export type UnbuiltRoutes = {};

/** The same for fields that a screen reads in the answer of a built route, and that the server never sends yet. */
export type UnbuiltFields = Record<never, never>;

/** Takes any fields. */
interface Expected<Answer = unknown> {
  body: { [name: string]: unknown };
  query: { [name: string]: unknown };
  answer: Answer;
}
