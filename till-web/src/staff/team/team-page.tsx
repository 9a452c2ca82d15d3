/*
 * Shows the staff as a table, with the shop's own roles and the backups below it. Two reads feed
 * the page: the staff list and the catalogue of permissions, which the rows, the drawer and the
 * access dialog share. A row only reports which action was chosen; the page stores it together
 * with the member, and `AccountDialog` turns that pair into the matching dialog. The list is never
 * patched here: the drawer and the dialogs that take `onChanged` get `reload`, which reads it
 * again.
 */
import { IconUserPlus, IconUsers } from '@tabler/icons-react';
import { useState } from 'react';
import { useApiData } from '../../api/api-data.ts';
import { tillApi } from '../../api/calls/till-api.ts';
import type { PermissionsAnswer, StaffMember } from '../../api/records/session.ts';
import { BackupCard } from '../../backups/backups-card.tsx';
import { translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { Card, PageHeader, SectionHeader } from '../../ui/headers.tsx';
import { Table, TableHeaderCell } from '../../ui/lists/table.tsx';
import { LoadState } from '../../ui/load-state.tsx';
import { EmptyState } from '../../ui/notices.tsx';
import { ChangeOwnPinDialog, ResetStaffPinDialog } from '../pin-dialogs.tsx';
import { StaffAccessDialog } from './access-dialog.tsx';
import { AccountSwitchDialog, SecondFactorResetDialog } from './account-dialogs.tsx';
import { type AccountAction, MemberRow } from './member-row.tsx';
import { AddStaffDrawer } from './new-member.tsx';
import { roleDescription } from './role-texts.ts';

/** Who works in the shop, and what each of them may do. */
export default function TeamPage() {
  const { data: members, error, reload } = useApiData(tillApi.staff);
  // Only the data is taken, so the staff table does not wait for the catalogue. Until it arrives
  // the rows and dialogs receive undefined, and the card of custom roles is left out.
  const { data: catalogue } = useApiData(tillApi.permissions);
  const [adding, setAdding] = useState(false);
  // Action and member are kept in one value, so a dialog cannot open with one of them missing. The
  // member is the record as it stood when the row was used; a later reload of the list does not
  // replace it here.
  const [opened, setOpened] = useState<{ action: AccountAction; member: StaffMember } | null>(null);

  return (
    <>
      <PageHeader
        title={translate('Équipe')}
        sub={translate('Chaque personne a son propre code PIN : les ventes et actions lui sont attribuées.')}
        actions={
          <Button variant="primary" size="touch" onClick={() => setAdding(true)}>
            <IconUserPlus aria-hidden size={20} />
            {translate('Ajouter un membre')}
          </Button>
        }
      />
      <div className="grid gap-4">
        <Card className="p-0">
          {error !== undefined || !members ? (
            <LoadState data={members} error={error} className="m-3" />
          ) : members.length === 0 ? (
            <EmptyState icon={<IconUsers size={28} />} title={translate('Aucun membre')} />
          ) : (
            <Table>
              <TeamHead />
              <tbody>
                {members.map((member) => (
                  <MemberRow
                    key={member.staffId}
                    member={member}
                    catalogue={catalogue}
                    onAction={(action) => setOpened({ action, member })}
                  />
                ))}
              </tbody>
            </Table>
          )}
        </Card>
        {catalogue && <CustomRolesCard catalogue={catalogue} />}
        <BackupCard />
      </div>
      {adding && <AddStaffDrawer catalogue={catalogue} onClose={() => setAdding(false)} onChanged={reload} />}
      {opened && (
        <AccountDialog {...opened} catalogue={catalogue} onClose={() => setOpened(null)} onChanged={reload} />
      )}
    </>
  );
}

/**
 * The columns must stay in step with the cells that `MemberRow` draws. The last heading is there
 * for screen readers only, since the buttons below it need no visible title.
 */
function TeamHead() {
  return (
    <thead>
      <tr>
        <TableHeaderCell>{translate('Nom')}</TableHeaderCell>
        <TableHeaderCell secondary>{translate('Rôle')}</TableHeaderCell>
        <TableHeaderCell secondary>{translate('Double auth.')}</TableHeaderCell>
        <TableHeaderCell secondary>{translate('Statut')}</TableHeaderCell>
        <TableHeaderCell right>
          <span className="sr-only">{translate('Actions')}</span>
        </TableHeaderCell>
      </tr>
    </thead>
  );
}

/**
 * `action` and `catalogue` are taken out of the props first, so that `dialog` holds just the
 * member and the two callbacks and can be spread into the dialogs that need all three. An action
 * without a case here would open nothing.
 */
function AccountDialog({
  action,
  catalogue,
  ...dialog
}: {
  action: AccountAction;
  member: StaffMember;
  catalogue: PermissionsAnswer | undefined;
  onClose: () => void;
  onChanged: () => void;
}) {
  const { member, onClose, onChanged } = dialog;
  switch (action) {
    case 'own-pin':
      return <ChangeOwnPinDialog onClose={onClose} />;
    case 'new-pin':
      return (
        <ResetStaffPinDialog
          staff={member}
          onClose={onClose}
          onDone={() => {
            // This dialog reports success through a single callback, so closing it and reading the
            // list again are joined here.
            onClose();
            onChanged();
          }}
        />
      );
    case 'switch':
      return <AccountSwitchDialog {...dialog} />;
    case 'access':
      return <StaffAccessDialog {...dialog} catalogue={catalogue} />;
    case 'second-factor':
      return <SecondFactorResetDialog {...dialog} />;
  }
}

function CustomRolesCard({ catalogue }: { catalogue: PermissionsAnswer }) {
  // Roles with another status are left out of the list, but `roleDescription` still gets the whole
  // catalogue. If no active role remains, the card disappears along with its heading.
  const roles = catalogue.roles.filter(({ status }) => status === 'active');
  if (roles.length === 0) return null;
  return (
    <Card>
      <SectionHeader
        title={translate('Rôles personnalisés')}
        sub={translate(
          'Créés et modifiés par le propriétaire sur le tableau de bord en ligne. Cette caisse applique la dernière version reçue, même sans internet.',
        )}
      />
      <ul className="grid gap-3">
        {roles.map(({ roleId, name, permissions }) => (
          <li key={roleId}>
            <bdi className="font-semibold">{name}</bdi>
            <p className="text-ink-soft text-sm">{roleDescription(permissions, catalogue)}</p>
          </li>
        ))}
      </ul>
    </Card>
  );
}
