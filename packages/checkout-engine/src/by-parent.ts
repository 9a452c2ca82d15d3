/** Rows that were read in one statement, by their parent and still in their order. */
export function byParent<Row, Child>(
  rows: readonly Row[],
  parentOf: (row: Row) => string,
  childOf: (row: Row) => Child,
): Map<string, Child[]> {
  const children = new Map<string, Child[]>();
  for (const row of rows) {
    const siblings = children.get(parentOf(row));
    if (siblings) siblings.push(childOf(row));
    else children.set(parentOf(row), [childOf(row)]);
  }
  return children;
}
