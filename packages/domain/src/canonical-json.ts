const LARGEST_ARRAY_INDEX = 2 ** 32 - 2;

/**
 * JSON text that does not depend on the order in which a record was filled, so that equal contents have
 * equal hashes. Members that look like array indices come first, in numeric order, then the others by their
 * UTF-16 code units.
 *
 * A record counts by its own members only. Amounts and dates must already be text: a `Fixed` inside is an
 * error, because its units are a bigint.
 */
export function canonicalJson(value: unknown): string {
  switch (typeof value) {
    case 'string':
    case 'boolean':
    case 'number':
      return JSON.stringify(value);
    case 'object':
      if (value === null) return 'null';
      return Array.isArray(value) ? listText(value) : recordText(value as Record<string, unknown>);
    default:
      throw new TypeError(`canonical JSON cannot hold a value of type ${typeof value}`);
  }
}

function listText(list: readonly unknown[]): string {
  // `Array.from` also visits the holes that `map` would skip.
  return `[${Array.from(list, (element) => (element === undefined ? 'null' : canonicalJson(element))).join(',')}]`;
}

/** Written member by member: copying into a sorted object would lose a member named "__proto__". */
function recordText(record: Record<string, unknown>): string {
  const members: string[] = [];
  for (const name of sortedNames(record)) {
    const value = record[name];
    if (value !== undefined) members.push(`${JSON.stringify(name)}:${canonicalJson(value)}`);
  }
  return `{${members.join(',')}}`;
}

function sortedNames(record: Record<string, unknown>): string[] {
  const names = Object.keys(record);
  // A record lists such names first, and hardly any has them.
  if (!isArrayIndex(names[0] ?? '')) return names.sort();
  const indices = names.filter(isArrayIndex).sort((a, b) => Number(a) - Number(b));
  const others = names.filter((name) => !isArrayIndex(name)).sort();
  return [...indices, ...others];
}

function isArrayIndex(name: string): boolean {
  return /^(?:0|[1-9][0-9]{0,9})$/.test(name) && Number(name) <= LARGEST_ARRAY_INDEX;
}
