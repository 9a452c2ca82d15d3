import { csvHeader, detectCsvDelimiter } from '@kavru/domain/csv';
import { useRef } from 'react';
import { importsApiOf, migrationsApi, salesImportsApi } from '../api/calls/migration-api.ts';
import type { ImportKind, ImportReport } from '../api/records/office.ts';
import { ApiError } from '../api/request.ts';
import { errorMessage } from '../refusals/error-text.ts';
import { readSpreadsheetFileAsCsv, xlsxErrorMessage } from '../spreadsheets/spreadsheet-file.ts';
import { useDraft } from '../ui/forms/use-draft.ts';
import { importFieldLabel } from './import-kinds.ts';

interface ImportForm {
  fileName: string;
  csvText: string;
  cutoffDate: string;
  phonesConsented: boolean;
  /** The title of the column for each field. The empty text keeps the till from guessing one. */
  mapping: Readonly<Record<string, string>> | undefined;
  report: ImportReport | undefined;
  /** The mapping has changed since the report was made, so that it must not be posted. */
  outdated: boolean;
  busy: boolean;
  refusal: string | null;
  /** The till did not find every column that it needs: somebody has to show them. */
  lacksColumns: boolean;
}

const NOT_REFUSED = { refusal: null, lacksColumns: false };
const NOTHING_ANALYSED = { ...NOT_REFUSED, report: undefined, outdated: false, busy: false };
const NO_FILE = { ...NOTHING_ANALYSED, fileName: '', csvText: '', mapping: undefined };

export type ImportDraft = ReturnType<typeof useImportDraft>;

/** From a chosen file to its report. What can be posted is always what the form shows. */
export function useImportDraft(businessDate: string) {
  const { values: form, change } = useDraft<ImportForm>({
    ...NO_FILE,
    cutoffDate: businessDate,
    phonesConsented: false,
  });
  const readings = useRef(0);
  const requests = useRef(0);

  /** Whatever is under way was asked about another form: its answer counts for nothing. */
  function restart(changes: Partial<ImportForm>): void {
    requests.current += 1;
    change({ ...NOTHING_ANALYSED, ...changes });
  }

  function reset(): void {
    readings.current += 1;
    restart(NO_FILE);
  }

  async function chooseFile(file: File): Promise<void> {
    reset();
    change({ fileName: file.name });
    const reading = readings.current;
    const outcome = await readSpreadsheetFileAsCsv(file).then(
      (csvText) => ({ csvText }),
      (error) => ({ refusal: xlsxErrorMessage(error) ?? errorMessage(error) }),
    );
    if (reading === readings.current) change(outcome);
  }

  async function ask(request: () => Promise<Partial<ImportForm>>): Promise<void> {
    requests.current += 1;
    const asked = requests.current;
    change({ busy: true, refusal: null });
    const outcome = await request().then((answer) => ({ ...NOT_REFUSED, ...answer }), refusalOf);
    if (asked === requests.current) change({ ...outcome, busy: false });
  }

  function analyse(kind: ImportKind, mapping = form.mapping): Promise<void> {
    const { csvText, cutoffDate, phonesConsented } = form;
    const file = { csvText, sourceName: form.fileName || `${kind}.csv`, ...(mapping && { mapping }) };
    change({ mapping, outdated: true });
    return ask(async () => {
      const report = await (kind === 'sales'
        ? salesImportsApi.preview(file)
        : migrationsApi.preview({ ...file, kind, cutoffDate, phonesConsented }));
      return { report, mapping: { ...mapping, ...report.mapping }, outdated: false };
    });
  }

  return {
    ...form,
    /** The file's columns, once the till has looked for its own among them. */
    titles: form.report?.headers ?? (form.lacksColumns ? titlesOf(form.csvText) : undefined),
    reset,
    chooseFile,
    analyse,
    setTerms: (terms: Partial<Pick<ImportForm, 'cutoffDate' | 'phonesConsented'>>) => restart(terms),
    show: (report: ImportReport) => change({ report }),
    discard: ({ kind, batchId }: ImportReport, onDone: () => void) =>
      ask(async () => {
        await importsApiOf(kind).discard(batchId);
        onDone();
        return NO_FILE;
      }),
  };
}

function titlesOf(csvText: string): string[] {
  return csvHeader(csvText, detectCsvDelimiter(csvText));
}

function refusalOf(error: unknown): Partial<ImportForm> {
  const missing =
    error instanceof ApiError && error.code === 'migration_mapping_incomplete' && error.data?.missing;
  if (!Array.isArray(missing)) return { refusal: errorMessage(error) };
  const refusal = `${errorMessage(error)} — ${missing.map(importFieldLabel).join(', ')}`;
  return { refusal, lacksColumns: true };
}
