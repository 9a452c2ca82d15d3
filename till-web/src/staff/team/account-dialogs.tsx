/*
 * Asks for confirmation before an account is switched off or on, or its second factor is reset.
 * Both dialogs leave the sending to ConfirmDialog: they hand it a function that returns the
 * promise of the request, and onChanged runs only once that request has succeeded.
 */
import { multiOutletApi } from '../../api/calls/outlet-api.ts';
import { tillApi } from '../../api/calls/till-api.ts';
import type { StaffMember } from '../../api/records/session.ts';
import { translate } from '../../language/translate.ts';
import { ConfirmDialog } from '../../ui/dialogs/confirm-dialog.tsx';

interface AccountDialogProps {
  member: StaffMember;
  onClose: () => void;
  /**
   * Tells the caller that the stored account is now different from the member it passed in.
   */
  onChanged: () => void;
}

/** Switches an account off, or on again. */
export function AccountSwitchDialog({ member, onClose, onChanged }: AccountDialogProps) {
  // The flag is the state before the switch, so it selects the wording and is sent inverted: an
  // active account gets the red "Désactiver" and an update with active false. Role and stores are
  // not part of that update and so are not touched from here.
  const { staffId, displayName: name, active } = member;
  return (
    <ConfirmDialog
      title={translate(active ? 'Désactiver {name}' : 'Réactiver {name}', { name })}
      action={translate(active ? 'account::Désactiver' : 'Réactiver')}
      danger={active}
      success={translate(
        active ? '{name} ne peut plus se connecter.' : '{name} peut de nouveau se connecter.',
        { name },
      )}
      onConfirm={() => multiOutletApi.updateStaff(staffId, { active: !active }).then(onChanged)}
      onClose={onClose}
    >
      {translate(
        active
          ? 'Ce compte ne pourra plus se connecter sur aucune caisse du magasin et ses sessions ouvertes seront fermées. Ses ventes et actions passées restent à son nom. Vous pourrez le réactiver.'
          : 'Ce compte pourra de nouveau se connecter avec son code PIN, sur toutes les caisses du magasin.',
      )}{' '}
      {translate("L'action est enregistrée dans le journal d'audit.")}
    </ConfirmDialog>
  );
}

/**
 * Takes away the second factor of someone who has lost both the telephone and the backup codes.
 * The request carries nothing but the staffId, so the new factor is not set up here.
 */
export function SecondFactorResetDialog({ member, onClose, onChanged }: AccountDialogProps) {
  const { staffId, displayName: name, role } = member;
  return (
    <ConfirmDialog
      title={translate('Réinitialiser la double authentification')}
      action={translate('Réinitialiser')}
      danger
      success={translate('Double authentification réinitialisée pour {name}.', { name })}
      onConfirm={() => tillApi.resetMfa(staffId).then(onChanged)}
      onClose={onClose}
    >
      {translate('À utiliser si {name} a perdu son téléphone et ses codes de secours.', { name })}{' '}
      {translate(
        role === 'cashier'
          ? "Son application d'authentification actuelle cessera de fonctionner."
          : "Son application d'authentification actuelle cessera de fonctionner et il ou elle devra en configurer une nouvelle à sa prochaine connexion.",
      )}{' '}
      {translate("L'action est enregistrée dans le journal d'audit.")}
    </ConfirmDialog>
  );
}
