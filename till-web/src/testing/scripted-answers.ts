import type { Answer, Body, Route } from '../api/routes.ts';

export class Refusal {
  readonly status: number;
  readonly body: object;

  constructor(status: number, error: string, fields: object = {}) {
    this.status = status;
    this.body = { error, message: error, ...fields };
  }
}

/** The till has done what it was asked, and its answer does not arrive. A repeat of the request gets it. */
export class LostAnswer<Value = unknown> {
  readonly answer: Value;

  constructor(answer: Value) {
    this.answer = answer;
  }
}

/** What a scripted till answers, by the request as it is sent: "GET /api/sales/s1", "GET /api/scan?code=7". */
export type Answers = { [R in Route as Asked<R> | `${Asked<R>}?${string}`]?: Script<Resembling<R>> };

/** A reply, or a function that makes one of the body. */
type Script<R extends Route> = Reply<R> | ((body: Body<R>) => Reply<R> | Promise<Reply<R>>);

/** With `undefined` the till is unreachable. */
export type Reply<R extends Route> = Sketch<Answer<R>> | LostAnswer<Sketch<Answer<R>>> | Refusal | undefined;

/** A test writes only the fields that it needs. Those have the names and types of the real answer. */
export type Sketch<Value> = Value extends readonly (infer Entry)[]
  ? readonly Sketch<Entry>[]
  : Value extends object
    ? { [Name in keyof Value]?: Sketch<Value[Name]> }
    : Value;

type Asked<Path> = Path extends `${infer Head}:${infer Rest}`
  ? `${Head}${string}${Rest extends `${string}/${infer Further}` ? `/${Asked<Further>}` : ''}`
  : Path;

/** To the compiler "/sales/s1/receipt" is a "/sales/:saleId" too, so that one must allow the answers of both. */
type Resembling<R extends Route> = { [Other in Route]: Asked<Other> extends Asked<R> ? Other : never }[Route];
