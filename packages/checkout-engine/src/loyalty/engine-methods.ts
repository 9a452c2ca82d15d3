export const loyaltyMethods = {};
