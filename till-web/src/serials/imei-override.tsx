import { IMEI_REASON_MAX } from '@kavru/domain/input-limits';
import { type ReactNode, useEffect, useId, useRef, useState } from 'react';
import type { ImeiOverride } from '../api/records/stock.ts';
import { ApiError } from '../api/request.ts';
import { sessionHas, useSession } from '../api/session.ts';
import { translate } from '../language/translate.ts';
import { ApprovalDialog } from '../staff/approval-dialog.tsx';
import { Modal } from '../ui/dialogs/dialogs.tsx';
import { Field, Input } from '../ui/forms/fields.tsx';
import { FormFooter } from '../ui/forms/form-footer.tsx';
import { Alert } from '../ui/notices.tsx';
import { useActions } from '../ui/sending/use-actions.ts';
import { SerialChips } from './serial-chips.tsx';

interface FailingImei {
  productId: string;
  serial: string;
}

interface Question {
  serials: readonly FailingImei[];
  onAccept: (override: ImeiOverride) => Promise<void>;
  onCancel: () => void;
}

export interface ImeiOverrideRunner {
  /** Gives the operation's result, or nothing when whoever was asked for a reason gave up. */
  run: <Result>(operation: (override?: ImeiOverride) => Promise<Result>) => Promise<Result | undefined>;
  /** To be drawn outside the form. */
  dialog: ReactNode;
}

/** An IMEI with a wrong check digit is mostly mistyped, and sometimes genuine: the engine then wants a reason. */
export function useImeiOverride(): ImeiOverrideRunner {
  const { me } = useSession();
  const [question, setQuestion] = useState<Question>();
  const waiting = useRef<() => void>(undefined);
  useEffect(() => () => waiting.current?.(), []);

  const run = <Result,>(operation: (override?: ImeiOverride) => Promise<Result>) =>
    operation().catch((error: unknown) => {
      const serials = failingImeisOf(error);
      if (!serials) throw error;
      return new Promise<Result | undefined>((resolve) => {
        const end: typeof resolve = (result) => {
          setQuestion(undefined);
          resolve(result);
        };
        const onCancel = () => end(undefined);
        waiting.current = onCancel;
        setQuestion({ serials, onCancel, onAccept: (override) => operation(override).then(end) });
      });
    });

  return {
    run,
    dialog: question && <ImeiOverrideDialog {...question} direct={sessionHas(me, 'serial.imei_override')} />,
  };
}

function failingImeisOf(error: unknown): readonly FailingImei[] | undefined {
  const serials = error instanceof ApiError && error.code === 'imei_check_digit' && error.data?.serials;
  return Array.isArray(serials) ? serials : undefined;
}

function ImeiOverrideDialog({ serials, direct, onAccept, onCancel }: Question & { direct: boolean }) {
  const formId = useId();
  const [typed, setTyped] = useState('');
  const [approving, setApproving] = useState(false);
  const { running, refusal, run } = useActions();
  const busy = running !== null;
  const reason = typed.trim();
  const accept = (override: ImeiOverride) => void run('accept', () => onAccept(override));

  return (
    <Modal
      title={translate('IMEI non vérifié')}
      width={480}
      onClose={busy ? undefined : onCancel}
      footer={
        <FormFooter
          form={formId}
          action={direct ? translate("Accepter l'IMEI") : translate('Demander la validation')}
          cancel={translate('Corriger la saisie')}
          ready={reason !== ''}
          busy={busy}
          refusal={refusal}
          onCancel={onCancel}
        />
      }
    >
      <form
        id={formId}
        className="grid gap-4"
        onSubmit={(event) => {
          event.preventDefault();
          if (direct) accept({ reason });
          else setApproving(true);
        }}
      >
        <Alert tone="warn">
          {translate(
            "Le dernier chiffre de cet IMEI ne correspond pas : vérifiez d'abord la saisie. Si c'est bien l'IMEI de l'appareil (certains appareils reconditionnés ou importés), vous pouvez l'accepter avec un motif : il sera marqué « IMEI non vérifié » et l'acceptation est inscrite au journal.",
          )}
        </Alert>
        <SerialChips label={translate('IMEI concernés')} serials={serials.map(({ serial }) => serial)} />
        <Field
          label={translate('Motif')}
          hint={translate(
            'Obligatoire. Par exemple : IMEI vérifié sur la boîte et dans les réglages du téléphone.',
          )}
        >
          <Input
            dir="auto"
            maxLength={IMEI_REASON_MAX}
            value={typed}
            onChange={({ target }) => setTyped(target.value)}
          />
        </Field>
      </form>
      {approving && (
        <ApprovalDialog
          kind="imei_override"
          subject={{ reason, serials }}
          onClose={() => setApproving(false)}
          onApproved={(approvalId) => {
            setApproving(false);
            accept({ reason, approvalId });
          }}
        />
      )}
    </Modal>
  );
}
