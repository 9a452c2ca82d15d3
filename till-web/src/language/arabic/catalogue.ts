export { PAGES_AR as helpPages } from '../../help/pages/arabic.ts';

/** One file for each screen; all of them arrive together, in the one chunk of this language. */
const files = import.meta.glob<Record<string, string>>('./*.json', { eager: true, import: 'default' });

export const texts: ReadonlyMap<string, string> = new Map(
  Object.values(files).flatMap(Object.entries<string>),
);
