export const privacyMethods = {};
