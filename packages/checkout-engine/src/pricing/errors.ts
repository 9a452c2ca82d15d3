/** The product's carton size does not allow the breakdown, or it does not add up to the line's quantity. */
export class CartonConversionError extends Error {}
