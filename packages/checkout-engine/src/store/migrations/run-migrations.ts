import { readdirSync, rmSync, statSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { messageOf } from '@kavru/domain/error-text';
import { writeCopy } from '../database-copy.ts';
import type { Connection, Db } from '../db.ts';
import { ALL_KEPT_TOTALS } from '../totals/all-kept-totals.ts';
import { outdateTotals } from '../totals/kept-totals.ts';
import { rollBack } from '../transaction.ts';
import { MIGRATIONS, type Migration } from './migration-list.ts';

/** How many copies from earlier upgrades stay beside the database. */
const BACKUPS_KEPT = 3;

export interface MigrationRun {
  from: number;
  to: number;
  /** The copy made before the first change; none for a new database, or when there was nothing to do. */
  backupPath: string | undefined;
}

export class SchemaTooNewError extends Error {
  readonly databaseVersion: number;
  readonly codeVersion: number;

  constructor(databaseVersion: number, codeVersion: number) {
    super(
      `local database is at schema version ${databaseVersion}, but this software only understands up to ` +
        `${codeVersion} — it was written by a newer Kavru. Refusing to open it (an older version could misread ` +
        'or damage it); install the newer version.',
    );
    this.name = 'SchemaTooNewError';
    this.databaseVersion = databaseVersion;
    this.codeVersion = codeVersion;
  }
}

export class MigrationFailedError extends Error {
  readonly version: number;
  readonly migrationName: string;
  readonly backupPath: string | undefined;

  constructor(version: number, migrationName: string, backupPath: string | undefined, cause: unknown) {
    const copy = backupPath === undefined ? '' : ` (pre-migration backup: ${backupPath})`;
    super(
      `schema migration ${version} (${migrationName}) failed and was rolled back; the database is unchanged` +
        `${copy}: ${messageOf(cause)}`,
      { cause },
    );
    this.name = 'MigrationFailedError';
    this.version = version;
    this.migrationName = migrationName;
    this.backupPath = backupPath;
  }
}

/** Brings the schema up to the last migration, after taking a copy of a database that already holds tables. */
export function runMigrations(
  db: Connection,
  dbPath?: string,
  migrations: readonly Migration[] = MIGRATIONS,
  now: Date = new Date(),
): MigrationRun {
  const latest = migrations.at(-1)?.version ?? 0;
  const from = readUserVersion(db);
  if (from > latest) throw new SchemaTooNewError(from, latest);
  const pending = migrations.filter((migration) => migration.version > from);
  if (pending.length === 0) return { from, to: from, backupPath: undefined };

  const backupPath =
    dbPath !== undefined && dbPath !== ':memory:' && hasAnyTable(db)
      ? copyBeforeUpgrade(db, dbPath, { from, latest, now })
      : undefined;
  for (const migration of pending) {
    if (!migration.referredBy) {
      apply(db, migration, backupPath);
      continue;
    }
    // SQLite refuses to drop a table that others refer to, and ignores this switch inside a transaction.
    db.exec('PRAGMA foreign_keys = OFF');
    try {
      apply(db, migration, backupPath);
    } finally {
      db.exec('PRAGMA foreign_keys = ON');
    }
  }
  return { from, to: readUserVersion(db), backupPath };
}

function apply(db: Connection, migration: Migration, backupPath: string | undefined): void {
  db.run('BEGIN IMMEDIATE');
  try {
    // Another process may have opened the file at the same time and been first.
    if (readUserVersion(db) < migration.version) {
      // A migration may change rows of a journal, which the triggers of the kept totals do not see.
      for (const totals of ALL_KEPT_TOTALS) outdateTotals(db, totals);
      migration.up(db);
      for (const table of migration.referredBy ?? []) checkReferences(db, table);
      db.exec(`PRAGMA user_version = ${migration.version}`);
    }
    db.run('COMMIT');
  } catch (error) {
    rollBack(db);
    throw new MigrationFailedError(migration.version, migration.name, backupPath, error);
  }
}

function checkReferences(db: Db, table: string): void {
  const broken = db.all('SELECT rowid FROM pragma_foreign_key_check(?)', table);
  if (broken.length > 0) throw new Error(`${broken.length} rows of ${table} have lost the row they refer to`);
}

export function readUserVersion(db: Db): number {
  return db.get<{ user_version: number }>('PRAGMA user_version')!.user_version;
}

function hasAnyTable(db: Db): boolean {
  return db.get("SELECT 1 FROM sqlite_master WHERE type = 'table' LIMIT 1") !== undefined;
}

function copyBeforeUpgrade(
  db: Db,
  dbPath: string,
  { from, latest, now }: { from: number; latest: number; now: Date },
): string {
  const stamp = now.toISOString().replace(/[:.]/g, '-');
  const path = `${dbPath}.pre-migration-v${from}-to-v${latest}-${stamp}.bak`;
  writeCopy(db, path);
  for (const old of listPreMigrationBackups(dbPath).slice(BACKUPS_KEPT)) {
    try {
      rmSync(old);
    } catch {
      // An old copy that cannot be deleted only costs room.
    }
  }
  return path;
}

/** The copies that earlier upgrades left beside the database, newest first. */
export function listPreMigrationBackups(dbPath: string): string[] {
  const folder = dirname(dbPath);
  const prefix = `${basename(dbPath)}.pre-migration-`;
  return readdirSync(folder)
    .filter((name) => name.startsWith(prefix) && name.endsWith('.bak'))
    .map((name) => ({
      name,
      // Another process may have deleted it meanwhile.
      changedAt: statSync(join(folder, name), { throwIfNoEntry: false })?.mtimeMs ?? 0,
    }))
    .sort((a, b) => b.changedAt - a.changedAt || (a.name < b.name ? 1 : -1))
    .map(({ name }) => join(folder, name));
}
