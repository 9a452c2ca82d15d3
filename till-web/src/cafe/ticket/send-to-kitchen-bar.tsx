import { IconChefHat } from '@tabler/icons-react';
import { translate } from '../../language/translate.ts';
import type { SendButtonProps } from '../../selling/cafe/cafe-controller.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { Alert } from '../../ui/notices.tsx';
import type { OrderController } from '../order/use-cafe-order.ts';

/** Above the payment: the order goes to the kitchen now, and is paid when it is collected. */
export function SendToKitchenBar({
  cafe,
  sendButton,
}: {
  cafe: OrderController;
  sendButton: SendButtonProps;
}) {
  const { editing } = cafe;
  // An addition goes to the kitchen with its payment.
  if (cafe.adding) return cafe.error && <Alert className="mb-1.5">{cafe.error}</Alert>;
  return (
    <div className="mb-1.5 grid gap-1.5">
      <SendNotices cafe={cafe} />
      <Button variant="navy" size="touch" {...sendButton}>
        <IconChefHat aria-hidden size={20} />
        {editing ? translate('Renvoyer en cuisine') : translate('Envoyer en cuisine')}
      </Button>
    </div>
  );
}

/** Why the ticket did not go to the kitchen, or cannot. */
export function SendNotices({ cafe }: { cafe: Pick<OrderController, 'editing' | 'error' | 'moneyFields'> }) {
  return (
    <>
      {cafe.error && <Alert>{cafe.error}</Alert>}
      {cafe.moneyFields && (
        <Alert tone="warn">
          {translate(
            'Une commande envoyée en cuisine ne peut pas porter de remise sur un article ni de prix modifié : retirez-les, ou encaissez tout de suite.',
          )}
        </Alert>
      )}
      {cafe.editing?.status === 'paid' && (
        <p className="text-ink-soft text-xs">
          {translate('Commande déjà payée : seuls les choix et les notes peuvent changer pour la cuisine.')}
        </p>
      )}
    </>
  );
}
