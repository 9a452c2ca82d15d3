import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { gzipSync } from 'node:zlib';

/** Seen from the bundle in engine/dist/dev. */
export const WEB = fileURLToPath(new URL('../../../till-web/dist/till', import.meta.url));

export interface FirstLoad {
  french: number;
  /** With the largest translation. */
  translated: number;
}

/** Compressed bytes of the JavaScript and CSS that the browser needs before somebody can sell. */
export function firstLoad(): FirstLoad {
  const page = readFileSync(join(WEB, 'index.html'), 'utf8');
  const named = [...page.matchAll(/(?:src|href)="([^"]+\.(?:js|css))"/g)].map(([, path]) => path!);
  const french = named.reduce((sum, path) => sum + compressedSize(path), 0);
  const translations = readdirSync(join(WEB, 'assets')).filter((name) => name.startsWith('catalogue-'));
  const largest = Math.max(...translations.map((name) => compressedSize(join('assets', name))));
  return { french, translated: french + largest };
}

function compressedSize(path: string): number {
  return gzipSync(readFileSync(join(WEB, path))).length;
}
