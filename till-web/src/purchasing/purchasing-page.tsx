/*
 * Shows the orders and supplier balances side by side and opens at most one drawer over them. The
 * overview is read here and handed down to both tables; a click in them, or a header button, sets
 * the open state, which decides the drawer to mount. Forms and drawers report back through
 * callbacks, and those make the page read the overview again, so the tables keep no copy of their
 * own.
 */
import { IconPlus, IconTruckDelivery } from '@tabler/icons-react';
import { useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { purchasingApi } from '../api/calls/purchasing-api.ts';
import { tillApi } from '../api/calls/till-api.ts';
import { sessionHas, useSession } from '../api/session.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { PageHeader } from '../ui/headers.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { DirectReceiptDrawer, NewOrderDrawer } from './new-documents.tsx';
import { OrderDrawer } from './order-drawer.tsx';
import { BalancesCard, ORDERS_PAGE, OrdersCard } from './purchasing-tables.tsx';
import { SupplierAccountDrawer } from './supplier-account/supplier-account.tsx';

/**
 * Only an existing order or account carries an id; the two forms start from nothing. Undefined
 * means that no drawer is open.
 */
type Open = { kind: 'new order' | 'receipt' } | { kind: 'order' | 'account'; id: string };

/** What the shop has ordered from its suppliers, and what it owes them. */
export default function PurchasingPage() {
  const { me } = useSession();
  // Years of orders are read only for whoever asks for more than the newest.
  const [limit, setLimit] = useState<number | undefined>(ORDERS_PAGE);
  // Setting limit to undefined changes the dependency, which starts a second read without a limit.
  const { data, error, reload } = useApiData(() => purchasingApi.overview(limit), [limit]);
  // The page doesn't wait for the catalogue: products is an empty list until it has arrived.
  const products = useApiData(() => tillApi.catalogue(true)).data?.products ?? [];
  const [open, setOpen] = useState<Open>();
  const suppliers = data?.suppliers ?? [];
  // Also after a form that was given up: its answer may have got lost.
  function leaveForm(next?: Open): void {
    // A created order comes in as next, so its drawer takes the place of the form. Closing a form
    // passes nothing and leaves the tables alone.
    setOpen(next);
    void reload();
  }
  const form = { suppliers, products, onClose: () => leaveForm() };
  // Closing one of these drawers reads nothing again; the overview is reloaded when the drawer
  // reports a change.
  const drawer = { onClose: () => setOpen(undefined), onChanged: reload };

  // The drawers stand outside the choice between load state and tables, so a failed reload of the
  // overview replaces the tables without closing what is open on top.
  return (
    <>
      <PageHeader
        title={translate('Achats')}
        sub={translate('Bons de commande, réceptions, factures et paiements fournisseurs.')}
        actions={
          <>
            {sessionHas(me, 'stock.receive') && (
              <Button
                size="touch"
                disabled={suppliers.length === 0}
                onClick={() => setOpen({ kind: 'receipt' })}
              >
                <IconTruckDelivery aria-hidden size={20} />
                {translate('Réception sans commande')}
              </Button>
            )}
            {sessionHas(me, 'purchase.order') && (
              <Button
                size="touch"
                variant="primary"
                disabled={suppliers.length === 0}
                onClick={() => setOpen({ kind: 'new order' })}
              >
                <IconPlus aria-hidden size={20} />
                {translate('Nouveau bon de commande')}
              </Button>
            )}
          </>
        }
      />
      {error !== undefined || !data ? (
        <LoadState data={data} error={error} />
      ) : (
        <div className="grid grid-cols-1 items-start gap-4 min-[1200px]:grid-cols-[minmax(0,1fr)_18rem]">
          <OrdersCard
            overview={data}
            onMore={() => setLimit(undefined)}
            onOpen={(id) => setOpen({ kind: 'order', id })}
          />
          <BalancesCard suppliers={suppliers} onOpen={(id) => setOpen({ kind: 'account', id })} />
        </div>
      )}
      {open?.kind === 'new order' && (
        <NewOrderDrawer {...form} onCreated={(id) => leaveForm({ kind: 'order', id })} />
      )}
      {open?.kind === 'receipt' && <DirectReceiptDrawer {...form} />}
      {open?.kind === 'order' && <OrderDrawer {...drawer} poId={open.id} />}
      {open?.kind === 'account' && (
        <SupplierAccountDrawer {...drawer} supplierId={open.id} products={products} />
      )}
    </>
  );
}
