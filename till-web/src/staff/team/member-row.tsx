/*
 * Draws one account of the staff table and decides which buttons the signed-in person gets for it.
 * The row changes nothing itself: a press only reports the chosen action to the parent through
 * onAction. The session says who is acting, the member says whose row it is, and accountActions
 * weighs the two against each other.
 */
import type { PermissionsAnswer, SessionSummary, StaffMember } from '../../api/records/session.ts';
import { useSession } from '../../api/session.ts';
import { translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { TableCell, TableRow } from '../../ui/lists/table.tsx';
import { Badge } from '../../ui/notices.tsx';
import { needsSecondFactor, staffRoleLabel } from './role-texts.ts';

/**
 * A new action needs a label in actionLabel as well as a place in accountActions.
 */
export type AccountAction = 'own-pin' | 'new-pin' | 'switch' | 'access' | 'second-factor';

/** What the signed-in person is offered for an account, in the order of the buttons. */
export function accountActions(member: StaffMember, acting: SessionSummary['staff']): AccountAction[] {
  // Comes before the other rules, so on their own row people can change their PIN but neither
  // switch themselves off nor alter their own access.
  if (member.staffId === acting.staffId) return ['own-pin'];
  // An owner's PIN and active flag are left to owners. An admin looking at an owner gets "access",
  // plus "second-factor" if that owner has one enrolled; another owner also gets "new-pin" and
  // "switch" in front.
  return [
    ...(member.role !== 'owner' || acting.role === 'owner' ? (['new-pin', 'switch'] as const) : []),
    'access',
    ...(member.mfaEnrolled ? (['second-factor'] as const) : []),
  ];
}

/**
 * The labels are translated at each call, so they follow the current language. The label for
 * "switch" depends on the account: it names what the press will do, not the present state.
 */
function actionLabel(action: AccountAction, { active }: StaffMember): string {
  return {
    'own-pin': translate('Changer mon PIN'),
    'new-pin': translate('Nouveau PIN'),
    switch: translate(active ? 'account::Désactiver' : 'Réactiver'),
    access: translate('Accès'),
    'second-factor': translate('Réinitialiser la double auth.'),
  }[action];
}

/** On a telephone the columns between name and buttons stand below the name. */
export function MemberRow({
  member,
  catalogue,
  onAction,
}: {
  member: StaffMember;
  catalogue: PermissionsAnswer | undefined;
  onAction: (action: AccountAction) => void;
}) {
  const { staff } = useSession().me;
  // Used twice below, in the stack under the name and in a column of its own. The bdi element
  // keeps a Latin role name from upsetting the order of an Arabic line.
  const role = <bdi>{staffRoleLabel(member)}</bdi>;
  const secondFactor = <SecondFactorBadge member={member} catalogue={catalogue} />;
  return (
    <TableRow>
      <TableCell>
        <bdi className="wrap-anywhere font-semibold">{member.displayName}</bdi>{' '}
        {member.staffId === staff.staffId && (
          <span className="text-ink-soft text-xs">{translate('(vous)')}</span>
        )}
        <div className="mt-1 grid justify-items-start gap-1 sm:hidden">
          {role}
          <AccountStatus member={member} />
          <span className="text-ink-soft text-xs">{translate('Double auth.')}</span>
          {secondFactor}
        </div>
      </TableCell>
      <TableCell secondary>{role}</TableCell>
      <TableCell secondary>{secondFactor}</TableCell>
      <TableCell secondary>
        <AccountStatus member={member} />
      </TableCell>
      <TableCell right>
        {/* The three buttons of most rows stand side by side before the other columns get their room. */}
        <div className="flex flex-wrap justify-end gap-1 max-sm:flex-col min-[1200px]:min-w-77">
          {accountActions(member, staff).map((action) => (
            <Button key={action} size="sm" wrap onClick={() => onAction(action)}>
              {actionLabel(action, member)}
            </Button>
          ))}
        </div>
      </TableCell>
    </TableRow>
  );
}

/**
 * An enrolled factor wins over the role's demands. Otherwise the badge warns if the role requires
 * one at sign-in. Without the catalogue a custom role cannot be looked up, so its holder shows as
 * plainly not activated until the catalogue is there.
 */
function SecondFactorBadge({
  member,
  catalogue,
}: {
  member: StaffMember;
  catalogue: PermissionsAnswer | undefined;
}) {
  if (member.mfaEnrolled) {
    return (
      <Badge tone="ok" dot>
        {translate('Activée')}
      </Badge>
    );
  }
  return needsSecondFactor(member, catalogue) ? (
    <Badge tone="warn">{translate('À activer à la connexion')}</Badge>
  ) : (
    <Badge>{translate('Non activée')}</Badge>
  );
}

/**
 * A null outletIds means every store and shows no count. A list shows its length, so two ids give
 * "2 magasin(s)".
 */
function AccountStatus({ member: { active, outletIds } }: { member: StaffMember }) {
  return (
    <span className="flex flex-wrap items-center gap-x-2 gap-y-1">
      <Badge tone={active ? 'ok' : 'neutral'} dot={active}>
        {translate(active ? 'Actif' : 'Désactivé')}
      </Badge>
      {outletIds && (
        <span className="text-ink-soft text-xs">{translate('{n} magasin(s)', { n: outletIds.length })}</span>
      )}
    </span>
  );
}
