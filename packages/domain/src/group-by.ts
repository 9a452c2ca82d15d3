/** The rows under their keys, both in the order in which they come; with `memberOf`, what it makes of each row. */
export function groupBy<Row, Key>(rows: readonly Row[], keyOf: (row: Row) => Key): Map<Key, Row[]>;
export function groupBy<Row, Key, Member>(
  rows: readonly Row[],
  keyOf: (row: Row) => Key,
  memberOf: (row: Row) => Member,
): Map<Key, Member[]>;
export function groupBy<Row, Key>(
  rows: readonly Row[],
  keyOf: (row: Row) => Key,
  memberOf: (row: Row) => unknown = (row) => row,
): Map<Key, unknown[]> {
  const groups = new Map<Key, unknown[]>();
  for (const row of rows) {
    const key = keyOf(row);
    const group = groups.get(key);
    if (group) group.push(memberOf(row));
    else groups.set(key, [memberOf(row)]);
  }
  return groups;
}
