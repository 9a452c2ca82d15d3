// The print queue knows a document by one text. These two say in it what they are about.

/** Of an order slip or a bill, which hold for one revision only. */
export function revisionDocumentId(orderId: string, revision: number): string {
  return `${orderId}:r${revision}`;
}

export function parseRevisionDocumentId(documentId: string): { orderId: string; revision: number } | null {
  const [, orderId, revision] = /^(.+):r([0-9]+)$/.exec(documentId) ?? [];
  return orderId ? { orderId, revision: Number(revision) } : null;
}

/** Of the slip that calls a course at one station. */
export function fireDocumentId(orderId: string, course: number, station: string): string {
  return `${orderId}:c${course}:${station}`;
}

export function parseFireDocumentId(
  documentId: string,
): { orderId: string; course: number; station: string } | null {
  const [, orderId, course, station] = /^(.+):c([0-9]):([^:]+)$/.exec(documentId) ?? [];
  return orderId && station ? { orderId, course: Number(course), station } : null;
}
