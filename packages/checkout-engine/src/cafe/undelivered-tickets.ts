/**
 * The SQL condition that the kitchen ticket under `alias` has not reached the kitchen: it waits or has failed, or
 * paper is owed, because a screen showed it only after its fallback had fired and nobody has acknowledged it.
 */
export function kitchenUndeliveredSql(alias: string): string {
  return `(${ticketWaitingSql(alias)} OR ${paperOwedSql(alias)})`;
}

// Each half has an index of its own, which a query finds only when it asks for the halves one by one.

export function ticketWaitingSql(alias: string): string {
  return `${alias}.delivery IN ('pending', 'failed')`;
}

export function paperOwedSql(alias: string): string {
  return `(${alias}.route = 'screen' AND ${alias}.fallback_at IS NOT NULL AND ${alias}.delivery = 'shown'
    AND ${alias}.delivered_via = 'kds' AND ${alias}.acknowledged_at IS NULL AND ${alias}.print_count = 0)`;
}
