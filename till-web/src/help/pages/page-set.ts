import type { HelpPage } from '../../language/catalogues.ts';

/** A page is a text file named after its topic: the title, the summary, an empty line, the body. */
export function readPageSet(files: Record<string, string>): ReadonlyMap<string, HelpPage> {
  return new Map(
    Object.entries(files).map(([path, text]) => {
      const slug = path.slice(path.lastIndexOf('/') + 1, -'.txt'.length);
      const [title = '', summary = '', ...body] = text.split(/\r?\n/);
      return [slug, { title, summary, body: body.join('\n').trim() }];
    }),
  );
}
