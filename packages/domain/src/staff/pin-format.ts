export const PIN_MIN_DIGITS = 4;
export const PIN_MAX_DIGITS = 8;

/** Form of every new PIN. */
export const PIN_FORMAT = new RegExp(`^[0-9]{${PIN_MIN_DIGITS},${PIN_MAX_DIGITS}}$`);
