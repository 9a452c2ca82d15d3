import { IconBuildingStore, IconBuildingWarehouse, IconDeviceDesktop, IconPlus } from '@tabler/icons-react';
import { useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { multiOutletApi, type Outlet } from '../api/calls/outlet-api.ts';
import { sessionHas, useSession } from '../api/session.ts';
import { formatDateTime } from '../format/dates.ts';
import { shortId } from '../format/short-id.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { PageHeader } from '../ui/headers.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { TableCard } from '../ui/lists/table-card.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { Alert, Badge, EmptyState } from '../ui/notices.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { AddTillDialog } from './installation-code.tsx';
import { AddOutletDialog } from './new-outlet.tsx';
import { OutletPricesCard } from './outlet-prices.tsx';

/** The shop's stores and their tills, as the cloud knows them. */
export default function RegistersPage() {
  const mayAdd = sessionHas(useSession().me, 'shop.outlets');
  const { data: status, error, reload } = useApiData(multiOutletApi.status);
  const [adding, setAdding] = useState(false);

  return (
    <>
      <PageHeader
        title={translate('Caisses et magasins')}
        sub={translate(
          "Chaque caisse vend seule, même sans internet. Les retours d'un ticket d'une autre caisse et le crédit client partagé passent par le cloud.",
        )}
        actions={
          mayAdd && (
            <Button variant="primary" size="touch" disabled={!status?.online} onClick={() => setAdding(true)}>
              <IconPlus aria-hidden size={20} />
              {translate('Ajouter un magasin')}
            </Button>
          )
        }
      />
      <div className="grid gap-4">
        <LoadState data={status} error={error} />
        {status?.online === false && (
          <Alert tone="warn">
            {translate(
              "Cloud injoignable : la liste des caisses s'affichera une fois en ligne. La vente continue normalement.",
            )}
          </Alert>
        )}
        {status?.online && status.outlets.length === 0 && (
          <EmptyState icon={<IconBuildingStore size={28} />} title={translate('Aucun magasin')} />
        )}
        {status?.outlets.map((outlet) => (
          <OutletCard
            key={outlet.outletId}
            outlet={outlet}
            here={status}
            mayAdd={mayAdd}
            onTillAdded={reload}
          />
        ))}
        {mayAdd && status?.online && <OutletPricesCard outletCount={status.outlets.length} />}
      </div>
      {adding && <AddOutletDialog onClose={() => setAdding(false)} onChanged={reload} />}
    </>
  );
}

function OutletCard({
  outlet,
  here,
  mayAdd,
  onTillAdded,
}: {
  outlet: Outlet;
  here: { outletId: string; deviceId: string };
  mayAdd: boolean;
  /** Or may have been: a new till joins while its code is on this screen. */
  onTillAdded: () => void;
}) {
  const [addingTill, setAddingTill] = useState(false);
  const warehouse = outlet.kind === 'warehouse';
  const Icon = warehouse ? IconBuildingWarehouse : IconBuildingStore;
  return (
    <TableCard
      icon={<Icon aria-hidden size={20} />}
      title={
        <span className="flex shrink! flex-wrap items-center gap-x-2">
          <bdi className="wrap-anywhere">{outlet.name}</bdi>
          {warehouse && <Badge>{translate('Entrepôt')}</Badge>}
          {outlet.outletId === here.outletId && <Badge tone="brand">{translate('Ce magasin')}</Badge>}
        </span>
      }
      sub={translate('{n} caisse(s)', { n: outlet.registers.filter(({ revoked }) => !revoked).length })}
      action={
        mayAdd && <Button onClick={() => setAddingTill(true)}>{translate('Ajouter une caisse')}</Button>
      }
    >
      {outlet.registers.length === 0 ? (
        <EmptyState title={translate("Aucune caisse dans ce magasin pour l'instant.")} />
      ) : (
        <RegisterTable registers={outlet.registers} ownDeviceId={here.deviceId} />
      )}
      {addingTill && (
        <AddTillDialog
          outlet={outlet}
          onClose={() => {
            setAddingTill(false);
            onTillAdded();
          }}
        />
      )}
    </TableCard>
  );
}

function RegisterTable({ registers, ownDeviceId }: { registers: Outlet['registers']; ownDeviceId: string }) {
  return (
    <Table>
      <thead>
        <tr className="max-sm:*:whitespace-normal">
          <TableHeaderCell>{translate('Caisse')}</TableHeaderCell>
          <TableHeaderCell>{translate('Dernier contact')}</TableHeaderCell>
          <TableHeaderCell right secondary>
            {translate("En attente d'envoi")}
          </TableHeaderCell>
          <TableHeaderCell>{translate('Statut')}</TableHeaderCell>
        </tr>
      </thead>
      <tbody>
        {registers.map(({ registerId, deviceId, lastSeenAt, pending, revoked }) => (
          <TableRow key={`${registerId} ${deviceId}`}>
            <TableCell>
              <span className="flex flex-wrap items-center gap-x-2">
                <IconDeviceDesktop aria-hidden size={18} className="text-ink-soft max-sm:hidden" />
                <LeftToRight>{shortId(registerId)}</LeftToRight>
                {deviceId === ownDeviceId && (
                  <span className="text-ink-soft text-xs">{translate('(cette caisse)')}</span>
                )}
              </span>
            </TableCell>
            <TableCell>{lastSeenAt ? formatDateTime(lastSeenAt) : '—'}</TableCell>
            <TableCell right secondary mono>
              {pending ?? '—'}
            </TableCell>
            <TableCell>
              <Badge tone={revoked ? 'bad' : 'ok'} dot={!revoked}>
                {translate(revoked ? 'Révoquée' : 'Active')}
              </Badge>
            </TableCell>
          </TableRow>
        ))}
      </tbody>
    </Table>
  );
}
