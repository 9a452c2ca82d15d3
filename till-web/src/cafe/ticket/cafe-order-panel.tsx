import { ORDER_LABEL_MAX } from '@kavru/domain/input-limits';
import { IconClipboardList } from '@tabler/icons-react';
import { type ReactNode, useState } from 'react';
import type { OrderMode } from '../../api/records/sales.ts';
import { ORDER_MODE_LABELS } from '../../kitchen-ticket/kitchen-labels.ts';
import { translate } from '../../language/translate.ts';
import type { EditedOrder } from '../../selling/cafe/order-session.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { ConfirmDialog } from '../../ui/dialogs/confirm-dialog.tsx';
import { ChoiceButtons } from '../../ui/forms/choice-buttons.tsx';
import { Input } from '../../ui/forms/fields.tsx';
import { Alert, Badge } from '../../ui/notices.tsx';
import type { OrderController } from '../order/use-cafe-order.ts';
import { CancelOrderDialog } from '../order-list/cancel-order-dialog.tsx';
import { OrderDialogs } from './order-dialogs.tsx';

const MODES = Object.keys(ORDER_MODE_LABELS) as OrderMode[];

/** Above the lines of the ticket: which order it is. A table has a head of its own. */
export function CafeOrderPanel({ cafe }: { cafe: OrderController }) {
  return (
    <>
      {!cafe.table && <OrderHead cafe={cafe} />}
      {cafe.menuError && <Alert className="mx-3 mt-2 shrink-0">{cafe.menuError}</Alert>}
      <OrderDialogs cafe={cafe} />
    </>
  );
}

/** On a telephone the name stands in the caption's place: the lines need the room. */
function OrderHead({ cafe }: { cafe: OrderController }) {
  const { editing, adding } = cafe;
  const n = cafe.openOrders.length;
  return (
    <div className="grid shrink-0 grid-cols-[1fr_auto] items-center gap-1.5 border-line border-b px-3 py-1.5">
      <h3 className={`font-semibold text-ink-soft text-sm ${adding ? '' : 'max-lg:sr-only'}`}>
        {translate('Commande café')}
      </h3>
      <Button
        size="touch"
        className="col-start-2 row-start-1 px-3 text-sm"
        aria-label={translate('Commandes ouvertes ({n})', { n })}
        onClick={() => cafe.setOrdersDialog(true)}
      >
        <IconClipboardList aria-hidden size={20} className="max-sm:hidden" />
        {/* Beside the articles of a small tablet the name of the order needs the room. */}
        <span className="max-lg:beside:hidden">{translate('Commandes')}</span>
        <Badge tone={n > 0 ? 'warn' : 'neutral'} className="numeric">
          {n}
        </Badge>
      </Button>
      {editing && <EditingBanner editing={editing} onCancel={cafe.resetTicket} />}
      {editing && cafe.basket.length === 0 && <EmptiedOrder cafe={cafe} orderId={editing.orderId} />}
      {adding ? <AdditionBanner cafe={cafe} n={adding.orderNumber} /> : <OrderModePicker cafe={cafe} />}
    </div>
  );
}

function OrderModePicker({ cafe }: { cafe: OrderController }) {
  return (
    <>
      <ChoiceButtons
        label={translate('Mode de commande')}
        className="col-span-full p-0.5! text-sm *:px-1"
        choices={MODES.map((value) => ({ value, label: translate(ORDER_MODE_LABELS[value]) }))}
        value={cafe.mode}
        onChange={cafe.setMode}
      />
      <Input
        dir="auto"
        autoComplete="off"
        className="h-11 text-ellipsis max-lg:col-start-1 max-lg:row-start-1 lg:col-span-full"
        aria-label={translate('Nom / repère')}
        placeholder={translate('Nom / repère (facultatif)')}
        maxLength={ORDER_LABEL_MAX}
        value={cafe.label}
        onChange={({ target }) => cafe.setLabel(target.value)}
      />
    </>
  );
}

function EditingBanner({ editing, onCancel }: { editing: EditedOrder; onCancel: () => void }) {
  const order = { n: editing.orderNumber, r: editing.baseRevision };
  return (
    <Banner cancel={translate('Annuler la modification')} onCancel={onCancel}>
      {editing.status === 'paid'
        ? translate('Modification cuisine de la commande payée N° {n} (rév. {r})', order)
        : translate('Modification de la commande N° {n} (rév. {r})', order)}
    </Banner>
  );
}

/** Whoever takes the last article off an order means to cancel it. The kitchen still has all of it. */
export function EmptiedOrder({
  cafe,
  orderId,
  onCancelled = cafe.resetTicket,
}: {
  cafe: OrderController;
  orderId: string;
  onCancelled?: () => void;
}) {
  const [cancelling, setCancelling] = useState(false);
  const order = cafe.openOrders.find((open) => open.orderId === orderId);
  if (!order) return null;
  return (
    <>
      <Button variant="danger" size="touch" className="col-span-full" onClick={() => setCancelling(true)}>
        {translate('Annuler la commande')}
      </Button>
      {cancelling && (
        <CancelOrderDialog
          order={order}
          onStale={cafe.reloadOrders}
          onCancelled={onCancelled}
          onClose={() => {
            setCancelling(false);
            cafe.reloadOrders();
          }}
        />
      )}
    </>
  );
}

function AdditionBanner({ cafe, n }: { cafe: OrderController; n: string }) {
  const [asking, setAsking] = useState(false);
  const cancel = translate("Annuler l'ajout");
  return (
    <>
      <Banner
        cancel={cancel}
        onCancel={() => (cafe.basket.length > 0 ? setAsking(true) : cafe.resetTicket())}
      >
        {translate('Ajout à la commande payée N° {n}', { n })}
      </Banner>
      <p className="col-span-full text-ink-soft text-xs">
        {translate(
          'Les articles ajoutés sont encaissés tout de suite, sur un ticket à part, et partent en cuisine avec le même numéro.',
        )}
      </p>
      {asking && (
        <ConfirmDialog
          danger
          title={cancel}
          action={cancel}
          onConfirm={cafe.resetTicket}
          onClose={() => setAsking(false)}
        >
          {translate("Abandonner les articles de l'ajout ? La commande payée ne change pas.")}
        </ConfirmDialog>
      )}
    </>
  );
}

function Banner({
  cancel,
  onCancel,
  children,
}: {
  cancel: string;
  onCancel: () => void;
  children: ReactNode;
}) {
  return (
    <div
      role="status"
      className="col-span-full flex items-center gap-2 rounded-key bg-warn-wash ps-3 font-semibold text-sm text-warn"
    >
      <span className="min-w-0 grow py-1 leading-tight">{children}</span>
      <Button variant="ghost" size="touch" wrap className="w-28 px-2 text-sm underline" onClick={onCancel}>
        {cancel}
      </Button>
    </div>
  );
}
