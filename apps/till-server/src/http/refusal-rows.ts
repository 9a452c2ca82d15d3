export interface ErrorAnswer {
  status: number;
  /** Null when the error brings its own. */
  code: string | null;
  /** What the browser reads of the error beside its message. */
  fields: readonly string[];
}

type ErrorClass<Kind extends Error = Error> = new (...args: never[]) => Kind;
export type RefusalRow = [type: ErrorClass, answer: ErrorAnswer];

/** "ReturnAllowanceExceededError" gives "return_allowance_exceeded". */
function snake(name: string): string {
  return name
    .replace(/Error$/, '')
    .replace(/([a-z0-9])([A-Z])/g, '$1_$2')
    .toLowerCase();
}

/** A refusal with a code of its own, or of which the browser reads more than a text. */
export function row<Kind extends Error>(
  status: number,
  code: string | null,
  type: ErrorClass<Kind>,
  ...fields: (keyof Kind & string)[]
): RefusalRow {
  return [type, { status, code, fields }];
}

/** Refusals that need no more than a code made from their name. */
export function rows(status: number, ...types: ErrorClass[]): RefusalRow[] {
  return types.map((type) => row(status, snake(type.name), type));
}
