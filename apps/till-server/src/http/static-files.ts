import { readFile, stat } from 'node:fs/promises';
import { extname, join, normalize, relative, resolve, sep } from 'node:path';
import { HttpError } from './http-error.ts';
import { RawResponse } from './raw-response.ts';
import { decodedPath } from './router.ts';

const MEDIA_TYPES: ReadonlyMap<string, string> = new Map([
  ['.html', 'text/html; charset=utf-8'],
  ['.js', 'text/javascript; charset=utf-8'],
  ['.css', 'text/css; charset=utf-8'],
  ['.svg', 'image/svg+xml'],
  ['.png', 'image/png'],
  ['.ico', 'image/x-icon'],
  ['.woff2', 'font/woff2'],
  ['.woff', 'font/woff'],
  ['.json', 'application/json'],
]);

const PAGE_HEADERS = {
  'content-security-policy':
    "default-src 'self'; img-src 'self' data:; style-src 'self' 'unsafe-inline'; font-src 'self'; " +
    "connect-src 'self'; frame-ancestors 'none'; base-uri 'none'; form-action 'self'",
  'x-frame-options': 'DENY',
  'referrer-policy': 'no-referrer',
};

/**
 * A file of the browser application. The application finds its own way by what stands behind the "#", so a path
 * without a file is answered with its page.
 */
export async function serveStatic(folder: string | undefined, path: string): Promise<RawResponse> {
  if (folder === undefined) throw new HttpError(404, 'not_found');
  const root = resolve(folder);
  const asked = join(root, normalize(decodedPath(path)).replace(/^(\.\.[/\\])+/, ''));
  if (asked !== root && !asked.startsWith(root + sep)) throw new HttpError(404, 'not_found');

  const file = (await isFile(asked)) ? asked : join(root, 'index.html');
  if (!(await isFile(file))) throw new HttpError(404, 'not_found');
  const type = extname(file);
  return new RawResponse(await readFile(file), {
    'content-type': MEDIA_TYPES.get(type) ?? 'application/octet-stream',
    'x-content-type-options': 'nosniff',
    'cache-control': hasNameOfItsContent(relative(root, file))
      ? 'public, max-age=31536000, immutable'
      : 'no-cache',
    ...(type === '.html' && PAGE_HEADERS),
  });
}

/** The build names the files under "assets" after what is in them, so they never change. */
function hasNameOfItsContent(file: string): boolean {
  return file.split(sep).slice(0, -1).includes('assets');
}

/** A name that no file can have, for example one with a NUL, is no file either. */
async function isFile(path: string): Promise<boolean> {
  const found = await stat(path).catch(() => null);
  return found?.isFile() ?? false;
}
