export const recipeMethods = {};
