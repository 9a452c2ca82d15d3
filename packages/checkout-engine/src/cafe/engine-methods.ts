export const cafeMethods = {};
