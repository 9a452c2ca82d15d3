import { type Icon, IconPackages, IconReceipt, IconTruck, IconUsers } from '@tabler/icons-react';
import { useEffect, useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { importsApiOf, migrationsApi, salesImportsApi } from '../api/calls/migration-api.ts';
import type { ImportKind, ImportRecord, ImportReport } from '../api/records/office.ts';
import { useSession } from '../api/session.ts';
import { useLocale, vatRatesOf } from '../format/locale.ts';
import { leftToRight, translate } from '../language/translate.ts';
import { ConfirmDialog } from '../ui/dialogs/confirm-dialog.tsx';
import { PageHeader } from '../ui/headers.tsx';
import { Alert } from '../ui/notices.tsx';
import { TitleWithIcon } from '../ui/title-with-icon.tsx';
import { useToast } from '../ui/toasts.tsx';
import { ImportHistory } from './import-history.tsx';
import { IMPORT_KINDS, KIND_HINTS, KIND_LABELS } from './import-kinds.ts';
import { MigrationReport } from './import-report.tsx';
import { FileStep, MappingStep } from './import-steps.tsx';
import { useImportDraft } from './use-import-draft.ts';

const KIND_ICONS: Record<ImportKind, Icon> = {
  customers: IconUsers,
  suppliers: IconTruck,
  stock: IconPackages,
  sales: IconReceipt,
};

/** The way in from the shop's earlier books: a file, a dry run, and only then one posting. */
export default function MigrationPage() {
  const draft = useImportDraft(useSession().me.businessDate);
  const [kind, setKind] = useState<ImportKind>();
  const [posting, setPosting] = useState(false);
  const fields = useApiData(loadFields);
  const history = useApiData(loadHistory);
  const toast = useToast();
  const { report } = draft;

  // When the answer to the posting got lost, the history tells that the draft is one no longer.
  useEffect(() => {
    const listed = history.data?.find(({ batchId }) => batchId === report?.batchId);
    if (report?.status === 'draft' && listed?.status === 'posted')
      draft.show({ ...listed, rows: report.rows } as ImportReport);
  });

  function discarded(): void {
    toast(translate("Brouillon abandonné : rien n'a été enregistré."));
    void history.reload();
  }

  function changed(answer: ImportReport): void {
    if (answer.batchId === report?.batchId) draft.show(answer);
    void history.reload();
  }

  return (
    <>
      <PageHeader
        title={translate('Migration de données')}
        sub={translate(
          "Reprenez les clients, fournisseurs, le stock et les ventes passées de votre ancien logiciel ou carnet. Rien n'est enregistré avant votre validation.",
        )}
      />
      <div className="grid grid-cols-1 gap-4">
        {kind ? (
          <FileStep kind={kind} draft={draft} onChangeKind={() => setKind(undefined)} />
        ) : (
          <KindChooser
            onChoose={(chosen) => {
              draft.reset();
              setKind(chosen);
            }}
          />
        )}
        {kind && draft.titles && (
          <MappingStep kind={kind} fields={fields.data?.[kind] ?? []} titles={draft.titles} draft={draft} />
        )}
        {kind && draft.refusal && <Alert>{draft.refusal}</Alert>}
        {kind && report && (
          <MigrationReport
            report={report}
            busy={draft.busy}
            outdated={draft.outdated}
            onPost={() => setPosting(true)}
            onDiscard={() => draft.discard(report, discarded)}
            onStartAgain={draft.reset}
          />
        )}
        {history.data && history.data.length > 0 && (
          <ImportHistory imports={history.data} onDeleted={changed} />
        )}
      </div>
      {posting && report && (
        <PostDialog
          report={report}
          onPosted={changed}
          onFailed={history.reload}
          onClose={() => setPosting(false)}
        />
      )}
    </>
  );
}

async function loadFields() {
  const [books, sales] = await Promise.all([migrationsApi.fields(), salesImportsApi.fields()]);
  return { ...books.fields, sales: sales.fields };
}

async function loadHistory(): Promise<ImportRecord[]> {
  const [{ batches }, { imports }] = await Promise.all([migrationsApi.list(), salesImportsApi.list()]);
  return [...batches, ...imports].sort((one, other) => other.createdAt.localeCompare(one.createdAt));
}

function KindChooser({ onChoose }: { onChoose: (kind: ImportKind) => void }) {
  const rates = vatRatesOf(useLocale().pack).rates.join(' · ');
  return (
    <div className="grid grid-cols-1 gap-4 md:grid-cols-2">
      {IMPORT_KINDS.map((kind) => (
        <button
          key={kind}
          type="button"
          className="key-edge flex flex-col gap-1 rounded-panel border border-line-strong bg-paper p-4 text-start hover:bg-paper-dim"
          onClick={() => onChoose(kind)}
        >
          <strong className="text-lg">
            <TitleWithIcon icon={KIND_ICONS[kind]}>{KIND_LABELS[kind]}</TitleWithIcon>
          </strong>
          <span className="text-ink-soft text-sm">
            {KIND_HINTS[kind]} {kind === 'sales' && translate('Taux de TVA acceptés : {rates} %.', { rates })}
          </span>
        </button>
      ))}
    </div>
  );
}

function PostDialog({
  report,
  onPosted,
  onFailed,
  onClose,
}: {
  report: ImportReport;
  onPosted: (posted: ImportReport) => void;
  onFailed: () => void;
  onClose: () => void;
}) {
  const toast = useToast();

  async function post(): Promise<void> {
    const posted = await importsApiOf(report.kind)
      .post(report.batchId)
      .catch((error: unknown) => {
        onFailed();
        throw error;
      });
    const n = posted.validCount;
    toast(
      posted.kind === 'sales'
        ? translate('Ventes passées importées : {n} ligne(s), marquées « importé ».', { n })
        : translate('Migration validée : {n} ligne(s) enregistrée(s).', { n }),
    );
    onPosted(posted);
  }

  return (
    <ConfirmDialog
      title={translate('Valider la migration ?')}
      action={translate('Valider')}
      onConfirm={post}
      onClose={onClose}
    >
      <p>
        {report.kind === 'sales'
          ? translate(
              "{n} ligne(s) de ventes passées seront ajoutées à l'historique, marquées « importé ». Elles ne touchent ni le stock, ni le carnet, ni la caisse, ni la TVA. Vous pourrez supprimer cet import en entier.",
              { n: report.validCount },
            )
          : translate(
              "{n} ligne(s) seront enregistrées en une seule fois, arrêtées au {date}. Une migration validée ne s'annule pas : une erreur se corrige ensuite par une écriture de correction.",
              { n: report.validCount, date: leftToRight(report.cutoffDate) },
            )}
      </p>
      {report.errorCount > 0 && (
        <Alert tone="warn" className="mt-3">
          {translate('{n} ligne(s) en erreur seront ignorées.', { n: report.errorCount })}
        </Alert>
      )}
    </ConfirmDialog>
  );
}
