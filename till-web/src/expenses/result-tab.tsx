import { useApiData } from '../api/api-data.ts';
import { expensesApi, type ProfitAndLoss } from '../api/calls/expenses-api.ts';
import type { Period } from '../api/periods.ts';
import { currencyUnitMark } from '../format/locale.ts';
import { formatDecimal } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { Card, SectionHeader } from '../ui/headers.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { Alert } from '../ui/notices.tsx';
import { FigureRow } from '../ui/values/figures.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { Money } from '../ui/values/money.tsx';
import { formatDeduction } from './expense-figures.ts';
import { periodDates } from './period-dates.ts';

export function ResultTab({ period }: { period: Period }) {
  const { data, error, loading } = useApiData(() => expensesApi.pnl(period), [period.from, period.to]);
  if (loading) return <LoadState data={undefined} error={undefined} />;
  if (error !== undefined || !data) return <LoadState data={data} error={error} />;
  const { pnl } = data;

  return (
    <div className="grid grid-cols-1 items-start gap-4 lg:grid-cols-[minmax(0,1fr)_18rem]">
      <Card>
        <SectionHeader
          title={translate('Résultat du {from} au {to}', periodDates(pnl))}
          sub={translate("Ventes hors TVA, moins le coût d'achat de ce qui a été vendu, moins les dépenses.")}
        />
        <Rows pnl={pnl} />
        <Net net={pnl.net} />
      </Card>
      <div className="grid grid-cols-1 gap-4">
        {pnl.costUnknownLines > 0 && (
          <Alert tone="warn">
            {translate(
              "{n} ligne(s) vendue(s) sans coût d'achat connu : la marge est surestimée. Renseignez le coût dans le catalogue ou recevez la marchandise par « Achats ».",
              { n: pnl.costUnknownLines },
            )}
          </Alert>
        )}
        <Card className="text-ink-soft text-sm">
          {translate(
            "Les dépenses sont comptées telles que payées (TVA comprise). Les achats de marchandises ne sont pas des dépenses : ils entrent dans le coût d'achat au moment de la vente.",
          )}
        </Card>
      </div>
    </div>
  );
}

function Rows({ pnl }: { pnl: ProfitAndLoss }) {
  return (
    <dl className="divide-y divide-line">
      <Row label={translate('Ventes HT (retours déduits)')} figure={formatDecimal(pnl.salesHt)} />
      <Row label={translate("Coût d'achat des articles vendus")} figure={formatDeduction(pnl.cogs)} />
      <Row
        label={translate('Marge brute')}
        figure={formatDecimal(pnl.grossMargin)}
        className="font-bold *:text-ink"
      />
      {pnl.expenses.map(({ categoryId, name, total }) => (
        <Row
          key={categoryId}
          label={name}
          figure={formatDeduction(total)}
          className="ps-5 text-ink-soft text-sm"
        />
      ))}
      <Row label={translate('Total des dépenses')} figure={formatDeduction(pnl.expensesTotal)} />
    </dl>
  );
}

function Row({ label, figure, className = '' }: { label: string; figure: string; className?: string }) {
  return (
    <FigureRow label={<bdi>{label}</bdi>} className={`py-2.5 ${className}`}>
      <LeftToRight>{figure}</LeftToRight>
    </FigureRow>
  );
}

function Net({ net }: { net: string }) {
  const isLoss = net.startsWith('-');
  return (
    <p
      className={`mt-2 flex flex-wrap justify-between gap-x-4 rounded-key px-4 py-3 font-bold text-xl ${isLoss ? 'bg-bad-wash text-bad' : 'bg-ok-wash text-ok'}`}
    >
      <span>{isLoss ? translate('result::Perte') : translate('Bénéfice')}</span>
      <Money value={net} unit={currencyUnitMark()} />
    </p>
  );
}
