/** The beginning of an id, which stands for what has no name or number to show. */
export function shortId(id: string): string {
  return id.slice(0, 8);
}

/** What a sale is called on the screen: the number on its receipt, where it has one. */
export function saleNumber(sale: { saleId: string; receiptNumber?: string | null | undefined }): string {
  return sale.receiptNumber ?? shortId(sale.saleId);
}
