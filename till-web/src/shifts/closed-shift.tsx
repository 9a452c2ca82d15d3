/*
 * Shows the result of a closed shift: counted against expected cash with the difference between
 * them, and the tips of the session in cash and by card. The amounts come ready from the shift and
 * its tips; nothing is added up here, only formatted. The two sections are independent of each
 * other, and only the tips one makes a request, to put names to staff ids.
 */
import { useApiData } from '../api/api-data.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { Shift, ShiftTips } from '../api/records/shift.ts';
import { formatDateTime } from '../format/dates.ts';
import { currencyUnit } from '../format/locale.ts';
import { formatDecimal, formatSignedMoney, isZeroDecimal } from '../format/money.ts';
import { shortId } from '../format/short-id.ts';
import { translate } from '../language/translate.ts';
import { Card, SectionHeader, SubsectionTitle } from '../ui/headers.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { Figure, Figures } from '../ui/values/figures.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { Money } from '../ui/values/money.tsx';

/** What the count came to. Only now may anybody read what was expected. */
export function ClosedShiftSummary({ shift }: { shift: Shift }) {
  // `expectedCash` already contains `cashTips`; the label names them as a part of it, and they
  // must not be added again. `variance` is counted minus expected: 300.50 against 313.00 gives
  // -12.50.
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
      <p className="mt-3 text-ink-soft text-sm">
        {translate(
          "L'écart est enregistré tel quel — l'historique n'est jamais modifié pour équilibrer la caisse.",
        )}
      </p>
    </Card>
  );
}

/**
 * Zero is dealt with first, so the sign below only has to tell missing from surplus. '-12.50' is
 * shown as missing, '5.00' as a surplus, and '0.00' as no difference at all.
 */
function Variance({ amount }: { amount: string }) {
  const label = translate('Écart');
  if (isZeroDecimal(amount)) {
    return (
      <Figure label={label} className="text-ok">
        {translate('Aucun écart')}
      </Figure>
    );
  }
  // The amount is a decimal text, so its sign is read from the first character without turning it
  // into a number. A surplus is coloured as a warning: it is a difference too.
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
  // `count` is shown as it comes, with the reversals named as a part of it: 5 tips with 1 reversal
  // read '5 (dont 1 annulé(s))'. `byStaff` may be empty, and then the table is left out, headings
  // included.
  const { cash, card, count, reversals, byStaff } = tips;
  // Asked only for the names. The amounts do not wait for it.
  const { data: device } = useApiData(() => tillApi.device());
  // Falls back to a shortened id while the names load, if they cannot be read, or for somebody who
  // is not in the device's staff list. Each row therefore has something to identify its person.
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
