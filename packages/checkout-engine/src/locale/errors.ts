/** The currency is fixed once documents were posted. */
export class CurrencyImmutableError extends Error {}
/** A till that already posted documents cannot take another country. */
export class CountryImmutableError extends Error {}
/** Not a known IANA time zone. */
export class InvalidTimeZoneError extends Error {}
