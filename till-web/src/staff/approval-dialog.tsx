import { MANAGER_APPROVAL_PERMISSIONS } from '@kavru/domain/staff/approver-permissions';
import type { PermissionKey } from '@kavru/domain/staff/permissions';
import { PIN_MIN_DIGITS } from '@kavru/domain/staff/pin-format';
import { IconShieldCheck } from '@tabler/icons-react';
import { useId, useRef, useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { cafeApi } from '../api/calls/cafe-api.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { CafeRefundRequest } from '../api/records/cafe.ts';
import type {
  Approver,
  ExchangeRequest,
  ManagerApprovalRequest,
  ReturnRequest,
} from '../api/records/returns.ts';
import type { StaffTile } from '../api/records/session.ts';
import { ApiError } from '../api/request.ts';
import { roleGrants, useSession } from '../api/session.ts';
import { markTranslatable, translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { RowButton } from '../ui/buttons/row-button.tsx';
import { Modal } from '../ui/dialogs/dialogs.tsx';
import { Field } from '../ui/forms/fields.tsx';
import { Alert, Loading } from '../ui/notices.tsx';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { CODE_MIN_LENGTH, CodeInput, PinInput } from './credential-fields.tsx';
import { roleText } from './person.tsx';

/** Room for the PIN and the code from the start: the buttons of the managers must not move when one is touched. */
const HEIGHT = 620;

type Subject<Kind> = Extract<ManagerApprovalRequest, { kind: Kind }>['subject'];

/**
 * What a manager is asked to approve. A request must be the very object that is posted afterwards: the approval
 * holds for nothing else.
 */
export type ApprovalSubject =
  | { kind: 'return'; request: ReturnRequest }
  | { kind: 'exchange'; request: ExchangeRequest }
  | { kind: 'cafe_refund'; request: CafeRefundRequest; orderId: string }
  | { kind: 'tip_reversal'; saleId: string }
  | { kind: 'imei_override'; subject: Subject<'imei_override'> }
  | { kind: 'loyalty_redeem'; subject: Subject<'loyalty_redeem'> };

type ApprovalKind = ApprovalSubject['kind'];

/** What an approver must hold, all of it. */
const APPROVAL_KIND_PERMISSIONS: Record<ApprovalKind, readonly PermissionKey[]> = {
  return: ['return.refund'],
  exchange: ['return.refund'],
  cafe_refund: ['return.refund'],
  tip_reversal: ['tip.cancel'],
  ...MANAGER_APPROVAL_PERMISSIONS,
};

const RETURN_NOTICE = markTranslatable(
  'Un retour doit être validé par un gérant ou le propriétaire. Il saisit son code ici ; vous restez connecté.',
);
const NOTICES: Record<ApprovalKind, string> = {
  return: RETURN_NOTICE,
  cafe_refund: RETURN_NOTICE,
  exchange: markTranslatable(
    'Un échange doit être validé par un gérant ou le propriétaire. Il saisit son code ici ; vous restez connecté.',
  ),
  tip_reversal: markTranslatable(
    "L'annulation d'un pourboire doit être validée par un gérant ou le propriétaire. Il saisit son code ici ; vous restez connecté.",
  ),
  imei_override: markTranslatable(
    'Accepter un IMEI dont le dernier chiffre ne correspond pas doit être validé par un gérant ou le propriétaire. Il saisit son code ici ; vous restez connecté.',
  ),
  loyalty_redeem: markTranslatable(
    'Un paiement en points au-delà du seuil doit être validé par un gérant ou le propriétaire. Il saisit son code ici ; vous restez connecté.',
  ),
};

export type ApprovalDialogProps = ApprovalSubject & {
  onClose: () => void;
  /**
   * The approval's id, to be posted with the operation. A tip is cancelled already when this is called: the id is
   * the reversal's, or empty when another till had cancelled it before.
   */
  onApproved: (approvalId: string, approverName: string) => void;
};

/** A manager approves one operation on the cashier's till, and the cashier stays signed in. */
export function ApprovalDialog(props: ApprovalDialogProps) {
  const { kind, onClose, onApproved } = props;
  const { me } = useSession();
  const device = useApiData(() => tillApi.device());
  const approvers = device.data?.staff.filter(
    (person) => person.staffId !== me.staff.staffId && mayApprove(person, kind),
  );

  const [approver, setApprover] = useState<StaffTile>();
  const [pin, setPin] = useState('');
  const [code, setCode] = useState('');
  const pinField = useRef<HTMLInputElement>(null);
  const formId = useId();
  const ready =
    approver !== undefined &&
    pin.length >= PIN_MIN_DIGITS &&
    (!approver.mfaEnrolled || code.length >= CODE_MIN_LENGTH);

  const { busy, refusal, refuse, submit } = useSubmit(
    async () => {
      if (!ready) return false;
      const totpCode = approver.mfaEnrolled ? { totpCode: code } : {};
      const { approvalId, approverName } = await approve(props, {
        approverStaffId: approver.staffId,
        pin,
        ...totpCode,
      });
      onApproved(approvalId, approverName ?? approver.displayName);
    },
    {
      onRefused: () => {
        setPin('');
        setCode('');
        pinField.current?.focus();
        return undefined;
      },
    },
  );

  function choose(person: StaffTile): void {
    refuse(null);
    if (person.staffId === approver?.staffId) return;
    setApprover(person);
    // Digits that one manager began to type would count as a wrong attempt of the other.
    setPin('');
    setCode('');
  }

  return (
    <Modal
      title={translate('Validation par un gérant')}
      onClose={() => !busy && onClose()}
      height={HEIGHT}
      footer={
        <>
          {refusal && <Alert className="w-full">{refusal}</Alert>}
          <Button size="touch" variant="ghost" onClick={onClose} disabled={busy}>
            {translate('Annuler')}
          </Button>
          <Button type="submit" form={formId} variant="primary" size="touch" loading={busy} disabled={!ready}>
            {translate('Valider')}
          </Button>
        </>
      }
    >
      <form id={formId} onSubmit={submit} className="grid gap-4">
        <p className="flex gap-3 text-ink-soft text-sm">
          <IconShieldCheck aria-hidden size={24} className="shrink-0 text-brand-deep" />
          {translate(NOTICES[kind])}
        </p>
        {device.loading && !approvers && <Loading />}
        {approvers?.length === 0 && (
          <Alert tone="warn">{translate('Aucun gérant enregistré sur ce poste.')}</Alert>
        )}
        {approvers && approvers.length > 0 && (
          <ApproverButtons approvers={approvers} chosen={approver} onChoose={choose} />
        )}
        {approver && (
          <Field label={translate('Code PIN du gérant')}>
            <PinInput key={approver.staffId} ref={pinField} value={pin} onChange={setPin} autoFocus />
          </Field>
        )}
        {approver?.mfaEnrolled && (
          <Field
            label={translate("Code de l'application d'authentification")}
            hint={translate('Ou un code de secours.')}
          >
            <CodeInput value={code} onChange={setCode} />
          </Field>
        )}
      </form>
    </Modal>
  );
}

function ApproverButtons({
  approvers,
  chosen,
  onChoose,
}: {
  approvers: readonly StaffTile[];
  chosen: StaffTile | undefined;
  onChoose: (person: StaffTile) => void;
}) {
  return (
    <fieldset>
      <legend className="mb-1 font-semibold text-sm">{translate('Gérant')}</legend>
      <div className="grid gap-2 sm:grid-cols-2">
        {approvers.map((person, place) => (
          <RowButton
            key={person.staffId}
            name={person.displayName}
            sub={roleText(person)}
            // The dialog was opened by somebody who now steps aside: the first thing to do is to choose.
            autoFocus={place === 0 && !chosen}
            aria-pressed={person.staffId === chosen?.staffId}
            onClick={() => onChoose(person)}
          />
        ))}
      </div>
    </fieldset>
  );
}

/** For a custom role the engine names what the account may approve; a built-in role approves by its rights. */
function mayApprove(person: StaffTile, kind: ApprovalKind): boolean {
  return APPROVAL_KIND_PERMISSIONS[kind].every((key) =>
    person.approves ? person.approves.includes(key) : roleGrants(person.role, key),
  );
}

async function approve(
  asked: ApprovalSubject,
  approver: Approver,
): Promise<{ approvalId: string; approverName?: string | null }> {
  switch (asked.kind) {
    case 'return':
      return tillApi.approve({ kind: asked.kind, request: asked.request, ...approver });
    case 'exchange':
      return tillApi.approve({ kind: asked.kind, request: asked.request, ...approver });
    case 'cafe_refund':
      return cafeApi.refundApproval(asked.orderId, { request: asked.request, ...approver });
    case 'imei_override':
      return tillApi.approveManager({ kind: asked.kind, subject: asked.subject, ...approver });
    case 'loyalty_redeem':
      return tillApi.approveManager({ kind: asked.kind, subject: asked.subject, ...approver });
    case 'tip_reversal':
      return { approvalId: await reverseTip(asked.saleId, approver) };
  }
}

/** A tip that another till cancelled meanwhile is cancelled, which is all that was wanted. */
async function reverseTip(
  saleId: string,
  { approverStaffId: staffId, ...credentials }: Approver,
): Promise<string> {
  try {
    return (await tillApi.reverseTip(saleId, { staffId, ...credentials })).reversalId;
  } catch (error) {
    if (isReversedAlready(error)) return '';
    throw error;
  }
}

/** Whether a tip could not be cancelled because it is cancelled. */
export function isReversedAlready(error: unknown): boolean {
  return (
    error instanceof ApiError &&
    error.code === 'tip_reversal_refused' &&
    error.data?.reason === 'already_reversed'
  );
}
