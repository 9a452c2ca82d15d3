import { IconDevices } from '@tabler/icons-react';
import { useId, useState } from 'react';
import { multiOutletApi } from '../api/calls/outlet-api.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { RemoteSale } from '../api/records/sales.ts';
import { formatDateTime } from '../format/dates.ts';
import { formatQuantity, isZeroDecimal } from '../format/money.ts';
import { localizedName, translate } from '../language/translate.ts';
import { CreditNoteDialog } from '../receipts/credit-note.tsx';
import { useApiData } from '../shell/api-data.ts';
import { Button } from '../ui/buttons/button.tsx';
import { Drawer } from '../ui/dialogs/dialogs.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { Alert, Badge, Loading } from '../ui/notices.tsx';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { Money } from '../ui/values/money.tsx';
import { LineRow, SoldQuantity } from './line-row.tsx';
import { PostReturnButton, ReasonFields, ReturnQuantity, ReturnRefusal } from './return-form.tsx';
import { type PostedCreditNote, useReturn } from './use-return.ts';

/** Finds a ticket that another till of the shop sold. To be keyed by the text: other results belong to another text. */
export function RemoteSalesSearch({ text }: { text: string }) {
  const [sales, setSales] = useState<readonly RemoteSale[]>();
  const [opened, setOpened] = useState<RemoteSale>();
  const { busy, refusal, submit } = useSubmit(async () => {
    setSales((await multiOutletApi.remoteSales(text)).sales);
  });
  // Newer where the cloud was asked again since. Its drawer stays even if the cloud no longer finds the ticket.
  const open = sales?.find((sale) => sale.saleId === opened?.saleId) ?? opened;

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
  openId: string | undefined;
  onOpen: (sale: RemoteSale) => void;
}) {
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
            label={translate('Ouvrir le ticket {id}', { id: numberOf(sale) })}
            onClick={() => onOpen(sale)}
          >
            <TableCell mono className="whitespace-nowrap">
              {numberOf(sale)}
            </TableCell>
            <TableCell>{sale.postedAt ? formatDateTime(sale.postedAt) : sale.businessDate}</TableCell>
            <TableCell mono secondary>
              {sale.registerId.slice(0, 8)}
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

const numberOf = ({ receiptNumber, saleId }: RemoteSale) => receiptNumber ?? saleId.slice(0, 8);

/** Takes goods back that another till sold. The cloud answers for it that no other till does the same. */
function RemoteSaleReturnDrawer({
  sale,
  onClose,
  onDone,
}: {
  sale: RemoteSale;
  onClose: () => void;
  onDone: () => void;
}) {
  const formId = useId();
  const { data: catalogue, loading } = useApiData(() => tillApi.catalogue(true));
  const [creditNote, setCreditNote] = useState<PostedCreditNote>();
  const form = useReturn({
    sale,
    // The cloud holds exactly the lines that it was first asked for.
    boundBy: ({ lines }) => lines,
    onPosted(posted) {
      setCreditNote(posted);
      onDone();
    },
  });
  const onCredit = !isZeroDecimal(sale.receivableAmount);
  const returnable = form.mayRefund && !onCredit;

  function nameOf(productId: string): string {
    const product = catalogue?.products.find((one) => one.productId === productId);
    return product ? localizedName(product) : productId.slice(0, 8);
  }

  return (
    <Drawer
      title={translate('Ticket {id}', { id: numberOf(sale) })}
      sub={translate('Vendu sur une autre caisse')}
      width={520}
      onClose={() => !form.busy && onClose()}
      footer={
        <>
          <Button size="touch" disabled={form.busy} onClick={onClose}>
            {translate('Fermer')}
          </Button>
          {returnable && <PostReturnButton formId={formId} form={form} />}
        </>
      }
    >
      <form id={formId} onSubmit={form.submit} className="grid gap-4">
        <Alert tone="brand">
          {translate(
            "Le cloud réserve les articles rendus pour qu'aucune autre caisse ne les rembourse une seconde fois. Une connexion internet est nécessaire.",
          )}
        </Alert>
        {onCredit && (
          <Alert tone="warn">
            {translate(
              "Vente à crédit : faites le retour sur la caisse qui l'a enregistrée (le carnet du client y est tenu).",
            )}
          </Alert>
        )}
        {!form.mayRefund && (
          <Alert tone="warn">
            {translate("Un gérant doit être connecté pour rendre un ticket d'une autre caisse.")}
          </Alert>
        )}
        {loading && !catalogue ? (
          <Loading />
        ) : (
          <ul>
            {sale.lines.map((line) => (
              <LineRow
                key={line.lineId}
                name={nameOf(line.productId)}
                details={<SoldQuantity {...line} />}
                end={
                  returnable ? (
                    <ReturnQuantity name={nameOf(line.productId)} lineId={line.lineId} form={form} />
                  ) : (
                    <Money value={line.lineTotal} currency={false} className="font-semibold" />
                  )
                }
              >
                {!isZeroDecimal(line.returnedQuantity) && (
                  <Badge tone="warn" className="mt-1">
                    {translate('{n} déjà rendu(s)', { n: formatQuantity(line.returnedQuantity) })}
                  </Badge>
                )}
              </LineRow>
            ))}
          </ul>
        )}
        {returnable && <ReasonFields form={form} />}
        <ReturnRefusal form={form} />
      </form>
      {creditNote && <CreditNoteDialog {...creditNote} onClose={() => setCreditNote(undefined)} />}
    </Drawer>
  );
}
