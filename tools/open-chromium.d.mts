/*
 * Gives TypeScript callers the types of the JavaScript module beside it.
 */
import type { Browser } from 'playwright-core';

export function openChromium(args?: string[]): Promise<Browser>;
export type { Locator, Page } from 'playwright-core';
