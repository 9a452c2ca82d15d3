import { readPageSet } from './page-set.ts';

export const PAGES_AR = readPageSet(
  import.meta.glob<string>('./ar/*.txt', { query: '?raw', import: 'default', eager: true }),
);
