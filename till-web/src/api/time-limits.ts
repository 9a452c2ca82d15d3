/** The till itself waits less for the cloud, another till or a printer, even for several of them in turn. */
const ANSWER_MS = 60_000;
/** For what reads years or writes thousands of rows, and may have to wait in line before that. */
const LONG_ANSWER_MS = 15 * 60_000;

const LONG =
  /^\/api\/(backup|cafe\/menu|cafe\/multi-till|catalogue|diagnostics|exports|first-day|margin-reports|migrations|privacy|profit-and-loss|reports|sales-imports)\b/;

/** After so long a till that gives no answer counts as one that is away. */
export function timeLimitOf(path: string): number {
  return LONG.test(path) ? LONG_ANSWER_MS : ANSWER_MS;
}
