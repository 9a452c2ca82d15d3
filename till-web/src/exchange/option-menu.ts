import type { ComponentType } from 'react';
import { cafeApi } from '../api/cafe-api.ts';
import type { Product } from '../api/records/catalogue.ts';
import type { OptionGroup, OptionSelection } from '../selling/ticket/options.ts';
import { useApiData } from '../shell/api-data.ts';
import { useSession } from '../shell/session.ts';

export interface ProductOptionsDialogProps {
  product: Product;
  groups: readonly OptionGroup[];
  allergens: string | null;
  /** The choice to change; absent for a new article. */
  initial?: { selection: OptionSelection; note: string };
  editing: boolean;
  withNote: boolean;
  onClose: () => void;
  onDone: (selection: OptionSelection, note: string, quantity: string) => void;
}

const FILES = import.meta.glob<{ ProductOptionsDialog: ComponentType<ProductOptionsDialogProps> }>(
  '../cafe/product-options-dialog.tsx',
  { eager: true },
);

/** The café asks how an article is wanted. A till that lacks the dialog sells every article plain. */
export const ProductOptionsDialog = Object.values(FILES)[0]?.ProductOptionsDialog;

/** The café's menu, for whoever can choose from it. */
export function useOptionMenu() {
  const { me } = useSession();
  const asked = me.cafe.enabled && ProductOptionsDialog !== undefined;
  return useApiData(async () => (asked ? cafeApi.menu() : null), [asked]);
}
