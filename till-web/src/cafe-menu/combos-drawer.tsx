/*
 * Shows the formules of the menu in a drawer, with a form below the table for the one being
 * created or changed. The state `editing` decides what is drawn: the table's rows and the button
 * set it, and closing the form clears it. The table draws from the `menu` it is given, so a saved
 * formule appears there once the owner passes a new menu. Table and form sit inside
 * `CloudManagedFieldset`, which disables the form controls while the web manages the menu.
 */
import { useState } from 'react';
import type { CafeMenuAnswer, Combo } from '../api/records/cafe.ts';
import { localizedName, translate } from '../language/translate.ts';
import { AddButton } from '../ui/buttons/icon-button.tsx';
import { Drawer } from '../ui/dialogs/dialogs.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { Badge, EmptyState, OnOffBadge } from '../ui/notices.tsx';
import { Money } from '../ui/values/money.tsx';
import { CloudManagedFieldset } from './cloud-managed-fieldset.tsx';
import { ComboForm } from './combo-form.tsx';
import type { MenuEditorProps } from './menu-form.tsx';

/**
 * `onClose` is taken out of the props because it closes the drawer. The form gets the rest, with
 * an `onClose` of its own that only ends the editing.
 */
export function CombosDrawer({ onClose, ...editor }: MenuEditorProps) {
  const { menu } = editor;
  // `null` means no form, `{}` a blank one and `{ combo }` that formule. The form is keyed by
  // `comboId`, so opening another row mounts a new form and drops what was typed in the previous
  // one.
  const [editing, setEditing] = useState<{ combo?: Combo } | null>(null);
  return (
    <Drawer
      width={640}
      title={translate('Formules')}
      sub={translate(
        'Un prix fixe pour plusieurs produits choisis étape par étape (ex. Petit-déj : boisson + jus + viennoiserie).',
      )}
      onClose={onClose}
    >
      <CloudManagedFieldset>
        {menu.combos.length > 0 && (
          <Combos menu={menu} openId={editing?.combo?.comboId} onOpen={(combo) => setEditing({ combo })} />
        )}
        {menu.combos.length === 0 && !editing && (
          <EmptyState
            title={translate('Aucune formule')}
            sub={translate('Créez une formule : son prix, puis ses étapes et les produits proposés.')}
          />
        )}
        {editing ? (
          <ComboForm
            key={editing.combo?.comboId}
            combo={editing.combo}
            {...editor}
            onClose={() => setEditing(null)}
          />
        ) : (
          <AddButton variant="primary" size="touch" className="mt-4 w-full" onClick={() => setEditing({})}>
            {translate('Nouvelle formule')}
          </AddButton>
        )}
      </CloudManagedFieldset>
    </Drawer>
  );
}

/**
 * `openId` is `undefined` when no form is open or the formule is new, and then no row is
 * highlighted.
 */
function Combos({
  menu,
  openId,
  onOpen,
}: {
  menu: CafeMenuAnswer;
  openId: string | undefined;
  onOpen: (combo: Combo) => void;
}) {
  // A formule with several empty steps has several warnings, which the set folds into one:
  // warnings for A, A and B give {A, B}. The badge is drawn only for active formules.
  const withEmptyStep = new Set(menu.warnings.slotsWithNoAvailableChoice.map(({ comboId }) => comboId));
  return (
    <Table>
      <thead>
        <tr>
          <TableHeaderCell>{translate('Nom')}</TableHeaderCell>
          <TableHeaderCell right>{translate('Prix TTC')}</TableHeaderCell>
          <TableHeaderCell secondary>{translate('Étapes')}</TableHeaderCell>
          <TableHeaderCell>{translate('Statut')}</TableHeaderCell>
        </tr>
      </thead>
      <tbody>
        {menu.combos.map((combo) => (
          <TableRow
            key={combo.comboId}
            label={localizedName(combo)}
            active={combo.comboId === openId}
            onClick={() => onOpen(combo)}
          >
            <TableCell className="font-semibold">
              <bdi>{localizedName(combo)}</bdi>
            </TableCell>
            <TableCell right>
              <Money value={combo.price} currency={false} />
            </TableCell>
            <TableCell secondary>
              <bdi>{combo.slots.map(localizedName).join(' · ')}</bdi>
            </TableCell>
            <TableCell>
              <OnOffBadge on={combo.active}>{translate(combo.active ? 'Active' : 'Inactive')}</OnOffBadge>{' '}
              {combo.active && withEmptyStep.has(combo.comboId) && (
                <Badge tone="warn" className="whitespace-normal!">
                  {translate('Étape sans produit disponible')}
                </Badge>
              )}
            </TableCell>
          </TableRow>
        ))}
      </tbody>
    </Table>
  );
}
