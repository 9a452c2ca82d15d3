/*
 * Lets the user choose days and a provider, then shows the mobile money payments of that choice
 * with totals, downloads and a comparison with a statement. The draft is the one source: the range
 * is derived from it on each render and goes to the payments as well as to the statement card, so
 * both speak of the same days. A start after the end replaces the payments with a warning and
 * disables the comparison, so that range is not asked for.
 */
import { MOBILE_MONEY_LABEL } from '@kavru/domain/mobile-money-statement';
import { useApiData } from '../api/api-data.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { MobileMoneyRange, MobileMoneyReport } from '../api/records/reports.ts';
import { useSession } from '../api/session.ts';
import { mobileMoneyProviders } from '../checkout/tenders/mobile-money.ts';
import { translate } from '../language/translate.ts';
import { DownloadLink } from '../ui/buttons/download-link.tsx';
import { DateField } from '../ui/forms/date-field.tsx';
import { Field, Select } from '../ui/forms/fields.tsx';
import { useDraft } from '../ui/forms/use-draft.ts';
import { PageHeader } from '../ui/headers.tsx';
import { TableCard } from '../ui/lists/table-card.tsx';
import { Alert } from '../ui/notices.tsx';
import { MobileMoneyPaymentsTable } from './mobile-money-payments.tsx';
import { ReportCard, ReportResult } from './report-parts.tsx';
import { StatementCard } from './statement-match.tsx';

/** What was paid by telephone at this till, to hold against the providers' statements. */
export default function MobileMoneyReportPage() {
  const { me } = useSession();
  // Serves as the starting value and the latest day of both date fields, and as the fallback when
  // one of them is cleared.
  const today = me.businessDate;
  // Opens on the business day alone, with no provider picked.
  const draft = useDraft({ from: today, to: today, provider: '' });
  const { from, to, provider } = draft.values;
  // A new object on each render, which is why the request below depends on its fields. A provider
  // that is not chosen is passed on as null.
  const range = { from, to, provider: provider || null };

  // The dates are compared as text, which for year-month-day strings gives the order of the days:
  // '2026-03-01' is greater than '2026-02-28'. Equal dates pass and mean a single day. The
  // statement card is rebuilt through its key when the choice changes, whereas the payments stay
  // mounted and rely on their dependencies.
  return (
    <>
      <PageHeader
        title={translate('Mobile money')}
        sub={translate(
          "Les paiements mobile money enregistrés par cette caisse, à rapprocher du relevé de l'opérateur.",
        )}
      />
      <div className="space-y-4">
        <div className="grid max-w-2xl grid-cols-2 gap-3 sm:grid-cols-3">
          <Field label={translate('Du')}>
            <DateField max={today} value={from} onChange={(date) => draft.change({ from: date || today })} />
          </Field>
          <Field label={translate('Au')}>
            <DateField max={today} value={to} onChange={(date) => draft.change({ to: date || today })} />
          </Field>
          <Field label={translate('Opérateur')} className="max-sm:col-span-full">
            <Select {...draft.text('provider')}>
              <option value="">{translate('Tous les opérateurs')}</option>
              {mobileMoneyProviders(me).map((key) => (
                <option key={key} value={key}>
                  {MOBILE_MONEY_LABEL[key]}
                </option>
              ))}
            </Select>
          </Field>
        </div>
        {from > to ? (
          <Alert tone="warn">{translate('La date de début doit précéder la date de fin.')}</Alert>
        ) : (
          <Payments range={range} />
        )}
        {/* A comparison belongs to the days and the provider that it was made for, also one that is still under way. */}
        <StatementCard key={`${from}|${to}|${provider}`} range={range} disabled={from > to} />
      </div>
    </>
  );
}

/**
 * With no payments in the range the table is left out altogether, and the empty text of the totals
 * is what tells the user so.
 */
function Payments({ range }: { range: MobileMoneyRange }) {
  // Depending on the range itself would look like a change on each render, as the page builds that
  // object anew; its three values change just when the user's choice does.
  const loaded = useApiData(() => tillApi.reportsMobileMoney(range), [range.from, range.to, range.provider]);
  return (
    <ReportResult of={loaded}>
      {({ totals, rows }) => (
        <>
          <Totals totals={totals} range={range} />
          {rows.length > 0 && (
            <TableCard title={translate('Paiements')}>
              <MobileMoneyPaymentsTable rows={rows} />
            </TableCard>
          )}
        </>
      )}
    </ReportResult>
  );
}

/**
 * Both downloads are made from the same range as the figures, so a file covers the days and the
 * provider on screen. The net is taken from the report as it stands and is not worked out here
 * from the two amounts before it.
 */
function Totals({ totals, range }: { totals: MobileMoneyReport['totals']; range: MobileMoneyRange }) {
  return (
    <ReportCard
      title={translate('Totaux par opérateur')}
      action={
        <div className="flex flex-wrap gap-2">
          <DownloadLink href={tillApi.mobileMoneyExportUrl(range)}>
            {translate('Télécharger CSV')}
          </DownloadLink>
          <DownloadLink href={tillApi.mobileMoneyExportUrl(range, 'xlsx')}>
            {translate('Télécharger en Excel')}
          </DownloadLink>
        </div>
      }
      empty={translate('Aucun paiement mobile money sur cette période')}
      rows={totals}
      columns={(column) => [
        column.text(translate('Opérateur'), (row) => MOBILE_MONEY_LABEL[row.provider]),
        column.figure(translate('Paiements'), (row) => row.count),
        column.money(translate('Encaissé'), (row) => row.in, { secondary: true }),
        column.money(translate('Remboursé'), (row) => row.out, { secondary: true }),
        column.money(translate('Net'), (row) => row.net, { strong: true }),
      ]}
    />
  );
}
