/*
 * Resolves the paths of the built engine, the web pages and the page table from the repository's
 * root, once, on import.
 */
import { fileURLToPath } from 'node:url';

/** Seen from the benchmark's bundle in engine/dist/dev. */
const inRepository = (path: string): string => fileURLToPath(new URL(`../../../${path}`, import.meta.url));

export const ENGINE = inRepository('engine/dist/main.js');
export const WEB = inRepository('till-web/dist/till');
export const KITCHEN_WEB = inRepository('till-web/dist/kds');
export const PAGE_TABLE = inRepository('till-web/src/shell/routes.ts');
