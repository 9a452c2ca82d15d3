export class MigrationMappingError extends Error {
  readonly missing: readonly string[];

  constructor(missing: readonly string[]) {
    super(`required columns are not mapped: ${missing.join(', ')}`);
    this.missing = missing;
  }
}

/** What somebody owes from a later day on is missing from every statement until then. */
export class CutoffInFutureError extends RangeError {
  readonly reason = 'cutoff_in_future';
}

export class MigrationBatchNotFoundError extends Error {}

/** The import is no draft any more or, with a reason, the shop has changed under it since the preview. */
class ImportClosedError extends Error {
  readonly reason: 'outdated' | undefined;

  constructor(message: string, reason?: 'outdated') {
    super(message);
    this.reason = reason;
  }
}

export class MigrationBatchClosedError extends ImportClosedError {}

export class SalesImportAlreadyImportedError extends Error {
  readonly importId: string;

  constructor(importId: string) {
    super(`this file is already imported (import ${importId}); delete that import first to import it again`);
    this.importId = importId;
  }
}

export class SalesImportNotFoundError extends Error {}

export class SalesImportClosedError extends ImportClosedError {}
