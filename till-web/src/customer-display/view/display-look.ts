import { DEFAULT_CURRENCY } from '@kavru/domain/country-packs';
import { createContext } from 'react';
import type { SecondLanguage } from '../../api/records/customer-display.ts';

/** What every part of the display needs to know. */
export interface DisplayLook {
  second: SecondLanguage;
  currency: string;
  /** For a host that cannot load a picture by its address. Null when there is none to show. */
  resolveImage?: ((url: string) => Promise<string | null>) | undefined;
}

export const LookContext = createContext<DisplayLook>({ second: 'ar', currency: DEFAULT_CURRENCY });
