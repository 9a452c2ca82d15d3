/*
 * Lets a manager list the newest backup sets and have a new one written. The write in progress is
 * held per till as a promise, which requests arriving meanwhile await together.
 */
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import { type BackupSet, listBackupSets, writeBackupSet } from './backup-sets.ts';

const SETS_SHOWN = 20;

export const backupRoutes = ({ config, backupsFolder: dir }: Till) => {
  let underWay: Promise<BackupSet> | undefined;

  return [
    route('GET /api/backups', 'manager', () => ({
      dir,
      backups: listBackupSets(dir).slice(0, SETS_SHOWN).map(backupSummary),
    })),

    // The till sells meanwhile. Whoever asks again gets the copy that is being written.
    route('POST /api/backup', 'manager', async () => {
      // Cleared after a failure too; otherwise later requests would keep getting the old
      // rejection.
      underWay ??= writeBackupSet(config, dir).finally(() => {
        underWay = undefined;
      });
      return { dir, backup: backupSummary(await underWay) };
    }),
  ];
};

function backupSummary({ name, manifest: { createdAt, sizeBytes, sha256 } }: BackupSet) {
  return { name, createdAt, sizeBytes, sha256 };
}
