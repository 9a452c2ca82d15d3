export const pricingMethods = {};
