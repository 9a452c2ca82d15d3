import type { Browser } from 'playwright-core';

export function openChromium(): Promise<Browser>;
export type { Locator, Page } from 'playwright-core';
