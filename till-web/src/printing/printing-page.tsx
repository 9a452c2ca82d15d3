/*
 * Puts together the settings page for receipts, printers and the devices around the till. The
 * session decides what appears: the right to the printer settings brings the receipt form, and the
 * enabled packs bring their cards. The same cards are placed inside that form or, without the
 * right, stand alone in a plain column.
 */
import { tillApi } from '../api/calls/till-api.ts';
import { translate } from '../language/translate.ts';
import { useApiData } from '../shell/api-data.ts';
import { sessionHas, useSession } from '../shell/session.ts';
import { PageHeader } from '../ui/headers.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { CafeTillsCard } from './cafe-tills/cafe-tills-card.tsx';
import { KitchenStationsCard } from './kitchen-stations/stations-card.tsx';
import { CloudMenuCard } from './packs/cafe-menu-card.tsx';
import { CafePackCard } from './packs/cafe-pack-card.tsx';
import { RestaurantCard } from './packs/table-service-card.tsx';
import { TipsCard } from './packs/tips-card.tsx';
import { CustomerDisplayCard } from './paired-devices/customer-display-card.tsx';
import { KitchenScreenCard } from './paired-devices/kitchen-screen-card.tsx';
import { ReceiptSettings } from './receipt-settings.tsx';

/** The till's printers, the screens and tills around it, and the packs that the shop has switched on. */
export default function PrintingPage() {
  const { me } = useSession();
  // Whoever only looks after tips or screens opens this page too, and would be refused the printers.
  const printers = sessionHas(me, 'settings.printer');
  // Null means that this user gets no printer settings, undefined that there is no answer yet. The
  // two must stay apart: with undefined in place of null, a user without the right would never get
  // past the loading state below.
  const { data: stored, error } = useApiData(
    async () => (printers ? tillApi.printerSettings() : null),
    [printers],
  );
  if (stored === undefined) return <LoadState data={stored} error={error} />;

  const cafe = me.cafe.enabled;
  // Built once for both layouts. The kitchen stations need the café and the right to the printers;
  // the restaurant card appears with either the café or the restaurant enabled.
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
