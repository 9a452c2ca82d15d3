export const localeMethods = {};
