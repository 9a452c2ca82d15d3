import { type ApiData, useApiData } from '../api/api-data.ts';
import { cafeApi } from '../api/calls/cafe-api.ts';
import type { CafeMenuAnswer } from '../api/records/cafe.ts';
import { useSession } from '../api/session.ts';

/** The café's menu, for a page that works without it too. A shop that is no café asks nothing. */
export function useCafeMenu(): ApiData<CafeMenuAnswer | undefined> {
  const isCafe = useSession().me.cafe?.enabled === true;
  return useApiData(async () => (isCafe ? cafeApi.menu() : undefined), [isCafe]);
}
