import { tillApi } from '../api/calls/till-api.ts';
import type { Shift, ShiftCash, ShiftTips } from '../api/records/shift.ts';
import { formatDateTime } from '../format/dates.ts';
import { currencyUnit } from '../format/locale.ts';
import { formatDecimal, formatSignedMoney, isZeroDecimal } from '../format/money.ts';
import { shortId } from '../format/short-id.ts';
import { markTranslatable, translate } from '../language/translate.ts';
import { useApiData } from '../shell/api-data.ts';
import { Card, SectionHeader, SubsectionTitle } from '../ui/headers.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { Figure, FigureRow, Figures } from '../ui/values/figures.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { Money } from '../ui/values/money.tsx';

/** What the count came to. Only now may anybody read what was expected. */
export function ClosedShiftSummary({ shift, cash }: { shift: Shift; cash: ShiftCash }) {
  const { closedAt, countedCash, expectedCash, cashTips, variance } = shift;
  return (
    <Card>
      <SectionHeader title={translate('Caisse clôturée')} sub={closedAt && formatDateTime(closedAt)} />
      <Figures>
        <Figure label={translate('Comptées')}>
          <Money value={countedCash} />
        </Figure>
        <Figure
          label={
            cashTips
              ? translate('Attendues (dont {tips} de pourboires)', { tips: formatDecimal(cashTips) })
              : translate('Attendues')
          }
        >
          <Money value={expectedCash} />
        </Figure>
        <Variance amount={variance ?? '0'} />
      </Figures>
      <ExpectedCash cash={cash} cashTips={cashTips} />
      <p className="mt-3 text-ink-soft text-sm">
        {translate(
          "L'écart est enregistré tel quel — l'historique n'est jamais modifié pour équilibrer la caisse.",
        )}
      </p>
    </Card>
  );
}

/** In the words of the buttons and pages that move the cash. */
const CASH_LABELS: Readonly<Record<ShiftCash[number]['kind'], string>> = {
  opening_float: markTranslatable('Fond de caisse'),
  cash_sale: markTranslatable('Ventes en espèces'),
  cash_refund: markTranslatable('Retours remboursés en espèces'),
  paid_in: markTranslatable("Entrée d'espèces"),
  paid_out: markTranslatable("Sortie d'espèces"),
  cash_drop: markTranslatable('Dépôt au coffre'),
  customer_repayment: markTranslatable('Remboursement carnet'),
  supplier_payment: markTranslatable('Paiement au fournisseur'),
  supplier_refund: markTranslatable('Remboursement reçu du fournisseur'),
};

/** Whoever is short sees which sum to look into. */
function ExpectedCash({ cash, cashTips = '0' }: { cash: ShiftCash; cashTips: string | undefined }) {
  const parts = cash.map(({ kind, amount }) => ({ label: translate(CASH_LABELS[kind]), amount }));
  if (!isZeroDecimal(cashTips)) parts.push({ label: translate('Pourboires en espèces'), amount: cashTips });
  if (parts.length === 0) return null;
  return (
    <section className="mt-4 max-w-md">
      <SubsectionTitle>{translate('Calcul des espèces attendues')}</SubsectionTitle>
      <dl className="grid gap-1">
        {parts.map(({ label, amount }) => (
          <FigureRow key={label} label={label}>
            <Money value={amount} currency={false} />
          </FigureRow>
        ))}
      </dl>
    </section>
  );
}

function Variance({ amount }: { amount: string }) {
  const label = translate('Écart');
  if (isZeroDecimal(amount)) {
    return (
      <Figure label={label} className="text-ok">
        {translate('Aucun écart')}
      </Figure>
    );
  }
  const missing = amount.startsWith('-');
  return (
    <Figure label={label} className={missing ? 'text-bad' : 'text-warn'}>
      <LeftToRight>{formatSignedMoney(amount)}</LeftToRight> {currencyUnit()}{' '}
      {missing ? translate('(manquant)') : translate('(excédent)')}
    </Figure>
  );
}

/** Tips are the staff's money: those in cash lie in the drawer, those by card do not. */
export function ShiftTipsSection({ tips }: { tips: ShiftTips }) {
  const { cash, card, count, reversals, byStaff } = tips;
  const { data: device } = useApiData(() => tillApi.device());
  const nameOf = (staffId: string) =>
    device?.staff.find((person) => person.staffId === staffId)?.displayName ?? shortId(staffId);

  return (
    <section>
      <SubsectionTitle>{translate('Pourboires de la session')}</SubsectionTitle>
      <Figures>
        <Figure label={translate('En espèces (dans le tiroir)')}>
          <Money value={cash} />
        </Figure>
        <Figure label={translate('Par carte (hors tiroir)')}>
          <Money value={card} />
        </Figure>
        <Figure label={translate('Nombre')}>
          {reversals > 0 ? translate('{n} (dont {r} annulé(s))', { n: count, r: reversals }) : String(count)}
        </Figure>
      </Figures>
      {byStaff.length > 0 && (
        <Table className="mt-3">
          <thead>
            <tr>
              <TableHeaderCell>{translate('Caissier')}</TableHeaderCell>
              <TableHeaderCell right>{translate('Espèces')}</TableHeaderCell>
              <TableHeaderCell right>{translate('Carte')}</TableHeaderCell>
            </tr>
          </thead>
          <tbody>
            {byStaff.map((person) => (
              <TableRow key={person.staffId}>
                <TableCell>
                  <bdi>{nameOf(person.staffId)}</bdi>
                </TableCell>
                <TableCell right>
                  <Money value={person.cash} currency={false} />
                </TableCell>
                <TableCell right>
                  <Money value={person.card} currency={false} />
                </TableCell>
              </TableRow>
            ))}
          </tbody>
        </Table>
      )}
    </section>
  );
}
