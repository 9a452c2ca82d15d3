import { IconPackageImport, IconPlus } from '@tabler/icons-react';
import { useEffect, useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { type TransfersOverview, transfersApi } from '../api/calls/transfers-api.ts';
import { sessionHas, useSession } from '../api/session.ts';
import { translate } from '../language/translate.ts';
import { errorMessage } from '../refusals/error-text.ts';
import { Button } from '../ui/buttons/button.tsx';
import { RefreshButton } from '../ui/buttons/refresh-button.tsx';
import { PageHeader } from '../ui/headers.tsx';
import { TableCard } from '../ui/lists/table-card.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { Alert, EmptyState } from '../ui/notices.tsx';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { useToast } from '../ui/toasts.tsx';
import { type OpenDialog, TransferDialogs } from './transfer-dialogs.tsx';
import { TransferRequestTable, TransferTable } from './transfer-tables.tsx';

/** Stock on its way between outlets and tills. It leaves without the internet, and arrives through the cloud. */
export default function TransfersPage() {
  const { me } = useSession();
  const { data, error, reload } = useApiData(transfersApi.overview);
  const { offline, refresh } = useCloudRefresh(reload);
  const [open, setOpen] = useState<OpenDialog>();

  return (
    <>
      <PageHeader
        title={translate('Transferts')}
        sub={translate(
          "Envoyez du stock à un autre magasin ou à une autre caisse. L'envoi fonctionne sans internet ; la réception passe par le cloud.",
        )}
        actions={
          <>
            <RefreshButton loading={refresh.busy} onClick={refresh.submit} />
            {sessionHas(me, 'stock.transfer_request') && (
              <Button size="touch" onClick={() => setOpen({ kind: 'new request' })}>
                <IconPackageImport aria-hidden size={20} className="max-sm:hidden" />
                {translate('Demander du stock')}
              </Button>
            )}
            {sessionHas(me, 'stock.transfer') && (
              <Button size="touch" variant="primary" onClick={() => setOpen({ kind: 'editor' })}>
                <IconPlus aria-hidden size={20} />
                {translate('Nouveau transfert')}
              </Button>
            )}
          </>
        }
      />
      <div className="grid grid-cols-1 gap-4">
        {offline && (
          <Alert tone="warn">
            {translate(
              "Cloud injoignable : les transferts reçus d'autres caisses s'afficheront une fois en ligne. L'envoi reste possible.",
            )}
          </Alert>
        )}
        {data?.destinations === null && (
          <Alert tone="warn">
            {translate(
              "Les magasins et caisses de destination s'afficheront après une première connexion à internet.",
            )}
          </Alert>
        )}
        <LoadState data={data} error={error} />
        {data && <Lists overview={data} onOpen={setOpen} />}
      </div>
      {data && <TransferDialogs overview={data} open={open} onOpen={setOpen} onChanged={reload} />}
    </>
  );
}

/** Asks the cloud for news: without a word when the page opens, and with one when somebody asks. */
function useCloudRefresh(reload: () => Promise<void>) {
  const toast = useToast();
  const [offline, setOffline] = useState(false);
  useEffect(() => {
    void transfersApi
      .refresh()
      .then(
        ({ online }) => setOffline(!online),
        () => {},
      )
      .then(reload);
  }, [reload]);

  const refresh = useSubmit(async () => {
    try {
      const { online } = await transfersApi.refresh();
      setOffline(!online);
      if (online) toast(translate('Transferts à jour.'));
      else toast(translate('Cloud injoignable : liste locale affichée.'), 'bad');
    } catch (error) {
      toast(errorMessage(error), 'bad');
    }
    await reload();
  });
  return { offline, refresh };
}

function Lists({ overview, onOpen }: { overview: TransfersOverview; onOpen: (dialog: OpenDialog) => void }) {
  const { me } = useSession();
  const { transfers, requests, destinations } = overview;
  const mayRequest = sessionHas(me, 'stock.transfer_request');
  const openTransfer = (id: string) => onOpen({ kind: 'transfer', id });
  return (
    <>
      <TableCard
        title={translate('À réceptionner')}
        sub={translate('Transferts envoyés à cette caisse ou à son magasin.')}
      >
        <TransferTable
          transfers={transfers.filter(({ receivable }) => receivable)}
          destinations={destinations}
          onOpen={openTransfer}
          empty={<EmptyState title={translate('Rien à réceptionner')} />}
        />
      </TableCard>
      {(requests.length > 0 || mayRequest) && (
        <TableCard
          title={translate('Demandes de transfert')}
          sub={translate(
            'Stock demandé par un autre magasin, ou par ce magasin. Une demande se fait sans internet ; elle part au prochain envoi.',
          )}
        >
          <TransferRequestTable
            requests={requests}
            destinations={destinations}
            onOpen={(id) => onOpen({ kind: 'request', id })}
            empty={
              <EmptyState
                title={translate('Aucune demande')}
                sub={translate('« Demander du stock » : un autre magasin prépare le transfert.')}
              />
            }
          />
        </TableCard>
      )}
      <TableCard title={translate('Tous les transferts')}>
        <TransferTable
          transfers={transfers}
          destinations={destinations}
          onOpen={openTransfer}
          empty={
            <EmptyState
              title={translate('Aucun transfert')}
              sub={
                sessionHas(me, 'stock.transfer') &&
                translate('Créez un transfert pour envoyer du stock à un autre magasin.')
              }
            />
          }
        />
      </TableCard>
    </>
  );
}
