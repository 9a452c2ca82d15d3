/*
 * Keeps the resting texts of the customer display in the browser's storage and opens the display's
 * window. Loading checks each stored value by itself, so one bad field does not cost the other.
 */
import { isRecord } from '@kavru/domain/json-values';
import { localStore } from '../base/storage.ts';
import { announce } from '../base/window-events.ts';

export const ACCEPTABLE_METHODS = ['cash', 'card', 'cheque', 'transfer', 'mobile'] as const;
export const DISPLAY_MESSAGE_MAX = 140;
const STORAGE_KEY = 'kavru.customer-display.settings.v1';

/** What the display says at rest. Each till keeps its own, in the browser. */
export interface DisplaySettings {
  accepts: readonly (typeof ACCEPTABLE_METHODS)[number][];
  message: string | null;
}

const DEFAULT_DISPLAY_SETTINGS: DisplaySettings = { accepts: ['cash', 'card'], message: null };

export function loadCustomerDisplaySettings(): DisplaySettings {
  const stored = localStore.readJson(STORAGE_KEY);
  if (!isRecord(stored)) return DEFAULT_DISPLAY_SETTINGS;
  const { accepts, message } = stored;
  // Filtering the known methods, not the stored ones, drops unknown names and duplicates and fixes
  // the order: mobile, cash, other becomes cash, mobile. The message is cut by code points, so no
  // surrogate pair is split, and a blank one becomes null.
  return {
    accepts: Array.isArray(accepts)
      ? ACCEPTABLE_METHODS.filter((method) => accepts.includes(method))
      : DEFAULT_DISPLAY_SETTINGS.accepts,
    message:
      (typeof message === 'string' && [...message.trim()].slice(0, DISPLAY_MESSAGE_MAX).join('')) || null,
  };
}

export function saveCustomerDisplaySettings(settings: DisplaySettings): void {
  // Written before the announcement, so that a listener that loads the settings at once finds the
  // new ones.
  localStore.write(STORAGE_KEY, JSON.stringify(settings));
  announce('kavru:customer-display-settings');
}

export function openCustomerDisplayWindow(): void {
  const { origin, pathname } = window.location;
  // The fixed window name makes a second call reuse the open display.
  window.open(`${origin}${pathname}#/client`, 'kavru-customer-display', 'popup,width=1280,height=800');
}
