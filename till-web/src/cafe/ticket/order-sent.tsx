import { useRef } from 'react';
import type { CafeOrder, OrderRevision, SentOrder } from '../../api/records/cafe.ts';
import { useSession } from '../../api/session.ts';
import { currencySignMark, currencyUnitMark } from '../../format/locale.ts';
import { formatDecimal, formatQuantity } from '../../format/money.ts';
import { ORDER_MODE_LABELS, orderNumberText } from '../../kitchen-ticket/kitchen-labels.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { Paper, PaperTray, Rule } from '../../receipts/paper.tsx';
import { Button } from '../../ui/buttons/button.tsx';
import { PrintButton } from '../../ui/buttons/print-button.tsx';
import { Modal } from '../../ui/dialogs/dialogs.tsx';
import { Alert } from '../../ui/notices.tsx';
import type { PaperRef } from '../../ui/print-area.ts';
import { LeftToRight } from '../../ui/values/left-to-right.tsx';
import { modifiersText } from '../choices/ticket-choices.tsx';
import { OrderKitchenStatus } from '../kitchen/order-kitchen-status.tsx';
import { amountToPay, priceChangedText } from '../order/order-payment.ts';
import { orderName } from '../order-name.ts';
import { HeldCourses } from './held-courses.tsx';

/** The stations report one after the other, while the finger is on its way to the next order. */
const HEIGHT = { withSlip: 760, plain: 460 };

/** The number to tell the customer, whether the kitchen has the order, and the slip to pay with. */
export function OrderSentDialog({ sent, onClose }: { sent: SentOrder; onClose: () => void }) {
  const { order, revision, priceChanged } = sent;
  const slip = order.status === 'open' ? sent.slip : undefined;
  const onScreen = slip?.fallback === 'screen';
  const paper = useRef<HTMLElement>(null);
  return (
    <Modal
      title={translate('Commande envoyée')}
      width={520}
      height={onScreen ? HEIGHT.withSlip : HEIGHT.plain}
      onClose={onClose}
      footer={
        <>
          {onScreen && (
            <PrintButton paper={paper} size="xl" className="px-3 text-base">
              {translate('Imprimer le bon')}
            </PrintButton>
          )}
          <Button autoFocus variant="primary" size="xl" className="grow" onClick={onClose}>
            {translate('Nouvelle commande')}
          </Button>
        </>
      }
    >
      <div className="grid gap-3">
        <OrderNumberBig order={order} revision={revision.revision} />
        {priceChanged && <Alert tone="warn">{priceChangedText(revision)}</Alert>}
        <OrderKitchenStatus orderId={order.orderId} orderNumber={orderNumberText(order)} />
        {onScreen && (
          <>
            <p className="text-ink-soft text-sm">
              {translate(
                'Aucune imprimante ticket : remettez ce bon au client ou imprimez-le depuis le navigateur.',
              )}
            </p>
            <PaperTray className="">
              <OrderSlip ref={paper} order={order} revision={revision} />
            </PaperTray>
          </>
        )}
        {slip && !onScreen && (
          <p className="text-center">
            {translate('Bon de commande imprimé — à payer :')}{' '}
            <LeftToRight className="font-bold">
              {formatDecimal(amountToPay(revision))} {currencyUnitMark()}
            </LeftToRight>
          </p>
        )}
      </div>
    </Modal>
  );
}

/** On the screen after the sale. An order that is paid as it is collected has been through the kitchen. */
export function CafeOrderDone({ order }: { order: CafeOrder }) {
  return (
    <>
      <OrderNumberBig order={order} />
      {/* Below the buttons: the kitchen's news arrives while the finger is on its way to them. */}
      <div className="order-last empty:hidden">
        {order.payment === 'now' && (
          <OrderKitchenStatus orderId={order.orderId} orderNumber={orderNumberText(order)} />
        )}
        {order.tableId && <HeldCourses orderId={order.orderId} />}
      </div>
    </>
  );
}

function OrderNumberBig({ order, revision = 1 }: { order: CafeOrder; revision?: number }) {
  return (
    <div className="text-center">
      <p className="font-bold text-2xl">{translate('COMMANDE N° {n}', { n: orderNumberText(order) })}</p>
      <p className="break-words text-ink-soft">
        {translate(ORDER_MODE_LABELS[order.mode])}
        {order.label && (
          <>
            {' · '}
            <bdi>{orderName(order)}</bdi>
          </>
        )}
        {revision > 1 && ` · ${translate('rév. {n}', { n: revision })}`}
      </p>
    </div>
  );
}

function OrderSlip({ ref, order, revision }: { ref: PaperRef; order: CafeOrder; revision: OrderRevision }) {
  const { store } = useSession().me;
  return (
    <Paper ref={ref} label={translate('Bon de commande café')}>
      <header className="text-center">
        <p className="font-bold text-lg">
          <bdi>{store.name}</bdi>
        </p>
        <p>{translate('Bon de commande café')}</p>
        <p className="font-bold text-2xl">{translate('N° {n}', { n: orderNumberText(order) })}</p>
        <p>{[translate(ORDER_MODE_LABELS[revision.mode]), revision.label].filter(Boolean).join(' — ')}</p>
        {revision.revision > 1 && <p>{translate('rév. {n}', { n: revision.revision })}</p>}
      </header>
      <Rule />
      <ul className="space-y-1">
        {revision.lines.map((line) => (
          <li key={line.input.cafeLineId}>
            <p className="font-semibold">
              {formatQuantity(line.input.quantity)} × <bdi>{localizedName(line)}</bdi>
              {line.combo && <bdi> ({localizedName(line.combo)})</bdi>}
            </p>
            <p className="ps-4">{modifiersText(line.modifiers)}</p>
            <p dir="auto" className="ps-4 italic">
              {line.input.kitchenNote}
            </p>
          </li>
        ))}
      </ul>
      <Rule />
      <p className="flex justify-between gap-2 font-bold text-lg">
        {translate('À PAYER')}{' '}
        <LeftToRight>
          {formatDecimal(amountToPay(revision))} {currencySignMark()}
        </LeftToRight>
      </p>
      <p className="mt-2 text-center">{translate("Ce bon n'est pas un reçu")}</p>
    </Paper>
  );
}
