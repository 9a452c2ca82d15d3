/*
 * Shows the invoices, quotes and delivery notes of the till in a list, narrowed by kind and by a
 * search text. The page holds both filters, and a change of either loads the list again. What is
 * needed to open a document comes from useOpenedDocument, which is given the reload of the list;
 * the page passes it down to the rows, whose click opens a document, and draws its dialog and
 * refusal itself. The settings drawer opens from a button or from an address of its own, for users
 * who have the right.
 */
import { IconFileOff, IconSettings } from '@tabler/icons-react';
import { useEffect, useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { documentsApi } from '../api/calls/documents-api.ts';
import type { SalesDocument } from '../api/records/documents.ts';
import { sessionHas, useSession } from '../api/session.ts';
import { currentRoute } from '../base/hash-route.ts';
import { formatReceiptDate } from '../format/dates.ts';
import { NO_AMOUNT } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { SearchField } from '../ui/forms/search-field.tsx';
import { Card, PageHeader } from '../ui/headers.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { Alert, Badge, EmptyState } from '../ui/notices.tsx';
import { Tabs } from '../ui/tabs.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { Money } from '../ui/values/money.tsx';
import { DocumentSettingsDrawer } from './document-settings.tsx';
import { kindText, showsPrices } from './document-texts.ts';
import { type OpenedDocument, useOpenedDocument } from './use-opened-document.tsx';

/**
 * Arriving at this address opens the list with the settings drawer over it.
 */
const SETTINGS_ROUTE = '/documents/parametres';

/** This till's invoices, quotes and delivery notes. They are issued from a sale or from the ticket. */
export default function DocumentsPage() {
  // The right guards both ways in, the button and the address. Without it the address leads to the
  // plain list.
  const maySet = sessionHas(useSession().me, 'document.settings');
  const [kind, setKind] = useState<SalesDocument['kind'] | 'all'>('all');
  const [typed, setTyped] = useState('');
  // The address is read in the first render, before the effect below replaces it. Read any later,
  // it would already be the one of the list, and the drawer would stay closed.
  const [setting, setSetting] = useState(() => maySet && currentRoute() === SETTINGS_ROUTE);
  // Spaces around the text do not count: typing one after a word leaves the search as it was and
  // starts no new load.
  const search = typed.trim();
  // The search text is stored with the answer it led to, so that the notice for an empty list
  // names what was really searched, not what has been typed since. The tab for all kinds sends no
  // kind.
  const { data, error, reload } = useApiData(
    async () => ({ ...(await documentsApi.list(kind === 'all' ? undefined : kind, search)), search }),
    [kind, search],
  );
  const opened = useOpenedDocument(reload);

  useEffect(() => {
    // Replacing the address adds no step to the history, so going back does not land on the
    // settings again. It also means that a later reload of the page shows the list alone.
    if (currentRoute() === SETTINGS_ROUTE) window.location.replace('#/documents');
  }, []);

  // An error is looked at before the data, so a failed load shows its message even if an earlier
  // list is at hand.
  return (
    <>
      <PageHeader
        title={translate('Factures et devis')}
        sub={translate(
          'Factures (depuis une vente), devis (depuis le panier de la caisse) et bons de livraison.',
        )}
        actions={
          maySet && (
            <Button onClick={() => setSetting(true)}>
              <IconSettings aria-hidden size={20} />
              {translate('Paramètres')}
            </Button>
          )
        }
      />
      <Tabs
        label={translate('Type de document')}
        value={kind}
        onChange={setKind}
        tabs={[
          { value: 'all', label: translate('Tous') },
          { value: 'invoice', label: translate('Factures') },
          { value: 'quote', label: translate('Devis') },
          { value: 'delivery_note', label: translate('Bons de livraison') },
        ]}
        aside={
          <SearchField
            className="sm:w-64"
            aria-label={translate('Rechercher un document')}
            placeholder={translate('N° ou client')}
            value={typed}
            onChange={setTyped}
          />
        }
      >
        {opened.refusal && <Alert className="mb-4">{opened.refusal}</Alert>}
        <Card className="p-0">
          {error !== undefined || !data ? (
            <LoadState data={data} error={error} className="m-4" />
          ) : (
            <Documents {...data} opened={opened} />
          )}
        </Card>
      </Tabs>
      {opened.dialog}
      {setting && <DocumentSettingsDrawer onClose={() => setSetting(false)} />}
    </>
  );
}

function Documents({
  documents,
  search,
  opened,
}: {
  documents: readonly SalesDocument[];
  search: string;
  opened: OpenedDocument;
}) {
  // An empty list has two meanings. After a search, the title repeats the text that found nothing;
  // without one, the notice explains where invoices and quotes are made. A tab without documents
  // counts as the second case, since only the search text is tested.
  if (documents.length === 0) {
    return (
      <EmptyState
        icon={<IconFileOff size={28} />}
        title={
          search
            ? translate('Aucun document ne correspond à « {q} »', { q: search })
            : translate("Aucun document pour l'instant")
        }
        sub={
          !search &&
          translate(
            'Pour une facture : ouvrez la vente dans « Ventes et retours ». Pour un devis : remplissez le panier de la caisse puis « Devis ».',
          )
        }
      />
    );
  }
  return (
    <Table>
      <thead>
        <tr>
          <TableHeaderCell>{translate('Numéro')}</TableHeaderCell>
          <TableHeaderCell secondary>{translate('Type')}</TableHeaderCell>
          <TableHeaderCell secondary>{translate('Date')}</TableHeaderCell>
          <TableHeaderCell secondary>{translate('Client')}</TableHeaderCell>
          <TableHeaderCell>{translate('Statut')}</TableHeaderCell>
          <TableHeaderCell right>{translate('Total TTC')}</TableHeaderCell>
        </tr>
      </thead>
      <tbody>
        {documents.map((document) => (
          <DocumentRow key={document.documentId} document={document} opened={opened} />
        ))}
      </tbody>
    </Table>
  );
}

/**
 * The row whose document is open is marked by comparing identifiers, so the mark remains right
 * when a reload brings new objects.
 */
function DocumentRow({ document, opened }: { document: SalesDocument; opened: OpenedDocument }) {
  const { documentId, buyer } = document;
  // The name of the buyer is written a second time under the number, for narrow screens only. A
  // delivery note that hides its prices passes null instead of its total, so the list does not
  // reveal what the sheet leaves out. A void document keeps its total, struck through.
  return (
    <TableRow active={documentId === opened.documentId} onClick={() => opened.open(documentId)}>
      <TableCell>
        <LeftToRight className="whitespace-nowrap font-semibold">{document.number}</LeftToRight>
        <div dir="auto" className="wrap-anywhere text-ink-soft text-xs sm:hidden">
          {buyer.name}
        </div>
      </TableCell>
      <TableCell secondary>{kindText(document)}</TableCell>
      <TableCell secondary mono>
        {formatReceiptDate(document.businessDate)}
      </TableCell>
      <TableCell secondary>
        <bdi className="wrap-anywhere">{buyer.name || NO_AMOUNT}</bdi>
        {buyer.ice && (
          <div className="numeric text-ink-soft text-xs">
            {translate('ICE')} {buyer.ice}
          </div>
        )}
      </TableCell>
      <TableCell>
        <DocumentStatusBadge document={document} />
      </TableCell>
      <TableCell right>
        <Money
          value={showsPrices(document) ? document.total : null}
          currency={false}
          className={document.status === 'void' ? 'text-ink-soft line-through' : 'font-bold'}
        />
      </TableCell>
    </TableRow>
  );
}

/**
 * The order of the tests sets which state wins: void comes before converted, and both come before
 * the end date. A converted quote therefore never shows as expired, however old it is.
 */
function DocumentStatusBadge({ document: { kind, status, validUntil } }: { document: SalesDocument }) {
  // Today is the business date of the session, not the clock of the device.
  const today = useSession().me.businessDate;
  if (status === 'void') return <Badge tone="bad">{translate('Annulé')}</Badge>;
  if (status === 'converted')
    return (
      <Badge tone="ok" className="max-sm:whitespace-normal!">
        {translate('Converti en vente')}
      </Badge>
    );
  // Only quotes can expire, so an invoice or delivery note that is neither void nor converted is
  // simply issued.
  if (kind !== 'quote') return <Badge>{translate('Émis')}</Badge>;
  // The last day still counts: a quote valid until the 15th is current on the 15th and expired on
  // the 16th. One without an end date does not expire.
  if (validUntil !== null && validUntil < today) return <Badge tone="warn">{translate('Expiré')}</Badge>;
  return <Badge tone="brand">{translate('En cours')}</Badge>;
}
