import { readPageSet } from './page-set.ts';

export const PAGES_EN = readPageSet(
  import.meta.glob<string>('./en/*.txt', { query: '?raw', import: 'default', eager: true }),
);
