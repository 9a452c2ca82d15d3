/** Eaten in, taken away, delivered. */
export const CAFE_ORDER_MODES = ['sur_place', 'emporter', 'livraison'] as const;
export type OrderMode = (typeof CAFE_ORDER_MODES)[number];
