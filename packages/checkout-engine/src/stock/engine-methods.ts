export const stockMethods = {};
