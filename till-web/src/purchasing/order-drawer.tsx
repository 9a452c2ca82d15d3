/*
 * Shows one purchase order and offers the steps its status and the user's rights allow.
 * `OrderDrawer` loads the order and passes it down, so its summary, lines, receipts and buttons
 * all show the same state. After an action the `changed` callback tells the parent and loads the
 * order again, and the new status then decides which buttons are left. A closed or cancelled order
 * has no buttons at all. Sending is done straight from a button, while receiving and closing go
 * through a dialog.
 */
import { useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { type PurchaseOrder, purchasingApi } from '../api/calls/purchasing-api.ts';
import { sessionHas, useSession } from '../api/session.ts';
import { formatPerUnit, NO_AMOUNT } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { NameAndSku, Quantity } from '../stock/stock-cells.tsx';
import { Button } from '../ui/buttons/button.tsx';
import { Drawer } from '../ui/dialogs/dialogs.tsx';
import { ReasonDialog } from '../ui/dialogs/reason-dialog.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { Alert } from '../ui/notices.tsx';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { FigureRow } from '../ui/values/figures.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { PURCHASE_ORDER_STATUS_LABELS } from './order-status.ts';
import { PurchaseMoney } from './purchase-money.tsx';
import { ReceiptList } from './receipt-list.tsx';
import { ReceiveOrderDialog } from './receive-order.tsx';

/** One order: what has arrived, what is still expected, and what its status allows. */
export function OrderDrawer({
  poId,
  onClose,
  onChanged,
}: {
  poId: string;
  onClose: () => void;
  /**
   * Called before the order is reloaded here, so that the parent can renew what it shows as well.
   */
  onChanged: () => void;
}) {
  // `order` is undefined until the first load is done, which is why each part below tests it. A
  // new `poId` loads again.
  const { data: order, error, reload } = useApiData(() => purchasingApi.purchaseOrder(poId), [poId]);
  // The promise settles only after the reload, so whoever waits for it goes on with the fresh
  // order. `onChanged` itself is not waited for.
  async function changed(): Promise<void> {
    onChanged();
    await reload();
  }

  return (
    <Drawer
      width={600}
      title={
        <>
          {translate('Bon de commande')}{' '}
          <LeftToRight className="whitespace-nowrap">{order?.number}</LeftToRight>
        </>
      }
      sub={order && summaryOf(order)}
      onClose={onClose}
      footer={
        order &&
        order.status !== 'closed' &&
        order.status !== 'cancelled' && <OrderActions order={order} onChanged={changed} />
      }
    >
      <div className="grid grid-cols-1 gap-4">
        <LoadState data={order} error={error} />
        {order?.closeReason && (
          <Alert tone="warn">{translate('Motif : {r}', { r: order.closeReason })}</Alert>
        )}
        {order && <OrderLines order={order} />}
        {order && <ReceiptList title={translate('Réceptions')} receipts={order.receipts} />}
      </div>
    </Drawer>
  );
}

/**
 * An order without a central number shows just supplier and status: `filter(Boolean)` drops the
 * empty part, so no separator is left dangling.
 */
function summaryOf({ supplierName, status, centralNumber }: PurchaseOrder): string {
  const central = centralNumber && translate('Commande centrale {n}', { n: centralNumber });
  return [supplierName, PURCHASE_ORDER_STATUS_LABELS[status], central].filter(Boolean).join(' · ');
}

/**
 * Two rights are at play: `purchase.order` for sending and closing, `stock.receive` for receiving.
 * A user may hold one without the other, so each button tests its own. Drawn only for orders that
 * are neither closed nor cancelled, which is why the closing button needs no test of the status. A
 * fully received order can be closed without a reason, and the blank is then sent as null; any
 * other status demands one.
 */
function OrderActions({ order, onChanged }: { order: PurchaseOrder; onChanged: () => Promise<void> }) {
  const { me } = useSession();
  // One state for both dialogs, so they can never be open together. Undefined means none.
  const [dialog, setDialog] = useState<'close' | 'receive'>();
  // `onChanged` is chained to the call, so the submission lasts until the order is reloaded. When
  // the call fails it is skipped, and the refusal is shown above the buttons.
  const sending = useSubmit(() => purchasingApi.sendPurchaseOrder(order.poId).then(onChanged), {
    success: translate('Bon de commande envoyé au fournisseur.'),
  });
  const { status } = order;
  const mayOrder = sessionHas(me, 'purchase.order');
  const closing = closingWords(order);
  // Runs whichever dialog closes, and reloads without asking whether anything was recorded. The
  // dialog goes first and the reload is not waited for, so the old status may show for a moment.
  function closeDialog(): void {
    setDialog(undefined);
    void onChanged();
  }

  return (
    <>
      {sending.refusal && <Alert className="w-full">{sending.refusal}</Alert>}
      {mayOrder && (
        <Button size="touch" variant="ghost" onClick={() => setDialog('close')}>
          {closing.action}
        </Button>
      )}
      {mayOrder && status === 'draft' && (
        <Button size="touch" variant="primary" loading={sending.busy} onClick={sending.submit}>
          {translate('Marquer comme envoyé')}
        </Button>
      )}
      {sessionHas(me, 'stock.receive') && (status === 'sent' || status === 'partially_received') && (
        <Button size="touch" variant="primary" onClick={() => setDialog('receive')}>
          {translate('Réceptionner')}
        </Button>
      )}
      {dialog === 'receive' && <ReceiveOrderDialog order={order} onClose={closeDialog} />}
      {dialog === 'close' && (
        <ReasonDialog
          {...closing}
          needsReason={status !== 'received'}
          missing={translate('Indiquez un motif.')}
          onConfirm={(reason) => purchasingApi.closePurchaseOrder(order.poId, reason || null)}
          onClose={closeDialog}
        />
      )}
    </>
  );
}

/** An order of which nothing came is cancelled; any other is closed. */
function closingWords({ status, number: n }: PurchaseOrder) {
  // Only the words differ: both cases go through the same `closePurchaseOrder` call. `draft` and
  // `sent` speak of cancelling, `partially_received` and `received` of closing. The `action` text
  // also labels the button that opens the dialog.
  return status === 'draft' || status === 'sent'
    ? {
        title: translate('Annuler {n}', { n }),
        text: translate("Rien n'a encore été reçu : la commande est annulée."),
        action: translate('Annuler la commande'),
        success: translate('Bon de commande annulé.'),
      }
    : {
        title: translate('Clôturer {n}', { n }),
        text: translate('Le reste de la commande ne sera pas livré.'),
        action: translate('Clôturer'),
        success: translate('Bon de commande clôturé.'),
      };
}

/**
 * Ordered, received and remaining quantities are shown as the order gives them; nothing is
 * subtracted here. A line without an expected cost shows `NO_AMOUNT`, so that an unknown cost is
 * not taken for a cost of zero. The total likewise comes with the order.
 */
function OrderLines({ order }: { order: PurchaseOrder }) {
  return (
    <>
      <Table className="[&_:is(td,th)]:px-2!">
        <thead>
          <tr>
            <TableHeaderCell>{translate('Produit')}</TableHeaderCell>
            <TableHeaderCell right>{translate('Commandé')}</TableHeaderCell>
            <TableHeaderCell right>{translate('Reçu')}</TableHeaderCell>
            <TableHeaderCell right>{translate('Reste')}</TableHeaderCell>
            <TableHeaderCell right secondary>
              {translate('Coût prévu')}
            </TableHeaderCell>
          </tr>
        </thead>
        <tbody>
          {order.lines.map((line) => (
            <TableRow key={line.poLineId}>
              <TableCell>
                <NameAndSku name={line.nameFr} sku={line.sku} />
              </TableCell>
              <TableCell right>
                <Quantity value={line.quantityOrdered} />
              </TableCell>
              <TableCell right>
                <Quantity value={line.quantityReceived} />
              </TableCell>
              <TableCell right>
                <Quantity value={line.quantityRemaining} className="font-semibold" />
              </TableCell>
              <TableCell right mono secondary>
                {line.unitCostExpected ? formatPerUnit(line.unitCostExpected) : NO_AMOUNT}
              </TableCell>
            </TableRow>
          ))}
        </tbody>
      </Table>
      <dl>
        <FigureRow label={translate('Montant prévu (HT)')}>
          <PurchaseMoney value={order.orderedTotal} className="font-bold text-lg" />
        </FigureRow>
      </dl>
    </>
  );
}
