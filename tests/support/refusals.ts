/** What a call throws; nothing when it does not. */
export function thrownBy(call: () => unknown): unknown {
  try {
    call();
  } catch (error) {
    return error;
  }
  return undefined;
}

/** What a call throws, to be matched by its fields. */
export function refusalOf(call: () => unknown): { kind: string; message: string; [field: string]: unknown } {
  const error = thrownBy(call);
  if (error instanceof Error) return { ...error, kind: error.constructor.name, message: error.message };
  throw new Error('the call was not refused');
}
