/*
 * Shows the option groups of the café menu in a drawer, with one form below the list to change a
 * group or make a new one. A single piece of state says which form is open, if any; the list marks
 * the matching row and the add button gives way to the form. The groups come from the caller's
 * menu and are not copied, so a saved change appears once the caller passes a new menu.
 */
import { useState } from 'react';
import type { MenuGroup } from '../api/records/cafe.ts';
import { activeOptions } from '../basket/options.ts';
import { formatSignedMoney, isZeroDecimal } from '../format/money.ts';
import { localizedName, translate } from '../language/translate.ts';
import { AddButton } from '../ui/buttons/icon-button.tsx';
import { Drawer } from '../ui/dialogs/dialogs.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { ActiveBadge, EmptyState } from '../ui/notices.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { groupRuleText } from './choices/group-rule.ts';
import { CloudManagedFieldset } from './cloud-managed-fieldset.tsx';
import type { MenuEditorProps } from './menu-form.tsx';
import { OptionGroupForm } from './option-group-form.tsx';

/**
 * The drawer's onClose is split off from the other props because the form gets one of its own,
 * which closes just the form and leaves the drawer open.
 */
export function OptionGroupsDrawer({ onClose, ...editor }: MenuEditorProps) {
  const { groups } = editor.menu;
  // Three cases: null when no form is open, {} for a new group, and { group } for a stored one.
  const [editing, setEditing] = useState<{ group?: MenuGroup } | null>(null);
  // The form's key is the group's id, so picking another row remounts it with a fresh draft;
  // without it, the values typed for the first group would stay under the second. The empty notice
  // shows only when there are no groups and no form is open.
  return (
    <Drawer
      width={640}
      title={translate('Options')}
      sub={translate(
        'Groupes de choix proposés en caisse (sucre, lait, suppléments…), liés aux produits dans leur fiche.',
      )}
      onClose={onClose}
    >
      <CloudManagedFieldset>
        {groups.length > 0 && (
          <Groups
            groups={groups}
            openId={editing?.group?.groupId}
            onOpen={(group) => setEditing({ group })}
          />
        )}
        {groups.length === 0 && !editing && (
          <EmptyState
            title={translate("Aucun groupe d'options")}
            sub={translate('Créez un groupe, puis liez-le aux produits dans leur fiche (section « Café »).')}
          />
        )}
        {editing ? (
          <OptionGroupForm
            key={editing.group?.groupId}
            group={editing.group}
            {...editor}
            onClose={() => setEditing(null)}
          />
        ) : (
          <AddButton variant="primary" size="touch" className="mt-4 w-full" onClick={() => setEditing({})}>
            {translate("Nouveau groupe d'options")}
          </AddButton>
        )}
      </CloudManagedFieldset>
    </Drawer>
  );
}

function Groups({
  groups,
  openId,
  onOpen,
}: {
  groups: readonly MenuGroup[];
  /**
   * Undefined when no form is open or the group is new, so no row is marked then.
   */
  openId: string | undefined;
  /**
   * Gets the whole group, as the form fills its draft from it.
   */
  onOpen: (group: MenuGroup) => void;
}) {
  // The comma is written before each option but the first, so none trails at the end. A supplement
  // is shown only when it is not zero. Names stand in bdi and amounts in LeftToRight, so that
  // Arabic and Latin text side by side keep their order.
  return (
    <Table>
      <thead>
        <tr>
          <TableHeaderCell>{translate('Nom')}</TableHeaderCell>
          <TableHeaderCell>{translate('Choix')}</TableHeaderCell>
          <TableHeaderCell secondary>{translate('Options')}</TableHeaderCell>
          <TableHeaderCell>{translate('Statut')}</TableHeaderCell>
        </tr>
      </thead>
      <tbody>
        {groups.map((group) => (
          <TableRow
            key={group.groupId}
            label={localizedName(group)}
            active={group.groupId === openId}
            onClick={() => onOpen(group)}
          >
            <TableCell className="font-semibold">
              <bdi>{localizedName(group)}</bdi>
            </TableCell>
            <TableCell>{groupRuleText(group)}</TableCell>
            <TableCell secondary>
              {activeOptions(group).map((option, place) => (
                <span key={option.optionId}>
                  {place > 0 && ', '}
                  <bdi>{localizedName(option)}</bdi>
                  {!isZeroDecimal(option.priceDelta) && (
                    <>
                      {' '}
                      <LeftToRight>{formatSignedMoney(option.priceDelta)}</LeftToRight>
                    </>
                  )}
                </span>
              ))}
            </TableCell>
            <TableCell>
              <ActiveBadge active={group.active} />
            </TableCell>
          </TableRow>
        ))}
      </tbody>
    </Table>
  );
}
