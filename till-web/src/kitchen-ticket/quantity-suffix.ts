/** "Fromage ×2"; a single one needs no number. */
export function withQuantitySuffix(name: string, option: { quantity?: number | null }): string {
  const { quantity } = option;
  return typeof quantity === 'number' && quantity > 1 ? `${name} ×${quantity}` : name;
}
