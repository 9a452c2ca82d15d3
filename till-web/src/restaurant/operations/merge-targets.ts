export interface MergeTarget<Check, Table> {
  check: Check;
  table: Table;
}

/** Every other open check of the floor, with its table: where a check can be merged or articles moved to. */
export function mergeTargets<Check extends { orderId: string }, Table extends { tableId: string }>(
  restaurant: { tables: readonly { tableId: string; checks: readonly Check[] }[] } | null | undefined,
  floor: { tables: readonly Table[] } | null | undefined,
  orderId: string,
): MergeTarget<Check, Table>[] {
  const tables = new Map(floor?.tables.map((table) => [table.tableId, table]));
  return (restaurant?.tables ?? []).flatMap(({ tableId, checks }) => {
    const table = tables.get(tableId);
    if (!table) return [];
    return checks.filter((check) => check.orderId !== orderId).map((check) => ({ check, table }));
  });
}
