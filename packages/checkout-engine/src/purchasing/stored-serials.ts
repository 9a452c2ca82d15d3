import { storedTexts } from '@kavru/domain/json-values';

/** How a line keeps the units that it moved. */
export function serialsJson(serials: readonly string[] | null): string | null {
  return serials?.length ? JSON.stringify(serials) : null;
}

export function serialsIn(json: string | null): string[] {
  return (json === null ? null : storedTexts(json)) ?? [];
}

/** Only a line that moved units shows the field. */
export function withSerials<Row extends { serialsJson: string | null }>({
  serialsJson: json,
  ...line
}: Row): Omit<Row, 'serialsJson'> & { serials?: string[] } {
  return json === null ? line : { ...line, serials: serialsIn(json) };
}
