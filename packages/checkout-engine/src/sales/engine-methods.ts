export const saleMethods = {};
