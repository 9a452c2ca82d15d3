import { IconShield } from '@tabler/icons-react';
import { useState } from 'react';
import { lotsApi } from '../api/calls/lots-api.ts';
import type { LotTrace } from '../api/records/stock.ts';
import { formatLotDate, formatShortDateTime } from '../format/dates.ts';
import { formatQuantity } from '../format/money.ts';
import { saleNumber } from '../format/short-id.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { Modal } from '../ui/dialogs/dialogs.tsx';
import { Field, Input } from '../ui/forms/fields.tsx';
import { useLongList } from '../ui/lists/long-list.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { Alert, EmptyState } from '../ui/notices.tsx';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { LotStatusBadge } from './entries/lot-fields.tsx';
import { Quantity } from './stock-cells.tsx';

/** Finds the sales that carried a lot, so that their customers can be warned. */
export function LotTraceDialog({ onClose }: { onClose: () => void }) {
  const [typed, setTyped] = useState('');
  const [results, setResults] = useState<readonly LotTrace[]>();
  const { busy, refusal, submit } = useSubmit(async () => {
    const lotNumber = typed.trim();
    if (lotNumber !== '') setResults((await lotsApi.recallLookup({ lotNumber })).results);
  });
  return (
    <Modal title={translate("Traçabilité d'un lot")} width={640} height={560} onClose={onClose}>
      <div className="grid grid-cols-1 gap-4">
        <form className="flex items-end gap-2" onSubmit={submit}>
          <Field label={translate('N° de lot')} className="grow">
            <Input
              mono
              data-takes-scan
              dir="ltr"
              autoComplete="off"
              value={typed}
              onChange={({ target }) => setTyped(target.value)}
            />
          </Field>
          <Button type="submit" variant="primary" loading={busy}>
            {translate('Rechercher')}
          </Button>
        </form>
        {refusal ? (
          <Alert>{refusal}</Alert>
        ) : results?.length === 0 ? (
          <EmptyState title={translate('Aucun lot avec ce numéro.')} />
        ) : (
          results?.map((trace) => <TracedLot key={trace.lot.lotId} {...trace} />)
        )}
      </div>
    </Modal>
  );
}

function TracedLot({ lot, sales }: LotTrace) {
  return (
    <section className="grid grid-cols-1 gap-2">
      <div className="flex flex-wrap items-center gap-x-2">
        <IconShield aria-hidden size={20} className="text-ink-soft" />
        <bdi className="font-bold">{lot.nameFr}</bdi>
        <LeftToRight className="text-ink-soft text-xs">
          {lot.sku} · {lot.lotNumber}
        </LeftToRight>
        <LotStatusBadge status={lot.status} />
      </div>
      <p className="text-sm">
        {translate('Reste en stock : {q}', { q: formatQuantity(lot.onHand) })} ·{' '}
        {translate('Péremption : {d}', { d: formatLotDate(lot.expiryDate) })}
      </p>
      {sales.length === 0 ? (
        <p className="text-ink-soft text-sm">{translate('Aucune vente de ce lot.')}</p>
      ) : (
        <Sales sales={sales} />
      )}
    </section>
  );
}

function Sales({ sales }: Pick<LotTrace, 'sales'>) {
  const { shown, more } = useLongList(sales);
  return (
    <>
      <Table>
        <thead>
          <tr>
            <TableHeaderCell>{translate('Ticket')}</TableHeaderCell>
            <TableHeaderCell secondary>{translate('Date')}</TableHeaderCell>
            <TableHeaderCell right>{translate('Quantité')}</TableHeaderCell>
            <TableHeaderCell right secondary>
              {translate('Retourné')}
            </TableHeaderCell>
            <TableHeaderCell>{translate('Client')}</TableHeaderCell>
          </tr>
        </thead>
        <tbody>
          {shown.map((sale, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two lines of one sale may have taken from the lot.
            <TableRow key={`${sale.saleId} ${place}`}>
              <TableCell>
                <LeftToRight>{saleNumber(sale)}</LeftToRight>
              </TableCell>
              <TableCell secondary mono>
                {formatShortDateTime(sale.postedAt)}
              </TableCell>
              <TableCell right>
                <Quantity value={sale.quantity} />
              </TableCell>
              <TableCell right secondary>
                <Quantity value={sale.returned} />
              </TableCell>
              <TableCell>
                <bdi>{sale.customerName ?? translate('Anonyme')}</bdi>
              </TableCell>
            </TableRow>
          ))}
        </tbody>
      </Table>
      {more}
    </>
  );
}
