import { useApiData } from '../../api/api-data.ts';
import { cafeApi } from '../../api/calls/cafe-api.ts';
import { useSession } from '../../api/session.ts';
import { lazyPart } from '../../ui/lazy-page.tsx';

/** The café asks how an article is wanted. */
export const ProductOptionsDialog = lazyPart(
  async () => (await import('../../cafe-menu/choices/product-options-dialog.tsx')).ProductOptionsDialog,
);

/** The café's menu, for whoever can choose from it. */
export function useOptionMenu() {
  const asked = useSession().me.cafe.enabled;
  return useApiData(async () => (asked ? cafeApi.menu() : null), [asked]);
}
