import type { LedgerEntry } from '../api/records/customers.ts';
import { paymentReferenceText } from '../checkout/tenders/mobile-money.ts';
import { formatShortDateTime } from '../format/dates.ts';
import { currencyUnit } from '../format/locale.ts';
import { formatSignedMoney } from '../format/money.ts';
import { markTranslatable, translate, translatedTable } from '../language/translate.ts';
import { DrawerSection } from '../ui/dialogs/drawer-section.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { REPAYMENT_METHOD_LABELS } from './repayment-form.tsx';

const LEDGER_KIND_LABELS = translatedTable<LedgerEntry['kind']>(
  markTranslatable({
    credit_sale: 'Vente à crédit',
    repayment: 'credit::Remboursement',
    adjustment_increase: 'Ajustement (+)',
    adjustment_decrease: 'Ajustement (−)',
  }),
);

export function CreditHistory({
  entries,
  error,
}: {
  entries: readonly LedgerEntry[] | undefined;
  error: unknown;
}) {
  return (
    <DrawerSection title={translate('Historique du carnet')}>
      {error !== undefined || !entries ? (
        <LoadState data={entries} error={error} />
      ) : entries.length === 0 ? (
        <p className="text-ink-soft text-sm">{translate('Aucune opération.')}</p>
      ) : (
        <Table>
          <thead>
            <tr>
              <TableHeaderCell>{translate('Date')}</TableHeaderCell>
              <TableHeaderCell>{translate('Opération')}</TableHeaderCell>
              <TableHeaderCell right>{translate('Montant')}</TableHeaderCell>
            </tr>
          </thead>
          <tbody>
            {entries.map((entry) => (
              <EntryRow key={entry.entryId} entry={entry} />
            ))}
          </tbody>
        </Table>
      )}
    </DrawerSection>
  );
}

function EntryRow({ entry }: { entry: LedgerEntry }) {
  const { kind, amount, occurredAt, paymentMethod, reference, note } = entry;
  const increases = kind === 'credit_sale' || kind === 'adjustment_increase';
  return (
    <TableRow>
      <TableCell className="text-ink-soft">{formatShortDateTime(occurredAt)}</TableCell>
      <TableCell>
        {LEDGER_KIND_LABELS[kind] ?? kind}
        {paymentMethod && paymentMethod !== 'cash' && (
          <span className="wrap-anywhere block text-xs">
            {REPAYMENT_METHOD_LABELS[paymentMethod]}
            {reference && ` · ${paymentReferenceText(paymentMethod, reference)}`}
          </span>
        )}
        {note && (
          <span className="wrap-anywhere block text-ink-soft text-xs">
            <bdi>{note}</bdi>
          </span>
        )}
      </TableCell>
      <TableCell right className={`font-semibold ${increases ? 'text-bad' : 'text-ok'}`}>
        <LeftToRight className="whitespace-nowrap">
          {formatSignedMoney(increases ? amount : `-${amount}`)}
        </LeftToRight>{' '}
        <span className="whitespace-nowrap font-normal text-xs">{currencyUnit()}</span>
      </TableCell>
    </TableRow>
  );
}
