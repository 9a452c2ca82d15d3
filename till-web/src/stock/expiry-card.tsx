import { IconCalendarExclamation } from '@tabler/icons-react';
import { useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { EXPIRY_DAYS, lotsApi } from '../api/calls/lots-api.ts';
import type { StockedProduct } from '../api/records/catalogue.ts';
import type { Lot } from '../api/records/stock.ts';
import { sessionHas, useSession } from '../api/session.ts';
import { formatLotDate } from '../format/dates.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { Select } from '../ui/forms/fields.tsx';
import { useLongList } from '../ui/lists/long-list.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { TableCard } from '../ui/lists/table-card.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { EmptyState } from '../ui/notices.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { LotStatusBadge } from './entries/lot-fields.tsx';
import { LotTraceDialog } from './lot-trace.tsx';
import { ALERTS_PAGE, NameAndSku, Quantity } from './stock-cells.tsx';

const HORIZONS = [7, 15, 30, 60, 90];

interface OpenProducts {
  products: ReadonlyMap<string, StockedProduct>;
  onOpen: (product: StockedProduct, lotId: string) => void;
}

/** The lots on the shelves that must go, or soon will. They are read again when the revision changes. */
export function ExpiryAlertsPanel({ revision, ...rows }: OpenProducts & { revision: number }) {
  const { me } = useSession();
  const [days, setDays] = useState(EXPIRY_DAYS);
  const [tracing, setTracing] = useState(false);
  const { data, error } = useApiData(() => lotsApi.expiry(days), [days, revision]);
  const lots = data && [...data.recalled, ...data.expired, ...data.expiring];

  return (
    <TableCard
      icon={<IconCalendarExclamation aria-hidden size={22} className="text-warn" />}
      title={translate('Péremptions et rappels')}
      sub={translate(
        'Lots en stock périmés, rappelés ou qui expirent bientôt (premier périmé, premier vendu).',
      )}
      action={
        <div className="flex flex-wrap gap-2">
          <Select
            className="w-32"
            aria-label={translate("Horizon d'alerte")}
            value={days}
            onChange={({ target }) => setDays(Number(target.value))}
          >
            {HORIZONS.map((n) => (
              <option key={n} value={n}>
                {n === 7 ? translate('7 jours') : translate('{n} jours', { n })}
              </option>
            ))}
          </Select>
          {sessionHas(me, 'stock.recall') && (
            <Button onClick={() => setTracing(true)}>{translate('Rechercher un lot')}</Button>
          )}
        </div>
      }
    >
      {error !== undefined || !lots ? (
        <LoadState data={lots} error={error} className="m-4" />
      ) : lots.length === 0 ? (
        <EmptyState
          title={translate('Aucun lot à surveiller')}
          sub={translate('Rien de périmé, rappelé ou proche de la péremption.')}
        />
      ) : (
        <Lots lots={lots} {...rows} />
      )}
      {tracing && <LotTraceDialog onClose={() => setTracing(false)} />}
    </TableCard>
  );
}

function Lots({
  lots,
  products,
  onOpen,
}: OpenProducts & { lots: readonly (Lot & { sku: string; nameFr: string })[] }) {
  const { shown, more } = useLongList(lots, { page: ALERTS_PAGE });
  return (
    <>
      <Table>
        <thead>
          <tr>
            <TableHeaderCell>{translate('Produit')}</TableHeaderCell>
            <TableHeaderCell secondary>{translate('Lot')}</TableHeaderCell>
            <TableHeaderCell secondary>{translate('Péremption')}</TableHeaderCell>
            <TableHeaderCell right secondary>
              {translate('En stock')}
            </TableHeaderCell>
            <TableHeaderCell>{translate('État')}</TableHeaderCell>
          </tr>
        </thead>
        <tbody>
          {shown.map((lot) => {
            const product = products.get(lot.productId);
            return (
              <TableRow key={lot.lotId} onClick={product && (() => onOpen(product, lot.lotId))}>
                <TableCell>
                  <NameAndSku name={lot.nameFr} sku={lot.sku} />
                  <div className="text-xs sm:hidden">
                    <LeftToRight>{lot.lotNumber}</LeftToRight> · <bdi>{formatLotDate(lot.expiryDate)}</bdi>
                  </div>
                </TableCell>
                <TableCell secondary className="min-w-36">
                  <LeftToRight className="wrap-anywhere">{lot.lotNumber}</LeftToRight>
                </TableCell>
                <TableCell secondary mono>
                  {formatLotDate(lot.expiryDate)}
                </TableCell>
                <TableCell right secondary>
                  <Quantity value={lot.onHand} />
                </TableCell>
                <TableCell>
                  <LotStatusBadge status={lot.status} />
                </TableCell>
              </TableRow>
            );
          })}
        </tbody>
      </Table>
      {more}
    </>
  );
}
