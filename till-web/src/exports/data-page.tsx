import { IconArchive, IconFileSpreadsheet } from '@tabler/icons-react';
import { exportUrl } from '../api/calls/till-api.ts';
import { lastMonths } from '../api/periods.ts';
import { useSession } from '../api/session.ts';
import { DiagnosticCard } from '../diagnostics/diagnostic-card.tsx';
import { translate } from '../language/translate.ts';
import { RetentionCard } from '../privacy/retention-card.tsx';
import { DownloadLink } from '../ui/buttons/download-link.tsx';
import { DateField } from '../ui/forms/date-field.tsx';
import { Field } from '../ui/forms/fields.tsx';
import { SelectField } from '../ui/forms/select-field.tsx';
import { useDraft } from '../ui/forms/use-draft.ts';
import { Card, PageHeader } from '../ui/headers.tsx';
import { TableCard } from '../ui/lists/table-card.tsx';
import { Alert } from '../ui/notices.tsx';
import { type ExportItem, exportGroups } from './export-list.ts';

type ExportPeriod = { from: string; to: string; delimiter: 'semicolon' | 'comma' };

/** The shop's data as files. The page only writes their addresses: the browser fetches them from the till. */
export default function DataPage() {
  const { businessDate, tips } = useSession().me;
  const { values: period, change } = useDraft<ExportPeriod>({
    ...lastMonths(businessDate),
    delimiter: 'semicolon',
  });
  const inverted = period.from > period.to;

  return (
    <>
      <PageHeader
        title={translate('Données et exports')}
        sub={translate(
          'Téléchargez vos données en Excel ou en CSV et partagez un diagnostic avec le support.',
        )}
      />
      <div className="grid grid-cols-1 gap-4">
        <Card className="grid grid-cols-1 gap-4">
          <div className="grid max-w-3xl gap-4 sm:grid-cols-3">
            <Field label={translate('Du')}>
              <DateField value={period.from} max={period.to} onChange={(from) => from && change({ from })} />
            </Field>
            <Field label={translate('Au')}>
              <DateField value={period.to} max={businessDate} onChange={(to) => to && change({ to })} />
            </Field>
            <SelectField
              label={translate('Séparateur (CSV)')}
              hint={translate('Pour Excel, prenez plutôt le format Excel.')}
              options={{ semicolon: translate('Point-virgule (;)'), comma: translate('Virgule (,)') }}
              value={period.delimiter}
              onChange={(delimiter) => change({ delimiter })}
            />
          </div>
          {inverted && (
            <Alert tone="warn">{translate('La date de début doit précéder la date de fin.')}</Alert>
          )}
          <div className="flex gap-3 border-line border-t pt-4 max-sm:flex-col sm:items-center">
            <p className="grow text-sm">
              {translate(
                "Archive complète : tous les fichiers ci-dessous pour la période, avec un manifeste d'empreintes (SHA-256) pour vérifier qu'aucun n'a été modifié.",
              )}
            </p>
            <DownloadLink
              primary
              icon={IconArchive}
              disabled={inverted}
              href={exportUrl('archive.tar', period)}
            >
              {translate('Archive complète (.tar)')}
            </DownloadLink>
          </div>
        </Card>
        <div className="grid grid-cols-1 gap-4 lg:grid-cols-2">
          {[...exportGroups()].map(([title, items]) => (
            <TableCard key={title} title={title}>
              <ul>
                {items
                  .filter(({ tipsOnly }) => !tipsOnly || tips?.enabled)
                  .map((item) => (
                    <ExportRow key={item.kind} item={item} period={period} disabled={inverted} />
                  ))}
              </ul>
            </TableCard>
          ))}
        </div>
        <p className="text-ink-soft text-sm">
          {translate(
            "Les montants sont exacts au centime. Dans le fichier Excel, montants et quantités sont des nombres (à additionner directement) ; codes-barres et téléphones restent du texte. Aucune cellule n'est une formule.",
          )}
        </p>
        <DiagnosticCard />
        <RetentionCard />
      </div>
    </>
  );
}

function ExportRow({
  item,
  period,
  disabled,
}: {
  item: ExportItem;
  period: ExportPeriod;
  disabled: boolean;
}) {
  const file = `${item.kind}.csv`;
  return (
    <li className="flex flex-wrap items-center justify-end gap-x-3 gap-y-2 border-line border-t px-4 py-3">
      <IconFileSpreadsheet aria-hidden size={22} className="shrink-0 text-ink-soft" />
      <div className="min-w-0 grow basis-48">
        <p className="font-semibold">{item.label}</p>
        <p className="text-ink-soft text-sm">
          {item.hint} {item.snapshot && translate('(état à ce jour)')}
        </p>
      </div>
      <div className="flex gap-2">
        <DownloadLink
          disabled={disabled}
          href={exportUrl(file, period, 'xlsx')}
          aria-label={`${translate('Télécharger en Excel')} — ${item.label}`}
        >
          {translate('Excel')}
        </DownloadLink>
        <DownloadLink
          disabled={disabled}
          href={exportUrl(file, period)}
          aria-label={`${translate('Télécharger')} — ${item.label}`}
        >
          {translate('CSV')}
        </DownloadLink>
      </div>
    </li>
  );
}
