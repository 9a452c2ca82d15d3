/** The text of a chosen CSV file, in UTF-8 or as a French spreadsheet program writes it when it is asked for plain "CSV". */
export async function readCsvText(file: Blob): Promise<string> {
  const bytes = await file.arrayBuffer();
  const text = new TextDecoder().decode(bytes);
  // Read in the wrong encoding, most accents are lost. A single one may have been cut in two by an old program.
  const letters = text.replace(/[^\u0080-\uffff]+/g, '');
  const lost = letters.split('\ufffd').length - 1;
  return lost * 2 > letters.length ? new TextDecoder('windows-1252').decode(bytes) : text;
}
