import { cafeApi } from '../../api/calls/cafe-api.ts';
import { useApiData } from '../../shell/api-data.ts';
import { lazyPart } from '../../shell/lazy-page.tsx';
import { useSession } from '../../shell/session.ts';

/** The café asks how an article is wanted. */
export const ProductOptionsDialog = lazyPart(
  async () => (await import('../../cafe/choices/product-options-dialog.tsx')).ProductOptionsDialog,
);

/** The café's menu, for whoever can choose from it. */
export function useOptionMenu() {
  const asked = useSession().me.cafe.enabled;
  return useApiData(async () => (asked ? cafeApi.menu() : null), [asked]);
}
