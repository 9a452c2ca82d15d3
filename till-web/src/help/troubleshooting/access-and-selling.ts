export const ACCESS_AND_SELLING = [];
