import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import { partsOf, type Sliced } from '@kavru/checkout-engine/slices';
import { isRecord } from '@kavru/domain/json-values';

// What leaves the till for the people who help with a problem names no customer, no colleague and no supplier.

export interface RedactionContext {
  /** Display names of people and firms. */
  names: readonly string[];
  /** Their ids, in lower case. */
  personalIds: ReadonlySet<string>;
}

export const NOBODY: RedactionContext = { names: [], personalIds: new Set() };

const EMAIL = /[A-Za-z0-9._%+-]+@[A-Za-z0-9.-]+\.[A-Za-z]{2,}/g;
const UUID = /[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}/gi;
const TIME =
  /[0-9]{4}-[0-9]{2}-[0-9]{2}(?:[T ][0-9]{2}:[0-9]{2}(?::[0-9]{2}(?:\.[0-9]+)?)?(?:Z|[+-][0-9]{2}:?[0-9]{2})?)?/g;
const IPV4 = /(?<![0-9.])[0-9]{1,3}(?:\.[0-9]{1,3}){3}(?![0-9.])/g;
const PHONE = /(?:\+|00)?[0-9](?:[\s.()-]?[0-9]){7,}/g;
const SHORTEST_NAME = 2;
const NAMES_PER_SLICE = 50;

export function redactText(text: string, context: RedactionContext): string {
  const withoutEmails = hideEmails(text);
  // Ids and times are kept whole: their digits would pass for phone numbers, and they say which sale it was.
  return replaceApart(
    withoutEmails,
    UUID,
    (id) => (context.personalIds.has(id.toLowerCase()) ? '[personne-id]' : id),
    (between) =>
      replaceApart(
        between,
        TIME,
        (time) => time,
        (rest) => hideNames(rest.replace(IPV4, '[ip]').replace(PHONE, '[telephone]'), context.names),
      ),
  );
}

export function hideEmails(text: string): string {
  return text.replace(EMAIL, '[email]');
}

/** Treats what matches the pattern in one way and what stands between the matches in another. */
function replaceApart(
  text: string,
  pattern: RegExp,
  ofMatch: (match: string) => string,
  ofRest: (rest: string) => string,
): string {
  let result = '';
  let end = 0;
  for (const match of text.matchAll(pattern)) {
    result += ofRest(text.slice(end, match.index)) + ofMatch(match[0]);
    end = match.index + match[0].length;
  }
  return result + ofRest(text.slice(end));
}

/** Longer names go first, so that "Ben Ali" does not leave "Ali" behind where "Ben" is a name too. */
function hideNames(text: string, names: readonly string[]): string {
  const upper = text.toUpperCase();
  return names
    .filter((name) => name.trim().length >= SHORTEST_NAME && upper.includes(name.toUpperCase()))
    .sort((a, b) => b.length - a.length)
    .reduce((hidden, name) => hidden.replace(new RegExp(literal(name), 'gi'), '[nom]'), text);
}

function literal(text: string): string {
  return text.replace(/[\\^$.*+?()[\]{}|/-]/g, '\\$&');
}

/** The same value with every text in it redacted. */
export function redactValue(value: unknown, context: RedactionContext): unknown {
  if (typeof value === 'string') return redactText(value, context);
  if (Array.isArray(value)) return value.map((entry) => redactValue(entry, context));
  if (!isRecord(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, redactValue(entry, context)]));
}

/** `redactValue` for hundreds of texts and thousands of customers: only names that occur at all are looked for. */
export function* redactLongValue<Value>(value: Value, context: RedactionContext): Sliced<Value> {
  const everything = [...new Set(textsIn(value))].join('\n').toUpperCase();
  const names: string[] = [];
  for (const part of partsOf(context.names, NAMES_PER_SLICE)) {
    yield;
    names.push(...part.filter((name) => everything.includes(name.toUpperCase())));
  }
  return redactValue(value, { ...context, names }) as Value;
}

function textsIn(value: unknown): string[] {
  if (typeof value === 'string') return [value];
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(textsIn) : [];
}

// The engine's own lists also work out what everybody owes, which is too much for every recorded error.
const PEOPLE = `SELECT staff_id AS id, display_name AS name FROM staff WHERE tenant_id = @tenantId
  UNION ALL SELECT customer_id, display_name FROM customer WHERE tenant_id = @tenantId
  UNION ALL SELECT supplier_id, display_name FROM supplier WHERE tenant_id = @tenantId`;

/** The shop's staff, customers and suppliers as they are called now. */
export function redactionContext(
  engine: Pick<CheckoutEngine, 'db'>,
  { tenantId }: { tenantId: string },
): RedactionContext {
  const people = engine.db.all<{ id: string; name: string }>(PEOPLE, { tenantId });
  return {
    names: people.map((person) => person.name),
    personalIds: new Set(people.map((person) => person.id.toLowerCase())),
  };
}
