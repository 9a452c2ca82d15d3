/** By tenant and customer, the end of what waits there. One for the whole process: sync and checkout share it. */
export const creditLocks = new Map<string, Promise<unknown>>();

/** Runs one operation after the other under the same key. A failure is its caller's alone. */
export function withCreditLock<Result>(
  tenantId: string,
  key: string,
  operation: () => Promise<Result>,
): Promise<Result> {
  const lock = `${tenantId}:${key}`;
  const outcome = (creditLocks.get(lock) ?? Promise.resolve()).then(operation);
  const tail = outcome.then(
    () => undefined,
    () => undefined,
  );
  creditLocks.set(lock, tail);
  void tail.then(() => {
    if (creditLocks.get(lock) === tail) creditLocks.delete(lock);
  });
  return outcome;
}
