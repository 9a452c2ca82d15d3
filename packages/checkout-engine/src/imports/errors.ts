export class MigrationMappingError extends Error {
  readonly missing: readonly string[];

  constructor(missing: readonly string[]) {
    super(`required columns are not mapped: ${missing.join(', ')}`);
    this.missing = missing;
  }
}

export class MigrationBatchNotFoundError extends Error {}

/** The batch is no draft any more, or the shop has changed under it. */
export class MigrationBatchClosedError extends Error {}

export class SalesImportAlreadyImportedError extends Error {
  readonly importId: string;

  constructor(importId: string) {
    super(`this file is already imported (import ${importId}); delete that import first to import it again`);
    this.importId = importId;
  }
}

export class SalesImportNotFoundError extends Error {}

export class SalesImportClosedError extends Error {}
