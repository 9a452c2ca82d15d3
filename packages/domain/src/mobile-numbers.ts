/** "06 12 34 56 78" as "+212612345678". Null for what is no Moroccan mobile. */
export function moroccanMobile(text: string): string | null {
  const digits = /^(?:0|\+212|00212)([67][0-9]{8})$/.exec(text.replace(/[\s.()-]/g, ''))?.[1];
  return digits ? `+212${digits}` : null;
}
