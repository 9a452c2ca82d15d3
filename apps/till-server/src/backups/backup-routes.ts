import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import { type BackupSet, listBackupSets, writeBackupSet } from './backup-sets.ts';

const SETS_SHOWN = 20;

export const backupRoutes = ({ engine, config, backupsFolder: dir }: Till) => [
  route('GET /api/backups', 'manager', () => ({
    dir,
    backups: listBackupSets(dir).slice(0, SETS_SHOWN).map(backupSummary),
  })),

  // Nothing is sold until the copy is complete.
  route('POST /api/backup', 'manager', () => ({
    dir,
    backup: backupSummary(writeBackupSet(engine.db, config, dir)),
  })),
];

function backupSummary({ name, manifest: { createdAt, sizeBytes, sha256 } }: BackupSet) {
  return { name, createdAt, sizeBytes, sha256 };
}
