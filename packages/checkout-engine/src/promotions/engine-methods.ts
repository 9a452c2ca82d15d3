export const promotionMethods = {};
