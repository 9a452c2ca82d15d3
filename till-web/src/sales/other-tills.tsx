/*
 * Searches the other tills for a ticket when the button is pressed, lists what was found and opens
 * one sale in a return drawer. `RemoteSalesSearch` holds the results and the opened sale, while
 * `RemoteSales` draws the table and reports clicks. When the drawer reports that something was
 * done, the same search runs again, which refreshes both the table and the open drawer.
 */
import { IconDevices } from '@tabler/icons-react';
import { useState } from 'react';
import { multiOutletApi } from '../api/calls/outlet-api.ts';
import type { RemoteSale } from '../api/records/sales.ts';
import { formatDateTime } from '../format/dates.ts';
import { saleNumber, shortId } from '../format/short-id.ts';
import { translate } from '../language/translate.ts';
import { RemoteSaleReturnDrawer } from '../returns/remote-sale-return.tsx';
import { Button } from '../ui/buttons/button.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { Alert } from '../ui/notices.tsx';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { Money } from '../ui/values/money.tsx';

/** Finds a ticket that another till of the shop sold. To be keyed by the text: other results belong to another text. */
export function RemoteSalesSearch({ text }: { text: string }) {
  // Undefined until a search has been answered; an empty array means that nothing was found, and
  // only that shows the message.
  const [sales, setSales] = useState<readonly RemoteSale[]>();
  // The sale as it was when clicked. The id is looked up in the newest results first, and this
  // copy serves when it is not among them.
  const [opened, setOpened] = useState<RemoteSale>();
  // A failed search throws before `setSales`, so the earlier results stay in the table beside the
  // refusal.
  const { busy, refusal, submit } = useSubmit(async () => {
    setSales((await multiOutletApi.remoteSales(text)).sales);
  });
  // Newer where the cloud was asked again since. Its drawer stays even if the cloud no longer finds the ticket.
  const open = sales?.find((sale) => sale.saleId === opened?.saleId) ?? opened;

  // The message about no match also waits for `!refusal`: after a failed repeat, an empty list is
  // left over from the search before.
  return (
    <div className="grid gap-3 border-line border-t p-4">
      <Button className="justify-self-center" loading={busy} onClick={submit}>
        {!busy && <IconDevices aria-hidden size={20} />}
        {translate('Chercher sur les autres caisses')}
      </Button>
      {refusal && <Alert>{refusal}</Alert>}
      {sales?.length === 0 && !refusal && (
        <p className="text-center text-ink-soft">
          {translate("Aucun ticket d'une autre caisse ne correspond.")}
        </p>
      )}
      {sales && sales.length > 0 && <RemoteSales sales={sales} openId={open?.saleId} onOpen={setOpened} />}
      {open && (
        <RemoteSaleReturnDrawer sale={open} onClose={() => setOpened(undefined)} onDone={() => submit()} />
      )}
    </div>
  );
}

function RemoteSales({
  sales,
  openId,
  onOpen,
}: {
  sales: readonly RemoteSale[];
  /**
   * Marks the row whose drawer is open; undefined marks none.
   */
  openId: string | undefined;
  onOpen: (sale: RemoteSale) => void;
}) {
  // A sale without a posting time shows its business date instead.
  return (
    <Table>
      <thead>
        <tr>
          <TableHeaderCell>{translate('Ticket')}</TableHeaderCell>
          <TableHeaderCell>{translate('Date')}</TableHeaderCell>
          <TableHeaderCell secondary>{translate('Caisse')}</TableHeaderCell>
          <TableHeaderCell right>{translate('Total')}</TableHeaderCell>
        </tr>
      </thead>
      <tbody>
        {sales.map((sale) => (
          <TableRow
            key={sale.saleId}
            active={sale.saleId === openId}
            label={translate('Ouvrir le ticket {id}', { id: saleNumber(sale) })}
            onClick={() => onOpen(sale)}
          >
            <TableCell mono className="whitespace-nowrap">
              {saleNumber(sale)}
            </TableCell>
            <TableCell>{sale.postedAt ? formatDateTime(sale.postedAt) : sale.businessDate}</TableCell>
            <TableCell mono secondary>
              {shortId(sale.registerId)}
            </TableCell>
            <TableCell right>
              <Money value={sale.total} currency={false} className="font-semibold" />
            </TableCell>
          </TableRow>
        ))}
      </tbody>
    </Table>
  );
}
