export const customerMethods = {};
