/*
 * Shows a sale of another till in a drawer and, where allowed, takes in what comes back of it.
 * `useReturn` supplies the draft, the busy state and the refusal, and the fields, the button and
 * the alert work on that one object. The catalogue is read only for article names. Once a return
 * is posted, its credit note opens from within the drawer. Without the right to refund, or with
 * money still owed on the sale, line totals and warnings take the place of the fields.
 */
import { useId, useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { RemoteSale } from '../api/records/sales.ts';
import { ApiError } from '../api/request.ts';
import { formatQuantity, isZeroDecimal } from '../format/money.ts';
import { saleNumber, shortId } from '../format/short-id.ts';
import { localizedName, translate } from '../language/translate.ts';
import { CreditNoteDialog } from '../receipts/credit-note.tsx';
import { Button } from '../ui/buttons/button.tsx';
import { Drawer } from '../ui/dialogs/dialogs.tsx';
import { Alert, Badge, Loading } from '../ui/notices.tsx';
import { Money } from '../ui/values/money.tsx';
import { LineRow, SoldQuantity } from './line-row.tsx';
import { PostReturnButton, ReasonFields, ReturnQuantity, ReturnRefusal } from './return-form.tsx';
import { type PostedCreditNote, useReturn } from './use-return.ts';

/** Takes goods back that another till sold. The cloud answers for it that no other till does the same. */
export function RemoteSaleReturnDrawer({
  sale,
  onClose,
  onDone,
}: {
  sale: RemoteSale;
  onClose: () => void;
  onDone: () => void;
}) {
  // The submit button stands in the drawer's footer, outside the form element, and reaches it only
  // through this id.
  const formId = useId();
  const { data: catalogue, loading } = useApiData(() => tillApi.catalogue(true));
  const [creditNote, setCreditNote] = useState<PostedCreditNote>();
  const form = useReturn({
    sale,
    // The cloud holds exactly the lines that it was first asked for.
    boundBy: ({ lines }) => lines,
    refusalText,
    // `onDone` runs as soon as the return is posted, not when the credit note is closed. The note
    // is rendered inside this drawer, so a caller that unmounts the drawer in `onDone` takes the
    // note away too.
    onPosted(posted) {
      setCreditNote(posted);
      onDone();
    },
  });
  const onCredit = !isZeroDecimal(sale.receivableAmount);
  // Decides on the quantity fields, the reason and the button together, so that a drawer without
  // fields has no button to send them either.
  const returnable = form.mayRefund && !onCredit;

  // The short id also serves when the catalogue is not there or no longer lists the product, so
  // the lines can be shown regardless.
  function nameOf(productId: string): string {
    const product = catalogue?.products.find((one) => one.productId === productId);
    return product ? localizedName(product) : shortId(productId);
  }

  // While a return is being sent, neither the drawer's own closing nor the button in the foot
  // calls `onClose`. The loading sign appears only as long as there is no catalogue at all; a
  // later reload leaves the lines and their fields in place.
  return (
    <Drawer
      title={translate('Ticket {id}', { id: saleNumber(sale) })}
      sub={translate('Vendu sur une autre caisse')}
      width={520}
      onClose={() => !form.busy && onClose()}
      footer={
        <>
          <Button size="touch" variant="ghost" disabled={form.busy} onClick={onClose}>
            {translate('Fermer')}
          </Button>
          {returnable && <PostReturnButton formId={formId} form={form} />}
        </>
      }
    >
      <form id={formId} onSubmit={form.submit} className="grid gap-4">
        <RemoteReturnNotices onCredit={onCredit} mayRefund={form.mayRefund} />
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

/** The usual words are for who asked for an exchange, and say that a return is possible. */
function refusalText(error: unknown): string | undefined {
  // Any other error gives `undefined`, which means that there is no special text for it.
  return error instanceof ApiError && error.code === 'cross_till_return_not_allowed'
    ? translate(
        'Faites le retour sur la caisse qui a vendu ce ticket (ses numéros de série et ses points fidélité y sont tenus).',
      )
    : undefined;
}

function RemoteReturnNotices({ onCredit, mayRefund }: { onCredit: boolean; mayRefund: boolean }) {
  // The two warnings match the two conditions of `returnable`, so missing fields are explained.
  // Both appear when a credit sale is opened without a manager.
  return (
    <>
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
      {!mayRefund && (
        <Alert tone="warn">
          {translate("Un gérant doit être connecté pour rendre un ticket d'une autre caisse.")}
        </Alert>
      )}
    </>
  );
}
