/*
 * Edits a member's role, active flag and stores in one form and sends them as a single update. The
 * member's present values fill the local state once, and nothing reaches the till before the form
 * is submitted. The list of stores comes from a separate status request, and without it the role
 * and the active flag can still be saved. After a successful update the caller is told through
 * onChanged, and onClose is handed on as the step that ends the dialog.
 */
import { useId, useState } from 'react';
import { useApiData } from '../../api/api-data.ts';
import { multiOutletApi, type Outlet } from '../../api/calls/outlet-api.ts';
import type { PermissionsAnswer, StaffMember } from '../../api/records/session.ts';
import { translate } from '../../language/translate.ts';
import { Modal } from '../../ui/dialogs/dialogs.tsx';
import { CheckList } from '../../ui/forms/check-list.tsx';
import { CheckField } from '../../ui/forms/fields.tsx';
import { FormFooter } from '../../ui/forms/form-footer.tsx';
import { Alert, Loading } from '../../ui/notices.tsx';
import { useSubmit } from '../../ui/sending/use-submit.ts';
import { parseRoleChoice, roleChoiceOf } from './role-choice.ts';
import { RoleField } from './role-field.tsx';

/** A member's role, whether they may sign in at all, and in which of the shop's stores. */
export function StaffAccessDialog({
  member,
  catalogue,
  onClose,
  onChanged,
}: {
  member: StaffMember;
  /**
   * Undefined as long as there is no list of roles and permissions; the role field then makes do
   * with the built-in roles.
   */
  catalogue: PermissionsAnswer | undefined;
  onClose: () => void;
  onChanged: () => void;
}) {
  // The footer is drawn outside the form element, so this id is what ties the two together.
  const formId = useId();
  const status = useApiData(multiOutletApi.status);
  const [choice, setChoice] = useState(roleChoiceOf(member));
  const [active, setActive] = useState(member.active);
  // Null stands for every store, while a list names the ones allowed.
  const [everywhere, setEverywhere] = useState(member.outletIds === null);
  // Kept apart from the "everywhere" box, so ticking and unticking that box does not lose the
  // stores chosen before.
  const [outletIds, setOutletIds] = useState<readonly string[]>(member.outletIds ?? []);
  // Empty while the status loads, after an error and when the shop's cloud is out of reach. An
  // empty list also keeps outletIds out of the update, so the stored choice is not overwritten by
  // one nobody could see.
  const outlets: readonly Outlet[] = status.data?.online ? status.data.outlets : [];
  const { role, roleId } = parseRoleChoice(choice);
  const name = member.displayName;

  // The roleId goes along only when the choice differs from the member's present one. Going from
  // "custom:x" to "admin" sends roleId null, which takes the custom role away; changing just the
  // active flag leaves the field out.
  const { busy, refusal, submit } = useSubmit(
    () =>
      multiOutletApi
        .updateStaff(member.staffId, {
          role,
          ...(choice !== roleChoiceOf(member) && { roleId }),
          active,
          ...(outlets.length > 0 && { outletIds: everywhere ? null : outletIds }),
        })
        .then(onChanged),
    { success: translate('Accès de {name} mis à jour sur toutes les caisses.', { name }), onDone: onClose },
  );
  // With stores on offer, an account must be left with at least one. Without them nothing about
  // stores is sent, so there is nothing to hold back.
  const ready = everywhere || outlets.length === 0 || outletIds.length > 0;
  // Needs a known store for this till, hence no warning while the status is missing or offline. An
  // empty choice gives none either, as it cannot be saved anyway.
  const isElsewhereOnly =
    !everywhere && outletIds.length > 0 && status.data?.online && !outletIds.includes(status.data.outletId);

  return (
    <Modal
      title={translate('Accès de {name}', { name })}
      height={620}
      onClose={onClose}
      footer={
        <>
          {isElsewhereOnly && (
            <Alert tone="warn" className="w-full">
              {translate(
                "Le magasin de cette caisse n'est pas coché : ce compte ne pourra plus se connecter ici, et ne se modifiera plus que dans un magasin coché ou sur le tableau de bord en ligne.",
              )}
            </Alert>
          )}
          <FormFooter form={formId} ready={ready} busy={busy} refusal={refusal} onCancel={onClose} />
        </>
      }
    >
      <form id={formId} className="grid gap-3" onSubmit={submit}>
        <RoleField catalogue={catalogue} member={member} value={choice} onChange={setChoice} />
        {member.roleId && member.roleDeleted && (
          <Alert tone="warn">
            {translate(
              "Le rôle « {name} » a été supprimé sur le tableau de bord : ce compte a les droits d'un caissier.",
              {
                name: member.roleName ?? '—',
              },
            )}
          </Alert>
        )}
        <CheckField checked={active} onChange={({ target }) => setActive(target.checked)}>
          {translate('Compte actif')}
        </CheckField>
        <fieldset hidden={status.error !== undefined}>
          <legend className="mb-1 font-semibold text-sm">
            {translate('Magasins où ce compte peut se connecter')}
          </legend>
          {status.loading && <Loading />}
          {status.data?.online === false && (
            <Alert tone="warn">
              {translate('Cloud injoignable : les magasins ne peuvent pas être modifiés maintenant.')}
            </Alert>
          )}
          {outlets.length > 0 && (
            <CheckField checked={everywhere} onChange={({ target }) => setEverywhere(target.checked)}>
              {translate('Tous les magasins')}
            </CheckField>
          )}
          {!everywhere && (
            <CheckList
              className="ps-8"
              choices={outlets.map((outlet) => ({ value: outlet.outletId, label: outlet.name }))}
              values={outletIds}
              onChange={setOutletIds}
            />
          )}
        </fieldset>
      </form>
    </Modal>
  );
}
