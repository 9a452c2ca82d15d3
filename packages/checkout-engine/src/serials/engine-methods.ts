export const serialMethods = {};
