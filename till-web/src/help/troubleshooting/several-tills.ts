export const SEVERAL_TILLS = [];
