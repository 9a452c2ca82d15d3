import { EscPos } from '../bytes/escpos-builder.ts';
import { COLUMNS, type PaperWidth } from '../bytes/text-layout.ts';

export interface TestPageOptions {
  storeName: string;
  productName: string;
  paperWidth: PaperWidth;
}

/** Shows whether the printer knows French letters and has the paper that the settings say. */
export function testPage({ storeName, productName, paperWidth }: TestPageOptions): Uint8Array {
  const columns = COLUMNS[paperWidth];
  return new EscPos()
    .init()
    .align('center')
    .bold(true)
    .line(storeName)
    .bold(false)
    .line(`Test d'impression ${productName}`)
    .line('éèêàçù ÉÈÀÇ « » € °')
    .align('left')
    .line('-'.repeat(columns))
    .line(`Largeur : ${paperWidth} mm (${columns} caractères)`)
    .feed(4)
    .cut()
    .bytes();
}
