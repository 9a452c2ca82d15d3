/*
 * Shows when the till was last backed up, where the backups lie and how large the latest ones are,
 * and lets the user make one now. The list and the creation are separate requests: a successful
 * creation reloads the list, and header and rows follow from the new data. A refused creation
 * appears as an alert above the list, which stays in place.
 */
import { IconDeviceFloppy } from '@tabler/icons-react';
import { useApiData } from '../api/api-data.ts';
import { backupApi } from '../api/calls/backup-api.ts';
import { formatShortDateTime, timeAgo } from '../format/dates.ts';
import { formatBytes } from '../format/units.ts';
import { colon, translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { Card, SectionHeader } from '../ui/headers.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { Alert } from '../ui/notices.tsx';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { FigureRow } from '../ui/values/figures.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';

/**
 * Limits the rows only; a shorter list is shown whole.
 */
const BACKUPS_SHOWN = 5;

export function BackupCard() {
  const { data, error, reload } = useApiData(backupApi.list);
  // `reload` runs once the backup is made. Without it the card would go on naming the previous
  // backup as the latest.
  const { busy, refusal, submit } = useSubmit(backupApi.create, {
    success: translate('Sauvegarde créée.'),
    onDone: reload,
  });
  // Takes the first entry, so it relies on the list arriving newest first, as do the rows cut from
  // its start. It is undefined both before the list has loaded and when the list is empty; the
  // header tells the two apart by `data`, and claims that there is no backup only once the list is
  // there.
  const newest = data?.backups[0];

  return (
    <Card>
      <SectionHeader
        title={translate('Sauvegarde')}
        sub={
          newest
            ? translate('Dernière sauvegarde {when}', { when: timeAgo(newest.createdAt) })
            : data && translate("Aucune sauvegarde pour l'instant")
        }
        action={
          <Button variant="primary" loading={busy} onClick={submit}>
            {!busy && <IconDeviceFloppy aria-hidden size={18} />}
            {translate('Sauvegarder maintenant')}
          </Button>
        }
      />
      <div className="grid gap-3 text-sm">
        <p className="max-w-prose text-ink-soft">
          {translate(
            'Une sauvegarde contient toutes les ventes et la clé de chiffrement de la base : elle permet de réinstaller la caisse sur un nouvel ordinateur. Copiez le dossier sur une clé USB et gardez-la en lieu sûr.',
          )}
        </p>
        {refusal && <Alert>{refusal}</Alert>}
        <LoadState data={data} error={error} />
        {data && (
          <p>
            {translate('Dossier')}
            {colon()}
            <LeftToRight className="wrap-anywhere">{data.dir}</LeftToRight>
          </p>
        )}
        {newest && (
          <dl className="grid max-w-xs gap-1">
            {data.backups.slice(0, BACKUPS_SHOWN).map(({ name, createdAt, sizeBytes }) => (
              <FigureRow key={name} label={formatShortDateTime(createdAt)}>
                <LeftToRight>{formatBytes(sizeBytes)}</LeftToRight>
              </FigureRow>
            ))}
          </dl>
        )}
      </div>
    </Card>
  );
}
