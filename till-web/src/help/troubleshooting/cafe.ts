export const CAFE = [];
