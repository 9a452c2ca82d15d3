/*
 * Lists the profiles for scale labels, opens one form at a time to edit or add a profile, and
 * keeps a code test at the bottom. The list comes from the server, and saving reloads it, so the
 * table shows stored profiles and not drafts. One piece of state says which form is open, and it
 * also marks the row and hides the button for a new profile. The test stays available in each of
 * these states, even if the list fails to load.
 */
import { IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { useApiData } from '../../api/api-data.ts';
import { tillApi } from '../../api/calls/till-api.ts';
import type { BarcodeProfile } from '../../api/records/catalogue.ts';
import { translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { Drawer } from '../../ui/dialogs/dialogs.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../../ui/lists/table.tsx';
import { LoadState } from '../../ui/load-state.tsx';
import { ActiveBadge, EmptyState } from '../../ui/notices.tsx';
import { ProfileForm } from './profile-form.tsx';
import { ScaleLabelTest } from './scale-label-test.tsx';

/** Tells the till where, in the labels of this shop's scales, the item and its price or weight stand. */
export function BarcodeProfilesDrawer({ onClose }: { onClose: () => void }) {
  // An error is shown even when profiles from an earlier load are present. An empty list counts as
  // loaded and leads to the empty notice, unless a form is open.
  const { data: profiles, error, reload } = useApiData(tillApi.barcodeProfiles);
  // Has three states: undefined means no form, an empty object means a new profile, and an object
  // with a profile means editing it. The wrapping object is what tells a new profile from no form
  // at all. The profile's id is also the form's key, so opening another row builds a fresh form;
  // without it the draft of the former profile would stay in the fields.
  const [editing, setEditing] = useState<{ profile?: BarcodeProfile }>();
  return (
    <Drawer
      title={translate('Étiquettes de balance')}
      sub={translate(
        'Codes-barres à prix ou poids intégré, imprimés par votre balance. Testez avec de vraies étiquettes.',
      )}
      width={560}
      onClose={onClose}
    >
      <div className="grid grid-cols-1 gap-5">
        {error !== undefined || !profiles ? (
          <LoadState data={profiles} error={error} />
        ) : profiles.length > 0 ? (
          <Profiles
            profiles={profiles}
            openId={editing?.profile?.profileId}
            onOpen={(profile) => setEditing({ profile })}
          />
        ) : (
          !editing && (
            <EmptyState
              title={translate('Aucun profil')}
              sub={translate("Sans profil, un code-barres n'est jamais lu comme un prix ou un poids.")}
            />
          )
        )}
        {editing ? (
          <ProfileForm
            key={editing.profile?.profileId}
            profile={editing.profile}
            onSaved={reload}
            onClose={() => setEditing(undefined)}
          />
        ) : (
          <Button variant="primary" size="touch" onClick={() => setEditing({})}>
            <IconPlus aria-hidden size={20} />
            {translate('Nouveau profil')}
          </Button>
        )}
        <ScaleLabelTest />
      </div>
    </Drawer>
  );
}

/**
 * Draws the rows and reports the clicked profile; which one is open is decided by the parent.
 * Inactive profiles are listed too, with their badge, so they can be opened and switched on again.
 */
function Profiles({
  profiles,
  openId,
  onOpen,
}: {
  profiles: readonly BarcodeProfile[];
  /**
   * Undefined while no form is open or a new profile is being written, and then no row is marked.
   */
  openId: string | undefined;
  onOpen: (profile: BarcodeProfile) => void;
}) {
  return (
    <Table>
      <thead>
        <tr>
          <TableHeaderCell>{translate('Nom')}</TableHeaderCell>
          <TableHeaderCell>{translate('Préfixe')}</TableHeaderCell>
          <TableHeaderCell secondary>{translate('Valeur')}</TableHeaderCell>
          <TableHeaderCell>{translate('Statut')}</TableHeaderCell>
        </tr>
      </thead>
      <tbody>
        {profiles.map((profile) => (
          <TableRow
            key={profile.profileId}
            active={profile.profileId === openId}
            onClick={() => onOpen(profile)}
          >
            <TableCell className="wrap-anywhere font-semibold">
              <bdi>{profile.name}</bdi>
            </TableCell>
            <TableCell mono>{profile.prefix}</TableCell>
            <TableCell secondary>
              {profile.valueKind === 'price' ? translate('Prix') : translate('Poids')}
            </TableCell>
            <TableCell>
              <ActiveBadge active={profile.active} />
            </TableCell>
          </TableRow>
        ))}
      </tbody>
    </Table>
  );
}
