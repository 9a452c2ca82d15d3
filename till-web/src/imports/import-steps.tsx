import { IconUpload } from '@tabler/icons-react';
import type { ImportKind } from '../api/records/office.ts';
import { useSession } from '../api/session.ts';
import { leftToRight, translate, translateWithBrand } from '../language/translate.ts';
import { SPREADSHEET_ACCEPT } from '../spreadsheets/spreadsheet-file.ts';
import { Button } from '../ui/buttons/button.tsx';
import { DateField } from '../ui/forms/date-field.tsx';
import { CheckField, Field, FileButton } from '../ui/forms/fields.tsx';
import { SelectField } from '../ui/forms/select-field.tsx';
import { Card, SectionHeader } from '../ui/headers.tsx';
import { Alert } from '../ui/notices.tsx';
import { importFieldLabel, KIND_EXAMPLES, KIND_LABELS } from './import-kinds.ts';
import type { ImportDraft } from './use-import-draft.ts';

export function FileStep({
  kind,
  draft,
  onChangeKind,
}: {
  kind: ImportKind;
  draft: ImportDraft;
  onChangeKind: () => void;
}) {
  return (
    <Card>
      <SectionHeader
        title={KIND_LABELS[kind]}
        sub={
          kind === 'sales'
            ? translate(
                'Étape 1 — fichier CSV (séparateur ; ou ,) ou Excel (.xlsx), une ligne par article vendu.',
              )
            : translate(
                "Étape 1 — fichier CSV (séparateur ; ou ,) ou Excel (.xlsx), et date d'arrêté des soldes.",
              )
        }
        action={
          <Button variant="ghost" onClick={onChangeKind}>
            {translate('Changer de type')}
          </Button>
        }
      />
      <div className="grid max-w-3xl grid-cols-1 gap-4">
        <div>
          <div className="flex items-center gap-3">
            <FileButton accept={SPREADSHEET_ACCEPT} className="shrink-0" onFile={draft.chooseFile}>
              <IconUpload aria-hidden size={18} />
              {translate('Fichier CSV ou Excel')}
            </FileButton>
            <bdi className="truncate text-sm">{draft.fileName}</bdi>
          </div>
          <p className="mt-1 break-words text-ink-soft text-xs">
            {translate('Exemple : {ex}', { ex: leftToRight(KIND_EXAMPLES[kind]) })}
          </p>
        </div>
        <Terms kind={kind} draft={draft} />
        <Button
          variant="primary"
          size="touch"
          wrap
          className="sm:w-fit"
          disabled={draft.busy || draft.csvText.trim() === ''}
          loading={draft.busy && !draft.report}
          onClick={() => draft.analyse(kind)}
        >
          {translate('Analyser le fichier (essai à blanc)')}
        </Button>
      </div>
    </Card>
  );
}

/** On what day the file's figures stood, and what may be kept of them. */
function Terms({ kind, draft }: { kind: ImportKind; draft: ImportDraft }) {
  const { businessDate } = useSession().me;
  return (
    <>
      {kind === 'sales' ? (
        <Alert tone="brand">
          {translateWithBrand(
            'Pour les rapports seulement : ces ventes apparaissent marquées « importé » dans Marges et stock › Historique des ventes. Elles ne touchent ni le stock, ni le carnet des clients, ni la caisse, ni la TVA à déclarer, et ne sont jamais envoyées comme des ventes. Seuls les jours avant votre première vente {brand} sont acceptés.',
          )}
        </Alert>
      ) : (
        <Field
          label={translate("Date d'arrêté")}
          hint={translate("Les soldes et le stock sont repris tels qu'ils étaient à cette date.")}
        >
          <DateField
            className="w-48"
            max={businessDate}
            value={draft.cutoffDate}
            onChange={(date) => draft.setTerms({ cutoffDate: date || businessDate })}
          />
        </Field>
      )}
      {kind === 'customers' && (
        <CheckField
          checked={draft.phonesConsented}
          onChange={({ target }) => draft.setTerms({ phonesConsented: target.checked })}
        >
          {translate(
            'Les clients ont accepté que leur numéro de téléphone soit conservé (sinon les numéros ne sont pas importés).',
          )}
        </CheckField>
      )}
    </>
  );
}

/** Each correction is a new dry run. */
export function MappingStep({
  kind,
  fields,
  titles,
  draft,
}: {
  kind: ImportKind;
  fields: readonly { field: string; required: boolean }[];
  titles: readonly string[];
  draft: ImportDraft;
}) {
  const columns = [...new Set(titles)].filter(Boolean).map((title) => [title, title] as const);
  return (
    <Card>
      <SectionHeader
        title={translate('Étape 2 — correspondance des colonnes')}
        sub={translate("Devinée d'après les titres de colonnes ; corrigez si besoin.")}
      />
      <div className="grid items-end gap-4 sm:grid-cols-2 lg:grid-cols-4">
        {fields.map(({ field, required }) => (
          <SelectField
            key={field}
            label={`${importFieldLabel(field)}${required ? ' *' : ''}`}
            options={[['', translate('— non importé —')], ...columns]}
            disabled={draft.report !== undefined && draft.report.status !== 'draft'}
            value={draft.mapping?.[field] ?? ''}
            onChange={(title) => draft.analyse(kind, { ...draft.mapping, [field]: title })}
          />
        ))}
      </div>
    </Card>
  );
}
