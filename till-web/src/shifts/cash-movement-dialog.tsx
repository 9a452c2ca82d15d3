/*
 * Records money that enters or leaves the drawer outside of sales, and makes sure that a repeated
 * attempt does not book it twice. The dialog turns the typed text into an amount and hands it,
 * with the note and the chosen account, to `record`, which posts it under a movement id. An answer
 * that matches the form closes the dialog. One that describes an earlier booking replaces the form
 * with a notice instead. The account list is an extra: the movement can be sent without it.
 */
import { useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { expensesApi } from '../api/calls/expenses-api.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { CashMovementKind } from '../api/records/shift.ts';
import { formatShortDateTime } from '../format/dates.ts';
import { inOneLine } from '../format/in-one-line.ts';
import { amountWithUnit, currencyUnit, useLocale } from '../format/locale.ts';
import { isZeroDecimal } from '../format/money.ts';
import { readPrice } from '../format/typed-values.ts';
import { markTranslatable, translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { Modal } from '../ui/dialogs/dialogs.tsx';
import { ActionForm } from '../ui/forms/action-form.tsx';
import { Field, Input, Select } from '../ui/forms/fields.tsx';
import { Alert } from '../ui/notices.tsx';
import { recordedEarlier } from '../ui/sending/recorded-earlier.ts';
import { unansweredIds, useRequestWithId } from '../ui/sending/request-with-id.ts';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { CashField } from './cash-field.tsx';
import { useClosedMeanwhile } from './closed-meanwhile.ts';

/** Why money enters or leaves the drawer besides sales, in the order of the buttons. */
export const CASH_MOVEMENT_KINDS: readonly { kind: CashMovementKind; label: string; hint: string }[] = [
  {
    kind: 'paid_in',
    label: markTranslatable("Entrée d'espèces"),
    hint: markTranslatable('Ajout au tiroir (appoint de monnaie…)'),
  },
  {
    kind: 'paid_out',
    label: markTranslatable("Sortie d'espèces"),
    hint: markTranslatable('Dépense payée depuis le tiroir'),
  },
  {
    kind: 'cash_drop',
    label: markTranslatable('Dépôt au coffre'),
    hint: markTranslatable('Retrait vers le coffre en cours de journée'),
  },
];

/** The other end of a movement. What is paid out has none: an expense has a page of its own. */
const ACCOUNT_TEXTS = {
  cash_drop: {
    label: markTranslatable('Déposé dans'),
    hint: markTranslatable('Le solde de ce compte augmente du montant retiré du tiroir.'),
  },
  paid_in: {
    label: markTranslatable('Pris dans'),
    hint: markTranslatable('Le solde de ce compte diminue du montant mis dans le tiroir.'),
  },
};

/**
 * Has two faces: the form, and the notice about a movement that was already booked. Typed text
 * stays as it is in state and is read anew on each render, so '200,' remains in the field while
 * '200' is what gets sent.
 */
export function CashMovementDialog({ kind, onClose }: { kind: CashMovementKind; onClose: () => void }) {
  const { scale } = useLocale();
  // The `!` needs an entry in `CASH_MOVEMENT_KINDS` for the kind passed in; a kind without one
  // throws here while drawing.
  const label = translate(CASH_MOVEMENT_KINDS.find((one) => one.kind === kind)!.label);
  const account = useMoneyAccount(kind);
  const [typed, setTyped] = useState('');
  const [note, setNote] = useState('');
  const amount = readPrice(typed, scale);
  // An unreadable amount is null, and a zero such as '0,00' moves nothing, so neither can be sent.
  // The note is compared after trimming: spaces alone are no reason.
  const ready = amount !== null && !isZeroDecimal(amount) && note.trim() !== '';

  const { record, earlier } = useRecordedOnce(kind);
  // `ready` is asked again inside the action, which also tells TypeScript that `amount` is not
  // null. The `false` of `record` has to keep `onDone` from running, or the dialog would close
  // before its notice is read.
  const movement = useSubmit(async () => ready && record(amount, note.trim(), account.chosen), {
    success: translate('{label} enregistrée', { label }),
    onDone: onClose,
    onRefused: useClosedMeanwhile(),
  });

  // This return stands below all the hooks, so that they run in the same order whichever face is
  // drawn.
  if (earlier) {
    return (
      <Modal title={label} width={400} onClose={onClose}>
        <Alert>{earlier}</Alert>
        <Button size="xl" className="mt-4 w-full" onClick={onClose}>
          {translate('Fermer')}
        </Button>
      </Modal>
    );
  }

  // Closing is ignored while a request is under way, so its outcome still finds the dialog there.
  return (
    <Modal title={label} width={400} onClose={() => !movement.busy && onClose()}>
      <ActionForm action={translate('Enregistrer')} ready={ready} {...movement}>
        <CashField
          label={translate('Montant ({currency})', { currency: currencyUnit() })}
          autoFocus
          value={typed}
          onChange={setTyped}
        />
        <Field label={translate('Motif')}>
          <Input
            dir={note ? 'auto' : undefined}
            autoComplete="off"
            placeholder={kind === 'paid_out' ? translate('Achat de sacs, livraison…') : undefined}
            value={note}
            onChange={(event) => setNote(event.target.value)}
          />
        </Field>
        {kind === 'paid_out' ? (
          <p className="text-ink-soft text-sm">
            {translate(
              'Pour une dépense (loyer, électricité…), utilisez plutôt « Dépenses et comptes » : elle apparaîtra dans le résultat.',
            )}
          </p>
        ) : (
          account.offered.length > 0 && (
            <Field label={translate(ACCOUNT_TEXTS[kind].label)} hint={translate(ACCOUNT_TEXTS[kind].hint)}>
              <Select value={account.chosen} onChange={(event) => account.choose(event.target.value)}>
                <option value="">{translate('Aucun compte')}</option>
                {account.offered.map(({ accountId, name, balance }) => (
                  <option key={accountId} value={accountId}>
                    {`${name} — ${amountWithUnit(balance)}`}
                  </option>
                ))}
              </Select>
            </Field>
          )
        )}
      </ActionForm>
    </Modal>
  );
}

/**
 * Who got no answer tries again, here or in a dialog opened anew, and the movement is booked once. Where that may not
 * be what they meant, `record` answers false and `earlier` says what stands in the books.
 */
function useRecordedOnce(kind: CashMovementKind) {
  // The kind is part of the subject, so an unanswered deposit to the safe is not looked up when
  // money is being paid in.
  const subject = `cash-movement:${kind}`;
  const repeated = useRequestWithId(['movementId'], subject);
  // Taken once, when the dialog is first drawn; later renders keep it. It is the moment that
  // `record` compares bookings with.
  const [openedAt] = useState(() => new Date().toISOString());
  // Without one, only a clock that was set back makes a movement older than its dialog.
  const [mayBeBooked] = useState(() => unansweredIds(subject) !== null);
  const [earlier, setEarlier] = useState<string | null>(null);

  // Resolves to true when the booking is the one on screen, and to false when `earlier` has been
  // filled instead.
  async function record(amount: string, note: string, accountId: string): Promise<boolean> {
    const { movementId } = repeated.ids();
    // Changed by `onRecorded` while `send` is awaited, so it may only be read after that.
    let asShown = true;
    await repeated.send({
      request: { amount, note, accountId },
      post: () => tillApi.cashMovement(kind, amount, note, accountId, movementId),
      // An answer may carry no movement; the opening of the dialog then serves as the time.
      recordedAt: ({ movement }) => movement?.occurredAt ?? openedAt,
      onRecorded({ movement }, beforeChanges) {
        // Both times are ISO texts in UTC, which sort as text in the order of time. With an id
        // unanswered on opening, a movement of 09:55 in a dialog opened at 10:00 is older. Without
        // such an id, the same times prove nothing.
        const isOlder = mayBeBooked && movement !== undefined && movement.occurredAt < openedAt;
        if (!movement || !(beforeChanges || isOlder)) return;
        asShown = false;
        // Taken from the answer and not from the form, whose values may differ by now from what
        // was booked.
        const facts = [
          amountWithUnit(movement.amount),
          movement.note,
          formatShortDateTime(movement.occurredAt),
        ];
        setEarlier(recordedEarlier(inOneLine(facts)));
      },
    });
    return asShown;
  }
  return { record, earlier };
}

/** Accounts that cannot be read, for want of a permission or of an answer, are not offered. */
function useMoneyAccount(kind: CashMovementKind) {
  // A payment out names no account, so nothing is fetched for it.
  const { data } = useApiData(async () => (kind === 'paid_out' ? undefined : expensesApi.accounts()), [kind]);
  const offered = data?.accounts.filter((account) => account.active) ?? [];
  // Undefined means that nobody has chosen yet, '' that somebody chose no account. The `??` below
  // keeps the two apart: with `||`, choosing none would jump back to the safe.
  const [picked, choose] = useState<string>();
  // The first active safe is preselected, and only for a deposit. When money is paid in, the
  // account starts empty.
  const safe = kind === 'cash_drop' ? offered.find((account) => account.kind === 'safe') : undefined;
  /** The empty text for none. */
  const chosen = picked ?? safe?.accountId ?? '';
  return { offered, chosen, choose };
}
