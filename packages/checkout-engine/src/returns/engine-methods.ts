export const returnMethods = {};
