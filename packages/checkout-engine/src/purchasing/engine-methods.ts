export const purchasingMethods = {};
