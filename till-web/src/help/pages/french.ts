import { readPageSet } from './page-set.ts';

export const PAGES_FR = readPageSet(
  import.meta.glob<string>('./fr/*.txt', { query: '?raw', import: 'default', eager: true }),
);
