import { BRANDS, type Brand, type BrandId, DEFAULT_BRAND_ID, isBrandId } from '@kavru/domain/brands';
import { useSyncExternalStore } from 'react';
import dunmoIcon from './icons/dunmo.svg';
import kavruIcon from './icons/kavru.svg';

const ICONS: Record<BrandId, string> = { kavru: kavruIcon, dunmo: dunmoIcon };

let current: Brand = BRANDS[DEFAULT_BRAND_ID];
const watchers = new Set<() => void>();

/** The brand of the latest answer that named one. There always is one. */
export function currentBrand(): Brand {
  return current;
}

/** Makes the brand of an answer of the engine the current one; an unknown brand shows the default. */
export function applyBrand(answer: { brand?: { id: string } | undefined }): void {
  const id = answer.brand?.id;
  current = BRANDS[isBrandId(id) ? id : DEFAULT_BRAND_ID];
  showBrandOnDocument();
  for (const watcher of watchers) watcher();
}

export function useBrand(): Brand {
  return useSyncExternalStore(watchBrand, currentBrand);
}

function watchBrand(watcher: () => void): () => void {
  watchers.add(watcher);
  return () => watchers.delete(watcher);
}

/** Colours and icon follow the brand. The window's title changes only when one is given. */
export function showBrandOnDocument(title?: string): void {
  const { id, colours } = current;
  const root = document.documentElement;
  root.style.setProperty('--brand', colours.primary);
  root.style.setProperty('--brand-deep', colours.accent);
  const icon = document.querySelector<HTMLLinkElement>('link[rel="icon"]');
  if (icon) icon.href = ICONS[id];
  if (title !== undefined) document.title = title;
}

/** What the brand puts in place of `{brand}`, `{tillProduct}`, `{supportEmail}` and `{appHost}`. */
export function brandPlaceholders(): Record<'brand' | 'tillProduct' | 'supportEmail' | 'appHost', string> {
  return {
    brand: current.productName,
    tillProduct: current.tillProductName,
    supportEmail: current.support.email,
    appHost: new URL(current.domains.app).host,
  };
}

/** For texts that no catalogue translates, such as the pages of the help. */
export function fillBrandPlaceholders(text: string): string {
  return Object.entries(brandPlaceholders()).reduce(
    (filled, [name, value]) => filled.replaceAll(`{${name}}`, value),
    text,
  );
}
