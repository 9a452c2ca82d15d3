import { useState } from 'react';
import { translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { Modal } from '../../ui/dialogs/dialogs.tsx';
import { Alert } from '../../ui/notices.tsx';
import type { OrderController } from '../order/use-cafe-order.ts';

/**
 * A new order that got no answer may be cooking. Changed, parked or paid, its ticket would become a second one: so it
 * can only be sent again as it was, or given up.
 */
export function UnansweredSendDialog({ cafe }: { cafe: OrderController }) {
  const [retrying, setRetrying] = useState(false);
  if (!cafe.unansweredSend || (cafe.busy === 'send' && !retrying)) return null;

  async function retry(): Promise<void> {
    setRetrying(true);
    await cafe.send();
    setRetrying(false);
  }

  return (
    <Modal
      title={translate('Envoi sans réponse')}
      footer={
        <>
          <Button
            variant="ghost"
            size="touch"
            className="me-auto text-bad"
            disabled={retrying}
            onClick={cafe.resetTicket}
          >
            {translate('Vider le ticket')}
          </Button>
          <Button autoFocus variant="primary" size="touch" loading={retrying} onClick={retry}>
            {translate('Réessayer')}
          </Button>
        </>
      }
    >
      <p>
        {translate(
          "Cette commande est peut-être déjà en cuisine. Réessayez : elle n'y partira qu'une fois. Vider le ticket ne l'annule pas.",
        )}
      </p>
      {/* Its place is kept free: it goes and comes with each attempt. */}
      <div className="mt-3 min-h-21">{cafe.error && <Alert>{cafe.error}</Alert>}</div>
    </Modal>
  );
}
