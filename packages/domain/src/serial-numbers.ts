export const IMEI_FORMAT = /^[0-9]{15}$/;

/** Every serial number that is not an IMEI. */
export const SERIAL_FORMAT = /^[A-Z0-9][A-Z0-9\-/._]{0,63}$/;

/** The form in which a number is stored and compared, however it was typed or scanned. Its format is not checked. */
export function serialForm(text: string, tracking: 'serial' | 'imei'): string {
  const written = text.replace(/\s+/g, '').toUpperCase();
  // An IMEI is often printed in groups: 35-120477-002146-0.
  return tracking === 'imei' ? written.replace(/[-./]/g, '') : written;
}
