import { IconMessageCircle } from '@tabler/icons-react';
import { useState } from 'react';
import { tillApi } from '../api/calls/till-api.ts';
import type { Receipt } from '../api/records/documents.ts';
import { translate } from '../language/translate.ts';
import { Button, type ButtonSize } from '../ui/buttons/button.tsx';
import { lazyPart } from '../ui/lazy-page.tsx';
import type { Message } from './whatsapp-dialog.tsx';

const WhatsAppPhoneDialog = lazyPart(async () => (await import('./whatsapp-dialog.tsx')).WhatsAppPhoneDialog);

export function WhatsAppReceiptButton({
  receipt,
  saleId,
  size,
}: {
  /** Without it the receipt is loaded when it is sent. */
  receipt?: Receipt | null;
  saleId: string;
  size?: ButtonSize;
}) {
  return (
    <WhatsAppShareButton
      {...(size && { size })}
      title={translate('Envoyer le reçu par WhatsApp')}
      hint={translate(
        "WhatsApp s'ouvre avec le reçu écrit : appuyez sur Envoyer. Le numéro n'est pas enregistré.",
      )}
      buildMessage={async () => {
        // It has come with the dialog.
        const { receiptShareText } = await import('./whatsapp.ts');
        return receiptShareText(receipt ?? (await tillApi.receipt(saleId)));
      }}
    />
  );
}

export function WhatsAppShareButton({ size = 'md', ...message }: Message & { size?: ButtonSize }) {
  const [open, setOpen] = useState(false);
  return (
    <>
      <Button size={size} className={size === 'xl' ? 'px-3 text-base' : ''} onClick={() => setOpen(true)}>
        <IconMessageCircle aria-hidden size={20} />
        {translate('WhatsApp')}
      </Button>
      {open && <WhatsAppPhoneDialog {...message} onClose={() => setOpen(false)} />}
    </>
  );
}
