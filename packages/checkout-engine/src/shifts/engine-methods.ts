export const shiftMethods = {};
