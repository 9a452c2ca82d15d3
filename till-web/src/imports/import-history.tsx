import { useState } from 'react';
import { salesImportsApi } from '../api/calls/migration-api.ts';
import type { ImportRecord, ImportReport } from '../api/records/office.ts';
import { formatShortDateTime } from '../format/dates.ts';
import { markTranslatable, ownDirection, translate, translatedTable } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { ConfirmDialog } from '../ui/dialogs/confirm-dialog.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { TableCard } from '../ui/lists/table-card.tsx';
import { Badge } from '../ui/notices.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { KIND_LABELS, salesPeriodText } from './import-kinds.ts';

const BATCH_STATUS_LABELS = translatedTable(
  markTranslatable({ posted: 'Validée', draft: 'Brouillon', discarded: 'Abandonnée', deleted: 'Supprimée' }),
);
const STATUS_TONES = { posted: 'ok', draft: 'warn', discarded: 'neutral', deleted: 'bad' } as const;

/** Every file that was tried. Only past sales can be taken out again. */
export function ImportHistory({
  imports,
  onDeleted,
}: {
  imports: readonly ImportRecord[];
  onDeleted: (deleted: ImportReport) => void;
}) {
  const [deleting, setDeleting] = useState<ImportRecord>();
  return (
    <TableCard title={translate('Historique des migrations')}>
      <Table>
        <thead>
          <tr>
            <TableHeaderCell secondary>{translate('Date')}</TableHeaderCell>
            <TableHeaderCell secondary>{translate('Type')}</TableHeaderCell>
            <TableHeaderCell>{translate('Fichier')}</TableHeaderCell>
            <TableHeaderCell secondary>{translate('Arrêté au')}</TableHeaderCell>
            <TableHeaderCell secondary right>
              {translate('Lignes')}
            </TableHeaderCell>
            <TableHeaderCell>{translate('Statut')}</TableHeaderCell>
            <TableHeaderCell>
              <span className="sr-only">{translate('Actions')}</span>
            </TableHeaderCell>
          </tr>
        </thead>
        <tbody>
          {imports.map((record) => (
            <ImportRow key={record.batchId} record={record} onDelete={() => setDeleting(record)} />
          ))}
        </tbody>
      </Table>
      {deleting && (
        <ConfirmDialog
          danger
          title={translate('Supprimer cet import ?')}
          action={translate("Supprimer l'import")}
          success={translate("Import supprimé : ses ventes ne figurent plus dans l'historique.")}
          onConfirm={() => salesImportsApi.remove(deleting.batchId).then(onDeleted)}
          onClose={() => setDeleting(undefined)}
        >
          {translate(
            "Les {n} ligne(s) importées du fichier « {name} » sortent de l'historique des ventes, en une fois. Rien d'autre ne change. Le même fichier pourra être importé à nouveau.",
            { n: deleting.validCount, name: ownDirection(deleting.sourceName) },
          )}
        </ConfirmDialog>
      )}
    </TableCard>
  );
}

function ImportRow({ record, onDelete }: { record: ImportRecord; onDelete: () => void }) {
  const { kind, status, sourceSha256 } = record;
  return (
    <TableRow>
      <TableCell secondary mono>
        {formatShortDateTime(record.createdAt)}
      </TableCell>
      <TableCell secondary>{KIND_LABELS[kind]}</TableCell>
      <TableCell>
        <bdi className="wrap-anywhere font-semibold">{record.sourceName}</bdi>
        <div title={sourceSha256} className="numeric text-ink-soft text-xs">
          {sourceSha256.slice(0, 10)}
        </div>
      </TableCell>
      <TableCell secondary>
        <LeftToRight>{kind === 'sales' ? salesPeriodText(record.totals) : record.cutoffDate}</LeftToRight>
      </TableCell>
      <TableCell secondary right>
        <LeftToRight>
          {record.validCount}/{record.rowCount}
        </LeftToRight>
      </TableCell>
      <TableCell>
        <Badge dot tone={STATUS_TONES[status]}>
          {BATCH_STATUS_LABELS[status]}
        </Badge>
      </TableCell>
      <TableCell right>
        {kind === 'sales' && status === 'posted' && (
          <Button variant="danger" wrap onClick={onDelete}>
            {translate("Supprimer l'import")}
          </Button>
        )}
      </TableCell>
    </TableRow>
  );
}
