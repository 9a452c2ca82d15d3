export const sharedTillMethods = {};
