/**
 * Refuses a change to a centrally managed promotion, keeping its id for the caller.
 */
export class PromotionCentralReadOnlyError extends Error {
  readonly promotionId: string;

  constructor(promotionId: string) {
    super(`promotion ${promotionId} is managed centrally (owner dashboard) and is read-only on this till`);
    this.promotionId = promotionId;
  }
}
