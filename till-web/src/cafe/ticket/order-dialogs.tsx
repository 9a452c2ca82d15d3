import { useState } from 'react';
import { modifiersToSelection } from '../../basket/options.ts';
import { ProductOptionsDialog } from '../../cafe-menu/choices/product-options-dialog.tsx';
import { orderNumberText } from '../../kitchen-ticket/kitchen-labels.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { Modal } from '../../ui/dialogs/dialogs.tsx';
import { ActionForm } from '../../ui/forms/action-form.tsx';
import { ComboPickerDialog } from '../choices/combo-picker-dialog.tsx';
import type { OrderController } from '../order/use-cafe-order.ts';
import { CafeOrdersDialog } from '../order-list/cafe-orders-dialog.tsx';
import { ReasonField } from '../order-list/reason-field.tsx';
import { OrderSentDialog } from './order-sent.tsx';
import { UnansweredSendDialog } from './unanswered-send-dialog.tsx';

/** Whatever the café lays over the selling screen. */
export function OrderDialogs({ cafe }: { cafe: OrderController }) {
  const { comboPicker, sent } = cafe;
  return (
    <>
      <OptionsOfPicker cafe={cafe} />
      {comboPicker && (
        <ComboPickerDialog
          combo={comboPicker}
          menu={cafe}
          onClose={() => cafe.setComboPicker(null)}
          onDone={(picks, quantity) => cafe.addCombo(comboPicker, picks, quantity)}
        />
      )}
      {cafe.ordersDialog && (
        <CafeOrdersDialog
          onClose={() => cafe.setOrdersDialog(false)}
          onChanged={cafe.reloadOrders}
          // Left on the ticket, it would take what the next guest orders.
          onCancelled={(orderId) => cafe.editing?.orderId === orderId && cafe.resetTicket()}
          onPay={(order) => {
            if (!cafe.canTakeOrder(order.orderId)) return;
            cafe.setOrdersDialog(false);
            void cafe.payOrder({ ...order, orderNumber: orderNumberText(order) });
          }}
          onResume={(order) => cafe.loadOrder(order.orderId)}
          onEdit={(order) => cafe.loadOrder(order.orderId)}
          onAdd={cafe.startAddition}
        />
      )}
      <UnansweredSendDialog cafe={cafe} />
      {sent && <OrderSentDialog sent={sent} onClose={() => cafe.setSent(null)} />}
      {cafe.reasonPrompt && <PaidOrderEditDialog cafe={cafe} />}
    </>
  );
}

function OptionsOfPicker({ cafe }: { cafe: OrderController }) {
  if (!cafe.picker) return null;
  const { product, line } = cafe.picker;
  const settings = cafe.settingsFor(product.productId);
  return (
    <ProductOptionsDialog
      key={line?.key ?? product.productId}
      product={product}
      groups={cafe.groupsFor(product.productId)}
      allergens={
        localizedName({ nameFr: settings?.allergensFr ?? '', nameAr: settings?.allergensAr ?? null }) || null
      }
      editing={line !== undefined}
      {...(line && {
        initial: { selection: modifiersToSelection(line.modifiers ?? []), note: line.kitchenNote ?? '' },
      })}
      onClose={() => cafe.setPicker(null)}
      onDone={cafe.applyPicker}
    />
  );
}

function PaidOrderEditDialog({ cafe }: { cafe: OrderController }) {
  const [reason, setReason] = useState('');
  const busy = cafe.busy === 'send';
  return (
    <Modal
      title={translate('Modifier une commande payée')}
      width={420}
      onClose={() => !busy && cafe.setReasonPrompt(false)}
    >
      <ActionForm
        action={translate('Renvoyer en cuisine')}
        // After a conflict the ticket is the kitchen's again, and there is nothing left to send.
        ready={reason.trim() !== '' && cafe.somethingToSend}
        busy={busy}
        refusal={cafe.error}
        submit={() => void cafe.send(reason.trim())}
      >
        <p className="text-ink-soft">
          {translate(
            'Seuls les choix et les notes changent pour la cuisine ; le montant payé reste le même. Pour retirer ou changer un article, remboursez-le.',
          )}
        </p>
        <ReasonField autoFocus label={translate('Motif')} value={reason} onChange={setReason} />
      </ActionForm>
    </Modal>
  );
}
