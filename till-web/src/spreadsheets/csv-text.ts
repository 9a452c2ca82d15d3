/** The text of a chosen CSV file, in UTF-8 or as a French spreadsheet program writes it when it is asked for plain "CSV". */
export async function readCsvText(file: Blob): Promise<string> {
  const bytes = await file.arrayBuffer();
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder('windows-1252').decode(bytes);
  }
}
