import { readdirSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { KITCHEN_WEB, WEB } from './built.ts';
import { printSize } from './figures.ts';

const ARABIC_WORD = /\p{Script=Arabic}{4}/gu;

/** Compressed bytes of the JavaScript and CSS that the browser needs before somebody can work. */
export function measureFirstLoads(): void {
  const french = namedByPage(WEB);
  printSize('The selling screen in French', sizeOf(french), 180);
  printSize('The selling screen in Arabic, with its font', sizeOf([...french, ...arabicFiles()]));
  printSize('The kitchen screen', sizeOf(namedByPage(KITCHEN_WEB)));
}

function namedByPage(application: string): Buffer[] {
  const page = readFileSync(join(application, 'index.html'), 'utf8');
  return [...page.matchAll(/(?:src|href)="([^"]+\.(?:js|css))"/g)].map(([, path]) =>
    readFileSync(join(application, 'assets', basename(path!))),
  );
}

/** The translations' chunks are all named alike. */
function arabicFiles(): Buffer[] {
  const assets = (name: RegExp) =>
    readdirSync(join(WEB, 'assets'))
      .filter((file) => name.test(file))
      .map((file) => readFileSync(join(WEB, 'assets', file)));
  const arabicWords = (file: Buffer) => file.toString().match(ARABIC_WORD)?.length ?? 0;
  const [texts] = assets(/^catalogue-.*\.js$/).sort((a, b) => arabicWords(b) - arabicWords(a));
  return [texts!, ...assets(/arabic.*\.woff2$/)];
}

function sizeOf(files: readonly Buffer[]): number {
  return files.reduce((sum, file) => sum + gzipSync(file).length, 0);
}
