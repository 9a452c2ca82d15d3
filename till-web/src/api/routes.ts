import type { FileAnswer, TillApi } from '@kavru/till-server/till-api';

export type { RepeatableRoute } from '@kavru/till-server/till-api';

// What may be asked of the till and what it answers, derived from the server's own table of routes.

/** A method and a path, such as "GET /api/sales/:saleId". */
export type Route = keyof TillApi;

export type Query<R extends Route> = Json<
  TillApi[R]['query'] & (TillApi[R]['answer'] extends FileAnswer ? FileQuery : unknown)
>;
export type Body<R extends Route> = Json<TillApi[R]['body']>;
export type Answer<R extends Route> = Json<TillApi[R]['answer']>;

/** All that a call names: the parameters of the path, and the query of a GET or else the body. */
export type Fields<R extends Route> = Record<ParameterOf<R>, string> &
  (R extends `GET ${string}` ? Query<R> : Body<R>);

/** One entry of a list. */
export type Item<List extends readonly unknown[] | null | undefined> = NonNullable<List>[number];

/** The server's gate reads this for every download: "xlsx" turns a CSV into a workbook. */
type FileQuery = { format?: string };

type ParameterOf<Path> = Path extends `${string}:${infer Rest}`
  ? Rest extends `${infer Name}/${infer Further}`
    ? Name | ParameterOf<Further>
    : Rest
  : never;

/** A value as it is on the other side of the wire, where nobody changes it. */
type Json<Value> = Value extends { toJSON(): infer Written }
  ? Written
  : Value extends object
    ? { readonly [Name in keyof Value]: Json<Value[Name]> }
    : Value;
