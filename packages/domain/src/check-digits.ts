/** The last digit of an EAN-13 barcode, from the twelve digits before it. */
export function ean13CheckDigit(first12: string): number {
  if (!/^[0-9]{12}$/.test(first12)) throw new RangeError('EAN-13 needs 12 data digits');
  let sum = 0;
  for (let at = 0; at < 12; at++) sum += Number(first12[at]) * (at % 2 === 0 ? 1 : 3);
  return (10 - (sum % 10)) % 10;
}

/** Decides whether a label shows the code as an EAN-13 symbol or as plain text. */
export function isValidEan13(code: string): boolean {
  return /^[0-9]{13}$/.test(code) && ean13CheckDigit(code.slice(0, 12)) === Number(code[12]);
}

export function luhnValid(digits: string): boolean {
  if (!/^[0-9]+$/.test(digits)) return false;
  let sum = 0;
  for (let fromRight = 0; fromRight < digits.length; fromRight++) {
    const digit = Number(digits[digits.length - 1 - fromRight]);
    const weighted = fromRight % 2 === 0 ? digit : digit * 2;
    sum += weighted > 9 ? weighted - 9 : weighted;
  }
  return sum % 10 === 0;
}

/** Marks a phone whose IMEI was kept although its check digit fails. Other serials are never marked. */
export function imeiUnverified(serial: string, tracking: string | null): boolean {
  return tracking === 'imei' && /^[0-9]{15}$/.test(serial) && !luhnValid(serial);
}
