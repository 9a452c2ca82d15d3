/*
 * Builds the settings page for receipts and printing out of separate cards, chosen by the
 * session's permissions and active packs. The printer settings are loaded only for a session that
 * may read them. With them, the cards go inside the receipt settings; otherwise they stand in a
 * plain grid.
 */
import { useApiData } from '../api/api-data.ts';
import { tillApi } from '../api/calls/till-api.ts';
import { sessionHas, useSession } from '../api/session.ts';
import { CloudMenuCard } from '../cafe-setup/cafe-menu-card.tsx';
import { CafePackCard } from '../cafe-setup/cafe-pack-card.tsx';
import { KitchenStationsCard } from '../cafe-setup/stations/stations-card.tsx';
import { RestaurantCard } from '../cafe-setup/table-service-card.tsx';
import { CafeTillsCard } from '../cafe-tills/cafe-tills-card.tsx';
import { TipsCard } from '../checkout/tips/tips-card.tsx';
import { translate } from '../language/translate.ts';
import { ReceiptSettings } from '../printing/receipt-settings.tsx';
import { CustomerDisplayCard } from '../shop-network/customer-display-card.tsx';
import { KitchenScreenCard } from '../shop-network/kitchen-screen-card.tsx';
import { PageHeader } from '../ui/headers.tsx';
import { LoadState } from '../ui/load-state.tsx';

/** The till's printers, the screens and tills around it, and the packs that the shop has switched on. */
export default function PrintingPage() {
  const { me } = useSession();
  // Whoever only looks after tips or screens opens this page too, and would be refused the printers.
  const printers = sessionHas(me, 'settings.printer');
  // The two empty values differ: undefined means no answer yet, null means the settings were not
  // asked for. Resolving to null lets a session without the permission pass the check below.
  const { data: stored, error } = useApiData(
    async () => (printers ? tillApi.printerSettings() : null),
    [printers],
  );
  if (stored === undefined) return <LoadState data={stored} error={error} />;

  const cafe = me.cafe.enabled;
  // Shared by both layouts. The restaurant card can appear with the café pack off, if the
  // restaurant is enabled; the kitchen stations need both the pack and the printer permission.
  const cards = (
    <>
      <TipsCard />
      <CafePackCard />
      {(cafe || me.restaurant?.enabled) && <RestaurantCard />}
      {cafe && <CloudMenuCard />}
      <CustomerDisplayCard />
      {cafe && printers && <KitchenStationsCard />}
      {cafe && <KitchenScreenCard />}
      {cafe && <CafeTillsCard />}
    </>
  );
  return (
    <>
      <PageHeader
        title={translate('Reçus et impression')}
        sub={translate('Imprimante ticket, tiroir-caisse et en-tête des reçus de ce poste.')}
      />
      {stored ? (
        <ReceiptSettings stored={stored}>{cards}</ReceiptSettings>
      ) : (
        <div className="grid max-w-3xl gap-4">{cards}</div>
      )}
    </>
  );
}
