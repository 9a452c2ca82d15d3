import { useId } from 'react';
import { currencyUnit } from '../format/locale.ts';
import { formatDecimal, fromMinorUnits } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { Modal } from '../ui/dialogs/dialogs.tsx';
import { lazyPart } from '../ui/lazy-page.tsx';
import { Alert } from '../ui/notices.tsx';
import { Money } from '../ui/values/money.tsx';
import type { PaymentDialogProps } from './payment-props.ts';
import { SinglePayment } from './single-payment.tsx';
import { SplitPayment } from './split-payment.tsx';
import { TipQuestion, TipSection } from './tips/tip-section.tsx';
import { type Payment, usePayment } from './use-payment.ts';

/** Divides the bill of a table among its guests. Only tills with table service have it. */
const SplitBillPanel = lazyPart(
  async () => (await import('./bill-split/split-bill-panel.tsx')).SplitBillPanel,
);

const ApprovalDialog = lazyPart(async () => (await import('../staff/approval-dialog.tsx')).ApprovalDialog);

/** High enough for cash with a tip. Whatever is chosen, the button to confirm stays in its place. */
const HEIGHT = 768;

/** Takes the money for a ticket or an order. */
export function PaymentDialog(props: PaymentDialogProps) {
  const payment = usePayment(props);
  const { busy, refusal, division, approvalSubject } = payment;
  const formId = useId();
  return (
    <>
      <Modal
        title={translate('Encaissement')}
        sub={<AmountToPay total={props.total} payment={payment} />}
        width={460}
        height={HEIGHT}
        onClose={() => !busy && props.onClose()}
        footer={
          <>
            {!division && <TipQuestion payment={payment} />}
            {refusal && <Alert className="w-full">{refusal}</Alert>}
            <Button
              type="submit"
              form={formId}
              variant="primary"
              size="xl"
              className="w-full"
              loading={busy}
              disabled={!payment.ready}
            >
              {translate('Valider le paiement')}
            </Button>
          </>
        }
      >
        {/* Nobody else collects the points of a payment that is under way. */}
        <fieldset disabled={busy}>{props.customerRow}</fieldset>
        {/* A bill that is divided has fields of its own, where Enter pays one share and not the whole. */}
        <form id={formId} onSubmit={payment.submit} className="space-y-2.5">
          {!division && <Tenders payment={payment} divide={props.divide} />}
        </form>
        {division && (
          <SplitBillPanel
            bill={props.ticketKey}
            total={payment.terms.total}
            covers={props.divide?.covers ?? null}
            onTenders={payment.setShares}
            onCancel={() => payment.divide(false)}
          />
        )}
      </Modal>
      {approvalSubject && (
        <ApprovalDialog
          kind="loyalty_redeem"
          subject={approvalSubject}
          onClose={payment.cancelApproval}
          onApproved={payment.approve}
        />
      )}
    </>
  );
}

function AmountToPay({ total, payment }: { total: string; payment: Payment }) {
  const { state, terms, division } = payment;
  const tip = division ? 0n : state.tip.amount;
  const shown = (units: bigint) => formatDecimal(fromMinorUnits(units, terms.scale));
  return (
    <div>
      <p>{translate('Montant à payer')}</p>
      <p className="font-bold text-amount text-ink">
        <Money value={total} />
      </p>
      {terms.tipsTaken && (
        // The line keeps its place free: it comes while the finger is on a button further down.
        <p role="status" className="min-h-[2lh] text-ink text-xs sm:min-h-[1lh]">
          {tip > 0n &&
            translate('+ pourboire {tip} {currency} (hors TVA) = {paid} {currency} encaissés', {
              tip: shown(tip),
              paid: shown(terms.total + tip),
              currency: currencyUnit(),
            })}
        </p>
      )}
    </div>
  );
}

function Tenders({ payment, divide }: { payment: Payment; divide: PaymentDialogProps['divide'] }) {
  const { entry, state, terms } = payment;
  return (
    <>
      {divide && !entry.parts && (
        <Button size="touch" className="w-full" onClick={() => payment.divide(true)}>
          {translate("Diviser l'addition")}
        </Button>
      )}
      {entry.parts ? <SplitPayment payment={payment} /> : <SinglePayment payment={payment} />}
      <ApprovalNote payment={payment} />
      {terms.tipsTaken && state.tip.method !== 'credit' && <TipSection payment={payment} />}
    </>
  );
}

/** Who decides about a large payment with points. */
function ApprovalNote({ payment: { points } }: { payment: Payment }) {
  const { approval, approvalAbove, offered } = points;
  if (approval) {
    const name = approval.approverName || translate('un gérant');
    return (
      <p className="text-ink-soft text-sm">{translate('Paiement en points validé par {name}.', { name })}</p>
    );
  }
  if (!offered || approvalAbove === null) return null;
  return (
    <p className="text-ink-soft text-sm">
      {translate('Au-delà de {amount} {currency} payés en points, un gérant valide le paiement.', {
        amount: formatDecimal(approvalAbove),
        currency: currencyUnit(),
      })}
    </p>
  );
}
