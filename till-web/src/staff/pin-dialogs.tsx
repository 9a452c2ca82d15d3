/*
 * Changes PINs in two dialogs: one for a person's own PIN, one for a manager who resets somebody
 * else's. Both hold the new PIN and its confirmation through `useNewPin`, check them with
 * `checkNewPin` before a request goes out, and share their fields and foot. They differ in the
 * proof they ask for: the current PIN in the first, the manager's own PIN and code in the second,
 * and there just for an account with rights. Refusals, from the check or from the engine, appear
 * in the foot.
 */
import { PIN_FORMAT } from '@kavru/domain/staff/pin-format';
import { useId, useState } from 'react';
import { tillApi } from '../api/calls/till-api.ts';
import type { StaffMember } from '../api/records/session.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { Modal } from '../ui/dialogs/dialogs.tsx';
import { Field } from '../ui/forms/fields.tsx';
import { Alert } from '../ui/notices.tsx';
import { assertNoFault, InputProblem } from '../ui/sending/input-problem.ts';
import { useRepeatableRequest } from '../ui/sending/repeatable-request.ts';
import { type SubmitState, useSubmit } from '../ui/sending/use-submit.ts';
import { CodeInput, PinInput } from './credential-fields.tsx';

/**
 * `pin` is the new PIN and `pin2` its repetition. They are kept apart and compared on submit, so a
 * mismatch is not reported while the second is still being typed.
 */
export interface NewPin {
  pin: string;
  pin2: string;
  setPin: (pin: string) => void;
  setPin2: (pin: string) => void;
}

/**
 * The state lives in the dialog and not in the fields, because the dialog's submit has to read it.
 */
export function useNewPin(): NewPin {
  const [pin, setPin] = useState('');
  const [pin2, setPin2] = useState('');
  return { pin, pin2, setPin, setPin2 };
}

/** A new PIN, typed twice. */
export function NewPinFields({ pin, pin2, setPin, setPin2, labelNew }: NewPin & { labelNew: string }) {
  return (
    <div className="grid grid-cols-2 items-start gap-3">
      <Field label={labelNew} hint={translate('4 à 8 chiffres.')}>
        <PinInput value={pin} onChange={setPin} autoComplete="new-password" />
      </Field>
      <Field label={translate('Confirmer le PIN')}>
        <PinInput value={pin2} onChange={setPin2} autoComplete="new-password" />
      </Field>
    </div>
  );
}

/** What is wrong with a new PIN and its confirmation; `null` when both will do. */
export function checkNewPin(pin: string, confirmation: string): string | null {
  // The format comes first, so two equal but short entries such as '123' and '123' are refused
  // too, and a mismatch is reported just for a well-formed PIN.
  if (!PIN_FORMAT.test(pin)) return translate('Le code PIN doit comporter 4 à 8 chiffres.');
  return pin === confirmation ? null : translate('Les deux codes PIN ne correspondent pas.');
}

export function ChangeOwnPinDialog({ onClose }: { onClose: () => void }) {
  // Ties the button in the modal's foot to the form, which it stands outside of. With the id
  // missing on either side the button would submit nothing.
  const formId = useId();
  const [current, setCurrent] = useState('');
  const newPin = useNewPin();
  const request = useRepeatableRequest();

  const form = useSubmit(
    async () => {
      // One fault at a time, the current PIN first: with that field empty and '12' as the new PIN,
      // the person is asked for the current PIN and hears of the length on the next try.
      assertNoFault(
        current ? checkNewPin(newPin.pin, newPin.pin2) : translate('Saisissez votre code PIN actuel.'),
      );
      // The first callback sends the change under a request id. The second leaves it at that when
      // `isSame` is true, and otherwise sends the present entries in a new call without an id.
      await request.send(
        (requestId) => tillApi.changeOwnPin(current, newPin.pin, requestId),
        (_, { isSame }) => (isSame ? undefined : tillApi.changeOwnPin(current, newPin.pin)),
      );
    },
    {
      success: translate('Votre code PIN a été changé, sur toutes les caisses du magasin.'),
      onDone: onClose,
    },
  );

  return (
    <Modal
      title={translate('Changer mon code PIN')}
      onClose={onClose}
      footer={<PinFoot formId={formId} form={form} onCancel={onClose} action={translate('Changer le PIN')} />}
    >
      <form id={formId} onSubmit={form.submit} className="grid gap-4">
        <Field label={translate('Code PIN actuel')}>
          <PinInput value={current} onChange={setCurrent} autoComplete="current-password" autoFocus />
        </Field>
        <NewPinFields {...newPin} labelNew={translate('Nouveau code PIN')} />
      </form>
    </Modal>
  );
}

/**
 * The part of a staff record that the dialog needs: the id for the call, the name for the texts,
 * and the role fields for `isPrivileged`.
 */
export type StaffPinTarget = Pick<StaffMember, 'staffId' | 'displayName' | 'role' | 'roleId' | 'roleDeleted'>;

/** A manager gives a new PIN to somebody who forgot theirs. */
export function ResetStaffPinDialog({
  staff,
  onClose,
  onDone,
}: {
  staff: StaffPinTarget;
  onClose: () => void;
  onDone: () => void;
}) {
  const formId = useId();
  const newPin = useNewPin();
  const [actorPin, setActorPin] = useState('');
  const [actorTotpCode, setActorTotpCode] = useState('');
  // Decides three things that must agree: whether the confirmation fields are drawn, whether they
  // are required, and whether they are sent. If they were required but not drawn, the form could
  // not be submitted.
  const confirming = isPrivileged(staff);

  const form = useSubmit(
    async () => {
      assertNoFault(checkNewPin(newPin.pin, newPin.pin2));
      // Tests just that both are filled in; whether they are right is for the engine to say.
      // Throwing here keeps the request from being sent.
      if (confirming && !(actorPin && actorTotpCode))
        throw new InputProblem(translate("Confirmez avec votre code PIN et votre code d'authentification."));
      // Spreading `false` adds no keys, so the body for a plain cashier is `newPin` alone. For an
      // admin it also has `actorPin` and `actorTotpCode`.
      await tillApi.resetStaffPin(staff.staffId, {
        newPin: newPin.pin,
        ...(confirming && { actorPin, actorTotpCode }),
      });
    },
    {
      success: translate('Nouveau code PIN enregistré pour {name}.', { name: staff.displayName }),
      onDone,
      // The new PIN, its confirmation and the manager's PIN stay in their fields, so a retry may
      // need no more than a fresh code.
      onRefused: () => {
        // A code counts once, and the next one is shown by now.
        setActorTotpCode('');
        return undefined;
      },
    },
  );

  return (
    <Modal
      title={translate('Nouveau code PIN pour {name}', { name: staff.displayName })}
      onClose={onClose}
      footer={
        <PinFoot
          formId={formId}
          form={form}
          onCancel={onClose}
          action={translate('Enregistrer le nouveau PIN')}
        />
      }
    >
      <form id={formId} onSubmit={form.submit} className="grid gap-4">
        <p className="text-ink-soft text-sm">
          {translate(
            "L'ancien code cesse de fonctionner sur toutes les caisses, le verrouillage éventuel est levé et ses sessions ouvertes sont fermées. Communiquez le nouveau code en personne. L'action est enregistrée dans le journal d'audit.",
          )}
        </p>
        <NewPinFields {...newPin} labelNew={translate('Nouveau code PIN')} />
        {confirming && (
          <fieldset className="rounded-key border border-line px-3 pb-3">
            <legend className="px-1 font-semibold text-sm">{translate('Confirmez votre identité')}</legend>
            <div className="grid items-end gap-3 sm:grid-cols-2">
              <Field label={translate('Votre code PIN')}>
                <PinInput value={actorPin} onChange={setActorPin} autoComplete="current-password" />
              </Field>
              <Field label={translate("Votre code d'authentification")}>
                <CodeInput value={actorTotpCode} onChange={setActorTotpCode} />
              </Field>
            </div>
          </fieldset>
        )}
      </form>
    </Modal>
  );
}

/** Whoever may do more than a cashier. The engine decides; a confirmation that it did not need does no harm. */
function isPrivileged(staff: StaffPinTarget): boolean {
  // An admin or owner counts whatever the other fields say. A cashier counts with a custom role
  // that still exists: with a `roleId` the answer is true, with the same `roleId` and
  // `roleDeleted` set it is false, and without a `roleId` it is false.
  return staff.role !== 'cashier' || (staff.roleId !== undefined && !staff.roleDeleted);
}

/** What stands in the foot of both dialogs. */
function PinFoot({
  formId,
  form,
  onCancel,
  action,
}: {
  /**
   * Must be the `id` of the form drawn in the modal's body.
   */
  formId: string;
  form: SubmitState;
  onCancel: () => void;
  action: string;
}) {
  // The submit button has no click handler: through `form` it triggers the form's own `onSubmit`,
  // the same path that Enter in a field takes.
  return (
    <>
      {form.refusal && <Alert className="w-full">{form.refusal}</Alert>}
      <Button size="touch" variant="ghost" onClick={onCancel}>
        {translate('Annuler')}
      </Button>
      <Button type="submit" form={formId} variant="primary" size="touch" loading={form.busy}>
        {action}
      </Button>
    </>
  );
}
