import { EscPos } from '../bytes/escpos-builder.ts';
import { COLUMNS, type PaperWidth } from '../bytes/text-layout.ts';

export interface TestPageOptions {
  storeName: string;
  productName: string;
  paperWidth: PaperWidth;
  /** Only for the printer of a kitchen station. */
  stationLabel?: string;
}

/** Shows whether the printer knows French letters and has the paper that the settings say. */
export function testPage({ storeName, productName, paperWidth, stationLabel }: TestPageOptions): Uint8Array {
  const columns = COLUMNS[paperWidth];
  const printer = new EscPos()
    .init()
    .align('center')
    .bold(true)
    .line(storeName)
    .bold(false)
    .line(`Test d'impression ${productName}`);
  if (stationLabel) printer.bold(true).line(stationLabel).bold(false);
  return printer
    .line('éèêàçù ÉÈÀÇ « » € °')
    .align('left')
    .line('-'.repeat(columns))
    .line(`Largeur : ${paperWidth} mm (${columns} caractères)`)
    .feed(4)
    .cut()
    .bytes();
}
