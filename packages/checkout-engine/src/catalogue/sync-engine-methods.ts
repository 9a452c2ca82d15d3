export const catalogueSyncMethods = {};
