import { type BackupSet, listBackupSets, writeBackupSet } from '../backups/backup-sets.ts';
import type { RouteModule } from '../http/route-context.ts';

const SETS_SHOWN = 20;

export const backupRoutes: RouteModule = (route, { engine, config, backupsFolder: dir }) => {
  route('GET', '/api/backups', 'manager', () => ({
    dir,
    backups: listBackupSets(dir).slice(0, SETS_SHOWN).map(backupSummary),
  }));

  // Nothing is sold until the copy is complete.
  route('POST', '/api/backup', 'manager', () => ({
    dir,
    backup: backupSummary(writeBackupSet(engine.db, config, dir)),
  }));
};

function backupSummary({ name, manifest: { createdAt, sizeBytes, sha256 } }: BackupSet) {
  return { name, createdAt, sizeBytes, sha256 };
}
