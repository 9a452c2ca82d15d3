/** What a call throws, to be matched by its fields. */
export function refusalOf(call: () => unknown): { kind: string; message: string; [field: string]: unknown } {
  try {
    call();
  } catch (error) {
    if (error instanceof Error) return { ...error, kind: error.constructor.name, message: error.message };
  }
  throw new Error('the call was not refused');
}
