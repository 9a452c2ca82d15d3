/** The quantity after "+" or "−" on a line sold by the piece: a whole number, never below 1. */
export function stepPieceQuantity(quantity: string, step: 1 | -1): string {
  const stepped = BigInt(/^[0-9]+/.exec(quantity.trim())?.[0] ?? '0') + BigInt(step);
  return String(stepped < 1n ? 1n : stepped);
}
