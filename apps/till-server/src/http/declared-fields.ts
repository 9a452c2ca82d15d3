import type { JsonRecord } from '@kavru/domain/json-values';

// A field has two types: what a well-behaved caller sends, which the compiler holds the browser to, and what its reader
// makes of whatever really came.

/**
 * The parameter of a reader. To the reader it is as good as `unknown`; `Wire` says what the browser may send, and
 * includes `undefined` where the field may be left out.
 */
export type Sent<Wire> = SentAs<Wire> | NonNullable<unknown> | null | undefined;

interface SentAs<Wire> {
  readonly sentAs: Wire;
}

/** Gives the value of a field or refuses it. `name` is how a refusal calls the field. */
export type Reader<Wire, Value> = (value: Sent<Wire>, name: string) => Value;

/** A reader for each field, in the order in which they are checked; or `unread`. */
export type Fields = Readers | UnreadFields<unknown>;
type Readers = Readonly<Record<string, (value: never, name: string) => unknown>>;

/** The fields of `Wire` as they came: their names are checked by the compiler, their values by nobody yet. */
export type Unread<Wire> = { readonly [Name in Wire extends unknown ? keyof Wire : never]?: unknown };

class UnreadFields<Wire> {
  declare readonly sentAs: Wire;
}

/** Declares a body whose fields depend on each other or on the shop. The handler hands it to a parser of its own. */
export function unread<Wire>(): UnreadFields<Wire> {
  return new UnreadFields();
}

/** What the handler gets. */
export type Read<Declared> =
  Declared extends UnreadFields<infer Wire>
    ? Unread<Wire>
    : {
        -readonly [Name in keyof Declared]: Declared[Name] extends Reader<never, infer Value> ? Value : never;
      };

/** What the caller may send. */
export type SentFields<Declared> =
  Declared extends UnreadFields<infer Wire>
    ? Wire
    : WithOptional<{ [Name in keyof Declared]: WireOf<Declared[Name]> }>;

/** `never` for a reader that does not say what it takes: nothing can be sent to it until it does. */
type WireOf<FieldReader> = FieldReader extends (value: infer Value, name: string) => unknown
  ? Value extends SentAs<infer Wire>
    ? Wire
    : never
  : never;

type WithOptional<All> = Flat<
  { [Name in keyof All as undefined extends All[Name] ? never : Name]: All[Name] } & {
    [Name in keyof All as undefined extends All[Name] ? Name : never]?: All[Name];
  }
>;
type Flat<Parts> = { [Name in keyof Parts]: Parts[Name] };

/**
 * What is not declared is dropped, so a body can be spread beside `actor` without ever replacing a part of it. `path`
 * leads to a record inside the body, such as "lines[2].".
 */
export function readFields<Declared extends Fields>(
  declared: Declared,
  sent: JsonRecord,
  path = '',
): Read<Declared> {
  if (declared instanceof UnreadFields) return sent as Read<Declared>;
  const read = Object.entries(declared).map(([name, reader]) => [
    name,
    reader(sent[name] as never, path + name),
  ]);
  return Object.fromEntries(read);
}
