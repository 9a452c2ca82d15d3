/*
 * Shows a customer's points as a chip, from two separate reads: the programme and the customer's
 * own ledger. It draws nothing until the ledger has arrived.
 */
import { useApiData } from '../api/api-data.ts';
import { promotionsApi } from '../api/calls/promotions-api.ts';
import { translate } from '../language/translate.ts';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { shownPoints } from './shown-points.ts';

/** The customer's points on a ticket with its stub. Points that outlast the programme are still shown. */
export function LoyaltyPointsChip({ customerId }: { customerId: string }) {
  const { data: programme } = useApiData(promotionsApi.loyalty);
  const { data: points } = useApiData(() => promotionsApi.customerLoyalty(customerId), [customerId]);
  // An active programme shows even 0 points. While it is off or not yet read, only a figure other
  // than 0 is shown, and that includes one below zero.
  if (!points || (!programme?.enabled && shownPoints(points) === 0)) return null;
  return (
    <p className="flex items-center rounded-panel bg-brand-wash text-brand-deep">
      <span className="grow px-4 font-semibold">{translate('Points fidélité :')}</span>
      <span className="min-w-28 border-paper border-s-2 border-dashed px-4 py-3 text-center">
        <LeftToRight className="font-bold text-2xl">{shownPoints(points)}</LeftToRight>
      </span>
    </p>
  );
}
