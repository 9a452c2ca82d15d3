/*
 * Offers to cancel a sale's tip and picks the way by the rights of whoever is logged in. With the
 * right, a dialog says how to give the money back and sends the cancellation; without it, the
 * approval dialog takes over. Both ways end in done, which closes the dialog and tells the parent.
 * The button gives way to the sentence with the date only when the parent passes in a reversal, as
 * nothing here remembers the success.
 */
import { useState } from 'react';
import { tillApi } from '../api/calls/till-api.ts';
import type { SaleDetail, Tip } from '../api/records/sales.ts';
import { sessionHas, useSession } from '../api/session.ts';
import { formatDateTime } from '../format/dates.ts';
import { currencyUnit } from '../format/locale.ts';
import { formatDecimal } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { ApprovalDialog, isReversedAlready } from '../staff/approval-dialog.tsx';
import { Button } from '../ui/buttons/button.tsx';
import { Modal } from '../ui/dialogs/dialogs.tsx';
import { Alert } from '../ui/notices.tsx';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { useToast } from '../ui/toasts.tsx';

/** Cancels the tip of a sale, or says since when it is cancelled. */
export function TipReversal({
  saleId,
  tip,
  reversal,
  onReversed,
}: {
  saleId: string;
  tip: Tip;
  reversal: SaleDetail['tipReversal'];
  onReversed: () => void;
}) {
  const { me } = useSession();
  const toast = useToast();
  const [open, setOpen] = useState(false);
  // Must stay below the hooks: a reversal can arrive on a later render, and React needs the same
  // hooks to run each time.
  if (reversal) {
    return (
      <p className="text-ink-soft text-sm">
        {translate('Pourboire annulé le {at}.', { at: formatDateTime(reversal.at) })}
      </p>
    );
  }

  const close = () => setOpen(false);
  function done(): void {
    close();
    onReversed();
  }
  return (
    <>
      <Button className="justify-self-start" onClick={() => setOpen(true)}>
        {translate('Annuler le pourboire')}
      </Button>
      {open &&
        (sessionHas(me, 'tip.cancel') ? (
          <ReverseTipDialog saleId={saleId} tip={tip} onClose={close} onReversed={done} />
        ) : (
          <ApprovalDialog
            kind="tip_reversal"
            saleId={saleId}
            onClose={close}
            onApproved={() => {
              // The approval path shows its toast here; in the other dialog useSubmit is given the
              // same text as its success message.
              toast(translate('Pourboire annulé'));
              done();
            }}
          />
        ))}
    </>
  );
}

/**
 * Mounted only while open, so a refusal shown once is gone when the dialog is opened again.
 */
function ReverseTipDialog({
  saleId,
  tip,
  onClose,
  onReversed,
}: {
  saleId: string;
  tip: Tip;
  onClose: () => void;
  onReversed: () => void;
}) {
  const { busy, refusal, submit } = useSubmit(() => tillApi.reverseTip(saleId), {
    success: translate('Pourboire annulé'),
    onDone: onReversed,
    // Only a tip that is already cancelled is treated as done, with the dialog closed and the
    // parent told. Any other refusal returns undefined and leaves the dialog open.
    onRefused(error) {
      if (!isReversedAlready(error)) return undefined;
      // Somebody else was quicker: the reloaded sale says so.
      onReversed();
      return null;
    },
  });
  const amount = { amount: formatDecimal(tip.amount), currency: currencyUnit() };

  // While the request runs, neither the modal's own closing nor the keep button works, so the
  // dialog is still there to show a refusal. Any method but cash gets the sentence about the
  // payment terminal, where staff must refund the amount themselves.
  return (
    <Modal
      title={translate('Annuler le pourboire')}
      width={400}
      onClose={() => !busy && onClose()}
      footer={
        <>
          <Button size="touch" disabled={busy} onClick={onClose}>
            {translate('Garder le pourboire')}
          </Button>
          <Button variant="primary" size="touch" loading={busy} onClick={submit}>
            {translate('Annuler le pourboire')}
          </Button>
        </>
      }
    >
      <p>
        {tip.method === 'cash'
          ? translate(
              "Rendez {amount} {currency} au client depuis le tiroir : le montant attendu à la clôture baisse d'autant.",
              amount,
            )
          : translate(
              "Remboursez {amount} {currency} sur le terminal de paiement : l'annulation est seulement enregistrée ici.",
              amount,
            )}
      </p>
      {refusal && <Alert className="mt-3">{refusal}</Alert>}
    </Modal>
  );
}
