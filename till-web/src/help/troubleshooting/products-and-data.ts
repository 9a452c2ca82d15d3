export const PRODUCTS_AND_DATA = [];
