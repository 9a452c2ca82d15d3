/*
 * Shows one supplier's account in a drawer and starts the invoice, payment and return forms from
 * it. The statement is read here once and passed to the sections and to whichever form is open.
 * When a form closes, the account is read again and the purchasing page is told, so that its
 * balances follow. Until that read is done the form buttons are disabled.
 */
import { useState } from 'react';
import { useApiData } from '../../api/api-data.ts';
import { purchasingApi, type SupplierStatement } from '../../api/calls/purchasing-api.ts';
import type { StockedProduct } from '../../api/records/catalogue.ts';
import { sessionHas, useSession } from '../../api/session.ts';
import { translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { Drawer } from '../../ui/dialogs/dialogs.tsx';
import { LoadState } from '../../ui/load-state.tsx';
import { FigureTile, FigureTiles } from '../../ui/values/figures.tsx';
import { Money } from '../../ui/values/money.tsx';
import { inCoins } from '../purchase-money.tsx';
import { ReceiptList } from '../receipt-list.tsx';
import { OpenInvoices, StatementEntries } from './statement-tables.tsx';
import { SupplierInvoiceDialog } from './supplier-invoice.tsx';
import { SupplierPaymentDialog } from './supplier-payment.tsx';
import { SupplierReturnDialog } from './supplier-return.tsx';

/** What the shop owes one supplier, and the documents that change it. */
export function SupplierAccountDrawer({
  supplierId,
  products,
  onClose,
  onChanged,
}: {
  supplierId: string;
  products: readonly StockedProduct[];
  onClose: () => void;
  onChanged: () => void;
}) {
  const { me } = useSession();
  // The supplier is the dependency: another supplierId in the same drawer reads another account.
  const { data, error, loading, reload } = useApiData(
    () => purchasingApi.statement(supplierId),
    [supplierId],
  );
  // One value for three forms, so no two of them are open together.
  const [dialog, setDialog] = useState<'invoice' | 'payment' | 'return'>();
  // This permission covers payments as well as invoices; only returns have their own. With
  // neither, the drawer has no footer and can just be read.
  const mayInvoice = sessionHas(me, 'purchase.invoice');
  const mayReturn = sessionHas(me, 'purchase.return');
  function closeDialog(): void {
    // Runs however a form ends, recorded or given up. The form goes first, then the account is
    // read again here, and onChanged lets the caller refresh what it shows.
    setDialog(undefined);
    void reload();
    onChanged();
  }
  // Each form begins with what is open now: not before the account has been read again.
  const opens = (name: typeof dialog) =>
    ({ size: 'touch', disabled: loading, onClick: () => setDialog(name) }) as const;

  // A form is mounted only while it is chosen, so each opening starts a fresh draft from the
  // statement then at hand. The return form gets the whole answer, the other two just its
  // statement.
  return (
    <Drawer
      width={640}
      title={<bdi>{data?.statement.supplierName ?? translate('Compte fournisseur')}</bdi>}
      sub={translate('Factures, paiements, retours et réceptions non facturées.')}
      onClose={onClose}
      footer={
        data &&
        (mayInvoice || mayReturn) && (
          <>
            {mayReturn && <Button {...opens('return')}>{translate('Retour fournisseur')}</Button>}
            {mayInvoice && <Button {...opens('payment')}>{translate('Paiement')}</Button>}
            {mayInvoice && (
              <Button {...opens('invoice')} variant="primary">
                {translate('Saisir une facture')}
              </Button>
            )}
          </>
        )
      }
    >
      <LoadState data={data} error={error} className="mb-4" />
      {data && <Statement statement={data.statement} />}
      {data && dialog === 'invoice' && (
        <SupplierInvoiceDialog statement={data.statement} onClose={closeDialog} />
      )}
      {data && dialog === 'payment' && (
        <SupplierPaymentDialog statement={data.statement} onClose={closeDialog} />
      )}
      {data && dialog === 'return' && (
        <SupplierReturnDialog account={data} products={products} onClose={closeDialog} />
      )}
    </Drawer>
  );
}

/**
 * Handles empty lists in three ways: open invoices are left out here, ReceiptList draws nothing by
 * itself, and the entries show a text of their own.
 */
function Statement({ statement }: { statement: SupplierStatement }) {
  const { openInvoices, uninvoicedReceipts, entries } = statement;
  // Rounding comes before the look at the sign. In XOF a balance of -0.33 becomes 0, so the tile
  // doesn't claim that the supplier owes something and then show zero.
  const balance = inCoins(statement.balance);
  const isOwedToShop = balance.startsWith('-');
  // The label says who owes whom, so the figure loses its minus: -150.00 reads as 150.00 under the
  // label for money the supplier owes.
  return (
    <div className="grid grid-cols-1 gap-5">
      <FigureTiles>
        <FigureTile
          className={isOwedToShop ? 'text-ok' : ''}
          label={
            isOwedToShop
              ? translate('Le fournisseur vous doit (avoir / avance)')
              : translate('Solde dû au fournisseur')
          }
        >
          <Money value={balance.replace('-', '')} />
        </FigureTile>
      </FigureTiles>
      {openInvoices.length > 0 && <OpenInvoices invoices={openInvoices} />}
      <ReceiptList title={translate('Réceptions non facturées')} receipts={uninvoicedReceipts} />
      <StatementEntries entries={entries} />
    </div>
  );
}
