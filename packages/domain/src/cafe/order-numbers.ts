/** The number that the customer is told: "7", or "T2-007" where several tills share the café. */
export function formatOrderNumber(orderNumber: number, prefix: string | null | undefined): string {
  return prefix ? `${prefix}-${String(orderNumber).padStart(3, '0')}` : String(orderNumber);
}
