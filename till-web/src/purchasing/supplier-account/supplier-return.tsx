import { useMemo, useState } from 'react';
import { purchasingApi, type SupplierAccount } from '../../api/calls/purchasing-api.ts';
import type { StockedProduct } from '../../api/records/catalogue.ts';
import { amountWithUnit, currencyUnit } from '../../format/locale.ts';
import { formatDecimal } from '../../format/money.ts';
import { translate } from '../../language/translate.ts';
import { FormDialog } from '../../ui/dialogs/form-dialog.tsx';
import { Field, Input } from '../../ui/forms/fields.tsx';
import { SelectField } from '../../ui/forms/select-field.tsx';
import { InputProblem } from '../../ui/sending/input-problem.ts';
import { useSubmitWithId } from '../../ui/sending/use-submit-with-id.ts';
import { useToast } from '../../ui/toasts.tsx';
import { emptyPurchaseLine, goodsOfLines, NO_PRODUCT, type PurchaseLine } from '../purchase-lines.ts';
import { PurchaseLinesEditor } from '../purchase-lines-editor.tsx';
import { inCoins } from '../purchase-money.tsx';

export function SupplierReturnDialog({
  account: { statement, receipts },
  products,
  onClose,
}: {
  account: SupplierAccount;
  products: readonly StockedProduct[];
  onClose: () => void;
}) {
  const toast = useToast();
  const [receiptId, setReceiptId] = useState(receipts[0]?.receiptId ?? '');
  const [lines, setLines] = useState<readonly PurchaseLine[]>(() => [emptyPurchaseLine()]);
  const [reason, setReason] = useState('');
  const offered = useMemo(
    () => products.filter(broughtBy(receipts, receiptId)),
    [products, receipts, receiptId],
  );
  const rules = { products: offered, serialMode: 'out' } as const;
  const booking = useSubmitWithId({
    request(returnId) {
      const goods = goodsOfLines(lines, rules);
      if (reason.trim() === '') throw new InputProblem(translate('Indiquez le motif du retour.'));
      return {
        returnId,
        supplierId: statement.supplierId,
        receiptId: receiptId || null,
        reason: reason.trim(),
        lines: goods,
      };
    },
    post: purchasingApi.returnToSupplier,
    recordedAt: (returned) => returned.returnedAt,
    shown: ({ number, total }) => `${number}, ${amountWithUnit(total)}`,
    onRecorded({ number, total }) {
      const values = { n: number, total: formatDecimal(inCoins(total)), currency: currencyUnit() };
      toast(translate('Retour {n} enregistré : avoir de {total} {currency}.', values));
      onClose();
    },
  });

  function chooseReceipt(chosen: string): void {
    const isBrought = broughtBy(receipts, chosen);
    setReceiptId(chosen);
    setLines(lines.map((line) => (isBrought(line) ? line : { ...line, ...NO_PRODUCT })));
  }

  return (
    <FormDialog
      {...booking}
      buttonOnly
      width={520}
      height={760}
      title={translate('Retour au fournisseur')}
      action={translate('Enregistrer le retour')}
      onClose={onClose}
    >
      <SelectField
        label={translate("Réception d'origine")}
        hint={translate('Le coût par défaut est celui de la réception ; sinon le coût moyen.')}
        options={[
          ['', translate('Aucune (coût moyen)')],
          ...receipts.map((receipt) => [receipt.receiptId, receipt.number] as const),
        ]}
        value={receiptId}
        onChange={chooseReceipt}
      />
      <PurchaseLinesEditor
        lines={lines}
        onChange={setLines}
        rules={rules}
        costLabel={translate('Coût unitaire (HT)')}
      />
      <Field label={translate('Motif')}>
        <Input
          dir="auto"
          placeholder={translate('Produits abîmés, erreur de livraison…')}
          value={reason}
          onChange={({ target }) => setReason(target.value)}
        />
      </Field>
    </FormDialog>
  );
}

/** Without a receipt, anything may go back. */
function broughtBy(receipts: SupplierAccount['receipts'], receiptId: string) {
  const lines = receipts.find((receipt) => receipt.receiptId === receiptId)?.lines;
  return ({ productId }: { productId: string }) =>
    lines?.some((line) => line.productId === productId) ?? true;
}
