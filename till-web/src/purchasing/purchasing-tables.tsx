/*
 * Draws the two tables of the purchasing page from data its caller has already read. Each row
 * hands its id back through onOpen, and the caller decides what to open. Both tables go through
 * useLongList, but the order list may hold fewer rows than the shop has, so it also passes the
 * full count and a way to ask for the rest. Amounts are rounded to the session's currency before
 * they are shown, and a balance is rounded before its look is chosen.
 */
import { IconClipboardList } from '@tabler/icons-react';
import type {
  ListedPurchaseOrder,
  PurchasingOverview,
  SupplierBalance,
} from '../api/calls/purchasing-api.ts';
import { formatShortDateTime } from '../format/dates.ts';
import { isZeroDecimal } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { useLongList } from '../ui/lists/long-list.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { TableCard } from '../ui/lists/table-card.tsx';
import { Badge, EmptyState } from '../ui/notices.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { PURCHASE_ORDER_STATUS_LABELS, PURCHASE_ORDER_STATUS_TONES } from './order-status.ts';
import { inCoins, PurchaseMoney } from './purchase-money.tsx';

/** On a telephone the balances stand below the orders. */
export const ORDERS_PAGE = 25;

export function OrdersCard({
  overview,
  onMore,
  onOpen,
}: {
  overview: PurchasingOverview;
  onMore: () => void;
  onOpen: (poId: string) => void;
}) {
  // The overview may bring 25 orders while orderCount says 30. The total lets the list tell that
  // rows are still to be had, and onMore has the page read them. The page's first limit is this
  // same ORDERS_PAGE, so the first read fills exactly one page.
  const { shown, more } = useLongList(overview.purchaseOrders, {
    page: ORDERS_PAGE,
    total: overview.orderCount,
    onMore,
  });
  // The empty text depends on the suppliers: without one, no order can be started, as the page
  // disables its buttons, so the hint points to adding a supplier first.
  return (
    <TableCard title={translate('Bons de commande')}>
      {shown.length === 0 ? (
        <EmptyState
          icon={<IconClipboardList size={28} />}
          title={translate('Aucun bon de commande')}
          sub={
            overview.suppliers.length === 0
              ? translate("Ajoutez d'abord un fournisseur (page Fournisseurs).")
              : translate('Créez un bon de commande pour suivre ce que vous attendez.')
          }
        />
      ) : (
        <Table>
          <thead>
            <tr>
              <TableHeaderCell>{translate('N°')}</TableHeaderCell>
              <TableHeaderCell secondary>{translate('Fournisseur')}</TableHeaderCell>
              <TableHeaderCell>{translate('Statut')}</TableHeaderCell>
              <TableHeaderCell right className="max-sm:whitespace-normal">
                {translate('Montant prévu')}
              </TableHeaderCell>
              <TableHeaderCell secondary>{translate('Créé le')}</TableHeaderCell>
            </tr>
          </thead>
          <tbody>
            {shown.map((order) => (
              <OrderRow key={order.poId} order={order} onOpen={() => onOpen(order.poId)} />
            ))}
          </tbody>
        </Table>
      )}
      {more}
    </TableCard>
  );
}

/**
 * The supplier's name is drawn twice: under the number only below the sm breakpoint, and in its
 * own secondary cell. A change to how it is shown belongs in both places.
 */
function OrderRow({ order, onOpen }: { order: ListedPurchaseOrder; onOpen: () => void }) {
  // An order without a centralNumber gets no badge for a central order.
  const { number, centralNumber, supplierName, status } = order;
  return (
    <TableRow label={`${translate('Bon de commande')} ${number}`} onClick={onOpen}>
      <TableCell>
        <LeftToRight className="whitespace-nowrap font-semibold">{number}</LeftToRight>
        <div className="wrap-anywhere text-ink-soft text-xs sm:hidden">
          <bdi>{supplierName}</bdi>
        </div>
        {centralNumber && (
          <div>
            <Badge tone="brand" className="whitespace-normal!">
              {translate('Commande centrale {n}', { n: centralNumber })}
            </Badge>
          </div>
        )}
      </TableCell>
      <TableCell secondary className="wrap-anywhere">
        <bdi>{supplierName}</bdi>
      </TableCell>
      <TableCell>
        <Badge dot tone={PURCHASE_ORDER_STATUS_TONES[status]}>
          {PURCHASE_ORDER_STATUS_LABELS[status]}
        </Badge>
      </TableCell>
      <TableCell right>
        <PurchaseMoney value={order.orderedTotal} currency={false} />
      </TableCell>
      <TableCell secondary>{formatShortDateTime(order.createdAt)}</TableCell>
    </TableRow>
  );
}

export function BalancesCard({
  suppliers,
  onOpen,
}: {
  suppliers: readonly SupplierBalance[];
  onOpen: (supplierId: string) => void;
}) {
  // No total and no onMore here: the overview's suppliers are taken as the whole list, and only
  // the drawing is paged.
  const { shown, more } = useLongList(suppliers);
  return (
    <TableCard
      title={translate('Soldes fournisseurs')}
      sub={translate('Ce que vous devez à chaque fournisseur.')}
    >
      {shown.length === 0 ? (
        <EmptyState title={translate('Aucun fournisseur')} />
      ) : (
        <Table>
          <thead>
            <tr>
              <TableHeaderCell>{translate('Fournisseur')}</TableHeaderCell>
              <TableHeaderCell right>{translate('Solde dû')}</TableHeaderCell>
            </tr>
          </thead>
          <tbody>
            {shown.map(({ supplierId, displayName, balance }) => (
              <TableRow
                key={supplierId}
                label={`${translate('Compte fournisseur')} ${displayName}`}
                onClick={() => onOpen(supplierId)}
              >
                <TableCell className="wrap-anywhere">
                  <bdi>{displayName}</bdi>
                </TableCell>
                <TableCell right>
                  <PurchaseMoney value={balance} currency={false} className={lookOf(inCoins(balance))} />
                </TableCell>
              </TableRow>
            ))}
          </tbody>
        </Table>
      )}
      {more}
    </TableCard>
  );
}

/**
 * Expects a balance that has been through inCoins, so that the look agrees with the figure beside
 * it. In XOF a stored -0.33 is shown as 0; passed in unrounded, it would start with a minus and be
 * coloured as a credit.
 */
function lookOf(balance: string): string {
  // Nothing is owed either way, so the row recedes.
  if (isZeroDecimal(balance)) return 'text-ink-soft';
  // A minus means that the supplier owes the shop: -40.00 gets the ok colour, while 12.50, which
  // the shop still has to pay, is set in bold.
  return balance.startsWith('-') ? 'text-ok' : 'font-semibold';
}
