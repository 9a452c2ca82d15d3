export const staffMethods = {};
