import { IconArrowRight } from '@tabler/icons-react';
import { useMemo } from 'react';
import { importsApiOf } from '../api/calls/migration-api.ts';
import type { ImportReport } from '../api/records/office.ts';
import type { Item } from '../api/routes.ts';
import { leftToRight, ownDirection, translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { DownloadLink } from '../ui/buttons/download-link.tsx';
import { ColumnTable } from '../ui/lists/column-table.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { TableCard } from '../ui/lists/table-card.tsx';
import { Alert, Badge } from '../ui/notices.tsx';
import { Figure, Figures } from '../ui/values/figures.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { importFaultText } from './import-faults.ts';
import { importFieldLabel } from './import-kinds.ts';
import { reportFigures } from './report-figures.ts';

const ROWS_SHOWN = 300;
const HIDDEN_ROW_FIELDS = new Set(['productId', 'paymentMethod', 'lineSubtotal', 'taxAmount']);
const TONE_COLOURS = { ok: 'text-ok', bad: 'text-bad', warn: 'text-warn' };

/** What a file would bring in, or has brought. */
export function MigrationReport({
  report,
  busy,
  outdated,
  onPost,
  onDiscard,
  onStartAgain,
}: {
  report: ImportReport;
  busy: boolean;
  /** It was made with other columns than those now chosen. */
  outdated: boolean;
  onPost: () => void;
  onDiscard: () => void;
  onStartAgain: () => void;
}) {
  return (
    <TableCard
      title={reportTitle(report)}
      sub={translate('Fichier « {name} » · empreinte {sha}', {
        name: ownDirection(report.sourceName),
        sha: leftToRight(report.sourceSha256.slice(0, 12)),
      })}
      action={
        report.errorCount > 0 && (
          <DownloadLink href={importsApiOf(report.kind).errorsUrl(report.batchId)}>
            {translate('Erreurs (CSV)')}
          </DownloadLink>
        )
      }
    >
      <Figures className="px-4 pb-4">
        {reportFigures(report).map(([label, value, tone]) => (
          <Figure key={label} label={label} className={tone ? TONE_COLOURS[tone] : ''}>
            <LeftToRight>{value}</LeftToRight>
          </Figure>
        ))}
      </Figures>
      {report.reconciliation && <Reconciliation {...report.reconciliation} />}
      <ReportRows rows={report.rows} />
      <div className="flex flex-wrap justify-end gap-2 border-line border-t p-4">
        {report.status === 'draft' ? (
          <>
            <Button size="touch" variant="ghost" disabled={busy} onClick={onDiscard}>
              {translate('Abandonner ce brouillon')}
            </Button>
            <Button
              size="touch"
              variant="primary"
              disabled={busy || outdated || report.validCount === 0}
              onClick={onPost}
            >
              {translate('Valider la migration')}
              <IconArrowRight aria-hidden size={20} className="rtl:-scale-x-100" />
            </Button>
          </>
        ) : (
          <Button size="touch" onClick={onStartAgain}>
            {translate('Importer un autre fichier')}
          </Button>
        )}
      </div>
    </TableCard>
  );
}

function reportTitle({ kind, status }: ImportReport): string {
  if (status === 'deleted') return translate('Import supprimé');
  if (status !== 'posted') return translate("Étape 3 — rapport de l'essai à blanc");
  return kind === 'sales' ? translate('Ventes passées importées') : translate('Migration validée');
}

function Reconciliation({ ok, checks }: NonNullable<ImportReport['reconciliation']>) {
  return (
    <div className="mb-4">
      <Alert tone={ok ? 'ok' : 'bad'} className="mx-4 mb-3">
        {ok
          ? translate('Rapprochement : les totaux importés égalent les totaux enregistrés')
          : translate('Rapprochement en échec')}
      </Alert>
      <ColumnTable
        rows={checks}
        columns={(column) => [
          column.text(translate('Contrôle'), ({ label }) => translate(label)),
          column.figure(translate('Attendu'), ({ expected }) => expected, { secondary: true }),
          column.figure(translate('Enregistré'), ({ booked }) => booked),
          {
            title: translate('Résultat'),
            cell: (check) => (
              <Badge tone={check.ok ? 'ok' : 'bad'}>{check.ok ? translate('OK') : translate('Écart')}</Badge>
            ),
          },
        ]}
      />
    </div>
  );
}

function ReportRows({ rows }: { rows: readonly Item<ImportReport['rows']>[] }) {
  const shown = useMemo(
    () =>
      [...rows]
        .sort((one, other) => Number(!one.error) - Number(!other.error) || one.rowNumber - other.rowNumber)
        .slice(0, ROWS_SHOWN),
    [rows],
  );
  const fields = Object.keys(rows[0]?.data ?? {}).filter((field) => !HIDDEN_ROW_FIELDS.has(field));
  // On a telephone the other columns scroll sideways, and what is wrong with a row stays in sight.
  const result = shown[0]?.error ? 'max-sm:sticky max-sm:end-0' : '';
  return (
    <>
      <Table>
        <thead>
          <tr>
            <TableHeaderCell>{translate('Ligne')}</TableHeaderCell>
            {fields.map((field) => (
              <TableHeaderCell key={field} className="whitespace-normal!">
                {importFieldLabel(field)}
              </TableHeaderCell>
            ))}
            <TableHeaderCell className={result}>{translate('Résultat')}</TableHeaderCell>
          </tr>
        </thead>
        <tbody>
          {shown.map(({ rowNumber, error, data }) => (
            <TableRow key={rowNumber} className={error ? 'bg-bad-wash' : ''}>
              <TableCell mono>{rowNumber}</TableCell>
              {fields.map((field) => (
                <TableCell key={field} className="whitespace-nowrap">
                  <bdi>{Reflect.get(data, field)}</bdi>
                </TableCell>
              ))}
              <TableCell className={`${result} ${error ? 'min-w-48 bg-bad-wash' : 'bg-paper'}`}>
                {error ? (
                  <bdi className="text-bad">{importFaultText(error)}</bdi>
                ) : (
                  <Badge tone="ok">{translate('Prête')}</Badge>
                )}
              </TableCell>
            </TableRow>
          ))}
        </tbody>
      </Table>
      {rows.length > shown.length && (
        <p className="px-4 py-2 text-ink-soft text-sm">
          {translate("{shown} lignes affichées sur {total} (les erreurs d'abord).", {
            shown: shown.length,
            total: rows.length,
          })}
        </p>
      )}
    </>
  );
}
