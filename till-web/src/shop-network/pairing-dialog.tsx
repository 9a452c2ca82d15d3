/*
 * Leads the pairing of a device from the form to its confirmation, for whichever kind a PairingWay
 * describes. PairingDialog holds the issued code: without one it shows the form, with one it
 * mounts RunningPairing, which polls through usePairing and draws the step that pairingStep works
 * out. Dropping the code leads back to the form, and a paired device closes the dialog. Both
 * phases send through one CardActions, so a refusal appears in the same spot above either.
 */
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { markTranslatable, translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { Modal } from '../ui/dialogs/dialogs.tsx';
import { ButtonRow } from '../ui/forms/setting-card.tsx';
import { Alert } from '../ui/notices.tsx';
import { type CardActions, useCardActions } from '../ui/sending/use-card-actions.ts';
import { useToast } from '../ui/toasts.tsx';
import { usePoll } from '../ui/use-poll.ts';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { LiveCode } from './live-code.tsx';
import { WifiAdvice } from './network-notices.tsx';
import { type IssuedCode, PAIRING_POLL_MS, type Pairings, pairingStep } from './pairing.ts';

/** How one kind of device is paired, and what is said meanwhile. */
export interface PairingWay {
  issue: () => Promise<IssuedCode>;
  /**
   * Asked again every PAIRING_POLL_MS while a code is shown. The answer is weighed against the
   * issued code in pairingStep.
   */
  poll: () => Promise<Pairings>;
  /**
   * Called by the button that cancels the code, not when the dialog is closed.
   */
  cancel: () => Promise<unknown>;
  /**
   * Once this resolves the device counts as paired, without waiting for the next poll to say so.
   */
  confirm: (screenId: string) => Promise<unknown>;
  refuse: (screenId: string) => Promise<unknown>;
  instruction: string;
  /**
   * Both values arrive as text; a missing address or number is passed as "?".
   */
  waiting: (device: { ip: string; n: string }) => string;
  paired: string;
  refused?: string;
  /** Whether a locked code names the addresses that tried it. */
  namesIntruders?: boolean;
}

/**
 * The keys are the steps that reach the default branch in RunningPairing. Another step that ends a
 * pairing needs its text here.
 */
const END_TEXTS = markTranslatable({
  locked: 'Code bloqué — générez-en un nouveau',
  expired: 'Code expiré — générez-en un nouveau',
  gone: 'Association refusée ou expirée — générez un nouveau code',
  replaced: "Ce code n'est plus valable — générez-en un nouveau",
});

/** From the description of a device to its confirmation. Closing leaves the code alive until it expires. */
export function PairingDialog({
  title,
  way,
  ready,
  notice,
  onClose,
  children,
}: {
  title: string;
  way: PairingWay;
  /** Whether the device is described well enough for a code. */
  ready: boolean;
  notice?: ReactNode;
  onClose: () => void;
  /** The fields that describe the device. */
  children: ReactNode;
}) {
  const actions = useCardActions();
  // Going back to null unmounts RunningPairing along with its polls and its clock, so the next
  // code starts with fresh state.
  const [issued, setIssued] = useState<IssuedCode | null>(null);
  return (
    <Modal title={title} width={520} onClose={onClose}>
      <div className="grid grid-cols-1 gap-3">
        {notice}
        {actions.refusal && <Alert>{actions.refusal}</Alert>}
        {issued ? (
          <RunningPairing
            issued={issued}
            way={way}
            actions={actions}
            onDropped={() => setIssued(null)}
            onPaired={onClose}
          />
        ) : (
          <form
            className="grid grid-cols-1 gap-3"
            onSubmit={(event) => {
              // Without this the browser would submit the form itself and load the page anew.
              event.preventDefault();
              // The code is set only if the request succeeds; after a refusal the form stays, with
              // its fields still mounted.
              void actions.run('issue', () => way.issue().then(setIssued));
            }}
          >
            {children}
            <WifiAdvice />
            <Button type="submit" size="touch" variant="primary" loading={actions.busy} disabled={!ready}>
              {translate('Générer le code')}
            </Button>
          </form>
        )}
      </div>
    </Modal>
  );
}

/** Lives as long as its code: no answer about an earlier one can reach it. */
function RunningPairing({
  issued,
  way,
  actions,
  onDropped,
  onPaired,
}: {
  issued: IssuedCode;
  way: PairingWay;
  actions: CardActions;
  onDropped: () => void;
  onPaired: () => void;
}) {
  const { pairing, now, confirm } = usePairing(issued, way, onPaired);
  switch (pairing.step) {
    case 'paired':
      // Nothing to draw: the effect in usePairing shows the toast and closes the dialog.
      return null;
    case 'code':
      return (
        <>
          <LiveCode issued={issued} now={now} instruction={way.instruction} {...pairing} />
          <Button
            size="touch"
            variant="ghost"
            {...actions.button('cancel', () => way.cancel().then(onDropped))}
          >
            {translate('Annuler le code')}
          </Button>
        </>
      );
    case 'pending': {
      const { screenId, pairIp, verifyNumber } = pairing.screen;
      // This is the number the person compares with the one on the device before confirming. A
      // missing number shows as "?", while 0 is kept, because `??` replaces just null and
      // undefined.
      const n = String(verifyNumber ?? '?');
      return (
        <>
          <p>{way.waiting({ ip: pairIp ?? '?', n })}</p>
          <p className="numeric rounded-panel bg-counter p-4 text-center font-bold text-[4rem] leading-none">
            {n}
          </p>
          <ButtonRow>
            <Button
              size="touch"
              variant="primary"
              className="grow"
              {...actions.button('confirm', () => confirm(screenId))}
            >
              {translate('Confirmer')}
            </Button>
            <Button
              size="touch"
              variant="danger"
              {...actions.button('refuse', () => way.refuse(screenId).then(onDropped), way.refused)}
            >
              {translate('Refuser')}
            </Button>
          </ButtonRow>
        </>
      );
    }
    // The ends of a code: locked, expired, gone or replaced. Each offers a new code by dropping
    // this one. The refused addresses are listed for a locked code alone, and only if the way asks
    // for it.
    default:
      return (
        <>
          <Alert tone={pairing.step === 'locked' ? 'bad' : 'warn'}>
            <p>{translate(END_TEXTS[pairing.step])}</p>
            {pairing.step === 'locked' && way.namesIntruders && (
              <LeftToRight>{pairing.failedIps.join(', ')}</LeftToRight>
            )}
          </Alert>
          <Button size="touch" variant="primary" onClick={onDropped}>
            {translate('Nouveau code')}
          </Button>
        </>
      );
  }
}

/** The device may be confirmed here or in another window, and be heard of both ways: it is greeted once. */
function usePairing(issued: IssuedCode, way: PairingWay, onPaired: () => void) {
  const toast = useToast();
  const { data: pairings, reload } = useApiData(way.poll);
  // Date.now is passed uncalled, so React calls it once for the first render and not on each one.
  const [now, setNow] = useState(Date.now);
  const [confirmed, setConfirmed] = useState(false);
  usePoll(reload, PAIRING_POLL_MS);
  // The clock ticks each second apart from the poll, so the countdown keeps moving between two
  // answers, and pairingStep is given the current time each time.
  usePoll(() => setNow(Date.now()), 1000);

  const pairing = pairingStep(issued, pairings, now);
  // Either source is enough: the confirmation sent from this dialog, or a poll that reports the
  // device as paired.
  const paired = confirmed || pairing.step === 'paired';
  // Reads the latest `way` and `onPaired` without making them dependencies. The clock renders this
  // hook every second, and a caller that passes a new function each time would otherwise set off
  // the greeting again.
  const greet = useEffectEvent(() => {
    toast(way.paired);
    onPaired();
  });
  // Runs when `paired` turns true. If the confirmation here comes first and the poll agrees later,
  // the value stays true, so there is no second toast.
  useEffect(() => {
    if (paired) greet();
  }, [paired]);

  return {
    pairing,
    now,
    // A rejected request leaves `confirmed` false and passes on to the caller's action, so the
    // device stays on its pending step.
    confirm: (screenId: string) => way.confirm(screenId).then(() => setConfirmed(true)),
  };
}
