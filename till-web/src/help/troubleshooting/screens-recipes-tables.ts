export const SCREENS_RECIPES_TABLES = [];
