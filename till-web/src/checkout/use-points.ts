import { useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { promotionsApi } from '../api/calls/promotions-api.ts';
import type { CustomerLoyalty } from '../api/records/promotions.ts';
import { sessionHas, useSession } from '../api/session.ts';
import { fromMinorUnits, toMinorUnits } from '../format/money.ts';
import { errorMessage } from '../refusals/error-text.ts';
import type { PointsApproval } from './checkout-request.ts';
import { noPointsText } from './loyalty-part.ts';

/** Paying with the points of the ticket's customer. */
export function usePoints(customerId: string | null, scale: number) {
  const { me } = useSession();
  // Without an answer the shop counts as one that takes no points.
  const loaded = useApiData(
    async () => (customerId === null ? null : promotionsApi.redemption()),
    [customerId],
  );
  const settings = loaded.data ?? null;
  const [answer, setAnswer] = useState<CustomerLoyalty | null>(null);
  const [busy, setBusy] = useState(false);
  const [approval, setApproval] = useState<PointsApproval | null>(null);
  const permitted = customerId !== null && sessionHas(me, 'loyalty.redeem');

  /** Asks the engine how much of the amount the customer can pay; `null` with a reason when it is nothing. */
  async function prepare(due: bigint, refuse: (reason: string) => void): Promise<bigint | null> {
    if (customerId === null) return null;
    setBusy(true);
    try {
      const prepared = await promotionsApi.prepareLoyalty(customerId, fromMinorUnits(due, scale));
      setAnswer(prepared);
      const most = toMinorUnits(prepared.maxAmount ?? '0', scale);
      if (most > 0n) return most;
      refuse(noPointsText(prepared));
    } catch (error) {
      refuse(errorMessage(error));
    } finally {
      setBusy(false);
    }
    return null;
  }

  return {
    terms: { settings, answer },
    /** Known at once, so that the place of the button can be kept free until the settings arrive. */
    permitted,
    offered: permitted && settings?.enabled === true,
    busy,
    prepare,
    approval,
    setApproval,
    /** Above this a manager must agree; `null` when this person decides alone. */
    approvalAbove: sessionHas(me, 'loyalty.redeem_large') ? null : (settings?.approvalAbove ?? null),
  };
}
