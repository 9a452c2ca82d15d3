/*
 * Lets this outlet ask another one for stock. The drawer keeps the request as typed text; only on
 * submitting does `requestToSend` check it and turn it into a body, which is posted together with
 * the id that `useSubmitWithId` supplies. Once it is recorded, a toast names its number and the
 * parent receives its id.
 */
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { useMemo } from 'react';
import { transfersApi } from '../api/calls/transfers-api.ts';
import type { StockedProduct } from '../api/records/catalogue.ts';
import { translate } from '../language/translate.ts';
import { NoteField, ProductField } from '../purchasing/goods-fields.tsx';
import { productToSend, quantityToSend } from '../purchasing/typed-goods.ts';
import { FormDialog } from '../ui/dialogs/form-dialog.tsx';
import { AmountField } from '../ui/forms/amount-input.tsx';
import { LineList } from '../ui/forms/line-list.tsx';
import { SelectField } from '../ui/forms/select-field.tsx';
import { useDraft } from '../ui/forms/use-draft.ts';
import { Alert } from '../ui/notices.tsx';
import { InputProblem } from '../ui/sending/input-problem.ts';
import { useSubmitWithId } from '../ui/sending/use-submit-with-id.ts';
import { useToast } from '../ui/toasts.tsx';
import { outletChoice } from './places.ts';
import { assertNotTooLong, type DraftLine, emptyTransferLine, type Sender } from './transfer-draft.ts';

/**
 * The form as typed: quantities are still field text, and an empty `sourceOutletId` means that no
 * outlet was picked by hand.
 */
interface TypedRequest {
  sourceOutletId: string;
  lines: readonly DraftLine[];
  note: string;
}

/**
 * Stops at the first problem, in the order outlet, products, number of lines; quantities are
 * converted last, while the body is built. A note of blanks only, such as '   ', is trimmed to
 * nothing and sent as null.
 */
function requestToSend({ sourceOutletId, lines, note }: TypedRequest) {
  if (sourceOutletId === '') throw new InputProblem(translate('Choisissez le magasin à qui demander.'));
  // Called for its check alone, the result being dropped: a line without a product is refused
  // before the limit on lines is looked at.
  for (const line of lines) productToSend(line.productId);
  assertNotTooLong(lines);
  return {
    sourceOutletId,
    lines: lines.map(({ productId, quantity }) => ({ productId, quantity: quantityToSend(quantity) })),
    note: note.trim() || null,
  };
}

export function RequestStockDrawer({
  overview,
  products,
  onClose,
  onCreated,
}: {
  overview: Sender;
  products: readonly StockedProduct[];
  onClose: () => void;
  onCreated: (requestId: string) => void;
}) {
  const toast = useToast();
  // This outlet cannot ask itself, so it is taken out of the choices. Without known destinations
  // the list is empty, and a warning is shown above the field.
  const others =
    overview.destinations?.outlets.filter(({ outletId }) => outletId !== overview.outletId) ?? [];
  // Archived products cannot be asked for, although `products` may contain them.
  const offered = useMemo(() => products.filter(({ active }) => active), [products]);
  const form = useDraft<TypedRequest>(() => ({
    sourceOutletId: '',
    lines: [emptyTransferLine()],
    note: '',
  }));
  // The outlets may arrive after the drawer has opened.
  const sourceOutletId = form.values.sourceOutletId || (others[0]?.outletId ?? '');
  const booking = useSubmitWithId({
    // The effective outlet overrides the typed one. With nothing picked and 'B' first among the
    // others, the field shows 'B' while the form still holds an empty string; sending the form
    // values alone would be refused although an outlet is visible. With no other outlet the value
    // stays empty and `requestToSend` refuses it.
    request: (requestId) => ({ requestId, ...requestToSend({ ...form.values, sourceOutletId }) }),
    post: transfersApi.createRequest,
    recordedAt: (request) => request.requestedAt,
    shown: ({ number }) => number,
    // The toast comes before `onCreated`, since the parent answers that call by replacing this
    // drawer with the detail of the new request.
    onRecorded({ requestId, number: n }) {
      toast(translate("Demande {n} enregistrée : elle part vers l'autre magasin au prochain envoi.", { n }));
      onCreated(requestId);
    },
  });

  return (
    <FormDialog
      {...booking}
      drawer
      buttonOnly
      width={520}
      title={translate('Demander du stock')}
      action={translate('Envoyer la demande')}
      onClose={onClose}
    >
      <p className="text-ink-soft text-sm">
        {translate(
          "L'autre magasin voit la demande dans « Transferts » et prépare le transfert, ou la refuse en donnant le motif. Rien ne bouge dans le stock tant que le transfert n'est pas envoyé.",
        )}
      </p>
      {others.length === 0 && (
        <Alert tone="warn">
          {translate("Les autres magasins s'afficheront après une première connexion à internet.")}
        </Alert>
      )}
      <SelectField
        label={translate('Demander à')}
        options={others.map((outlet) => [outlet.outletId, outletChoice(outlet)] as const)}
        value={sourceOutletId}
        onChange={(chosen) => form.change({ sourceOutletId: chosen })}
      />
      <LineList
        lines={form.values.lines}
        onChange={(lines) => form.change({ lines })}
        newLine={emptyTransferLine}
      >
        {(line, change) => (
          <>
            <ProductField
              withStock
              products={offered}
              value={line.productId}
              onChange={(productId) => change({ productId })}
            />
            <AmountField
              label={translate('Quantité demandée')}
              scale={QUANTITY_SCALE}
              value={line.quantity}
              onChange={(quantity) => change({ quantity })}
            />
          </>
        )}
      </LineList>
      <NoteField {...form.text('note')} />
    </FormDialog>
  );
}
