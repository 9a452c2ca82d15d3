/*
 * Edits a transfer draft, new or saved, and stores it or sends it at once. `proposedTransfer`
 * fills the form from a draft, a request or nothing; the fields change that form, and `useSaving`
 * turns it into a body through `draftToSend` before any call is made. Sending is saving followed
 * by a second call, so a draft can remain when only the second one fails. The parent learns the id
 * through `onSaved` once all the steps have succeeded.
 */
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { useMemo, useState } from 'react';
import { type Transfer, transfersApi } from '../api/calls/transfers-api.ts';
import type { StockedProduct } from '../api/records/catalogue.ts';
import { shortId } from '../format/short-id.ts';
import { translate } from '../language/translate.ts';
import { NoteField, ProductField } from '../purchasing/goods-fields.tsx';
import { InStockSerialPicker } from '../serials/units-picker.tsx';
import { Button } from '../ui/buttons/button.tsx';
import { Drawer } from '../ui/dialogs/dialogs.tsx';
import { AmountField } from '../ui/forms/amount-input.tsx';
import { LineList } from '../ui/forms/line-list.tsx';
import { SelectField } from '../ui/forms/select-field.tsx';
import { type Draft, useDraft } from '../ui/forms/use-draft.ts';
import { Alert } from '../ui/notices.tsx';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { useToast } from '../ui/toasts.tsx';
import { outletChoice } from './places.ts';
import {
  type DraftOrigin,
  draftToSend,
  emptyTransferLine,
  isSerialLine,
  NO_LOT_OR_UNITS,
  newDraftSaver,
  proposedOutletId,
  proposedTransfer,
  type Sender,
  type TypedTransfer,
  tillChoices,
} from './transfer-draft.ts';

/**
 * `origin` decides the mode: with a draft the editor overwrites it, with a request the new
 * transfer answers it, and with neither it starts empty.
 */
interface EditorProps {
  overview: Sender;
  products: readonly StockedProduct[];
  origin: DraftOrigin;
  onClose: () => void;
  onSaved: (transferId: string) => void;
}

/** Prepares what leaves this till. Nothing leaves the stock before it is sent. */
export function TransferEditor(props: EditorProps) {
  const { overview, products, origin, onClose } = props;
  const typed = useDraft(() => proposedTransfer(overview, origin));
  // The outlets may arrive after the drawer has opened.
  const toOutletId = typed.values.toOutletId || proposedOutletId(overview);
  // The fields and the saving both work from this copy, so the outlet that is shown is also the
  // one that is sent. With the typed values alone, an outlet filled in late would be visible while
  // the body still had an empty one.
  const form = { ...typed, values: { ...typed.values, toOutletId } };
  const { saving, sending } = useSaving(props, form.values);
  // Saving and sending block each other, and while either runs the drawer receives no `onClose`
  // and the cancel button is disabled, so the form cannot be left from here with a call under way.
  const busy = saving.busy || sending.busy;
  // One place for both refusals. `save` clears the two of them at its start, so an old one does
  // not hide the newer.
  const refusal = saving.refusal ?? sending.refusal;
  const { draft } = origin;

  return (
    <Drawer
      width={620}
      title={
        draft ? translate('Modifier le transfert {n}', { n: draft.number }) : translate('Nouveau transfert')
      }
      sub={draft && translate('Brouillon')}
      onClose={busy ? undefined : onClose}
      footer={
        <>
          {refusal && <Alert className="w-full">{refusal}</Alert>}
          <Button size="touch" variant="ghost" disabled={busy} onClick={onClose}>
            {translate('Annuler')}
          </Button>
          <Button
            size="touch"
            variant={draft ? 'primary' : 'secondary'}
            disabled={busy}
            loading={saving.busy}
            onClick={saving.submit}
          >
            {draft ? translate('Enregistrer les modifications') : translate('Enregistrer le brouillon')}
          </Button>
          {!draft && (
            <Button
              size="touch"
              variant="primary"
              disabled={busy}
              loading={sending.busy}
              onClick={sending.submit}
            >
              {translate('Envoyer maintenant')}
            </Button>
          )}
        </>
      }
    >
      <div className="grid grid-cols-1 gap-4">
        <Notices overview={overview} origin={origin} />
        <DestinationFields form={form} overview={overview} origin={origin} />
        <Lines form={form} products={products} />
        <NoteField {...form.text('note')} />
        <p className="text-ink-soft text-sm">
          {translate(
            'Les lots suivis partent du plus proche de la péremption. Le stock sort au coût moyen actuel.',
          )}
        </p>
      </div>
    </Drawer>
  );
}

/**
 * Offers two submits over one `save`, each with its own busy state so that the spinner appears on
 * the button that was pressed. An existing draft is updated under its own id; a new one goes
 * through the saver.
 */
function useSaving(
  { overview, products, origin: { draft, request }, onSaved }: EditorProps,
  typed: TypedTransfer,
) {
  const toast = useToast();
  // Kept in state so that the saver, and the transfer id that it holds, last as long as the editor
  // is mounted. A saver made on each render would have a new id, and trying again after a lost
  // answer could create a second transfer.
  const [saveNew] = useState(() => newDraftSaver(request?.requestId));

  // For a new transfer the text follows the status in the till's answer, not the button pressed.
  // An edited draft has one text only, because the button for sending at once is not shown for it.
  function savedText({ status, number: n }: Transfer): string {
    if (draft) return translate('Transfert {n} modifié.', { n });
    return status === 'draft'
      ? translate('Transfert {n} enregistré (brouillon).', { n })
      : translate('Transfert {n} envoyé : le stock est en transit.', { n });
  }

  async function save(sendNow: boolean): Promise<void> {
    // Both are cleared whichever button was pressed, so a refusal of the other action does not
    // linger. The two constants are declared further down, which works because `save` runs only
    // after the hook has finished.
    saving.refuse(null);
    sending.refuse(null);
    // Throws on the first input problem, before anything is stored.
    const body = draftToSend(typed, overview, products);
    const saved = await (draft ? transfersApi.update(draft.transferId, body) : saveNew(body));
    // The draft must be stored before it can be sent by id. If the sending fails, neither the
    // toast nor `onSaved` is reached and the editor stays open over a draft that the till already
    // holds; the next attempt goes through the same saver and so reuses its id.
    toast(savedText(sendNow ? await transfersApi.send(saved.transferId) : saved));
    onSaved(saved.transferId);
  }

  const saving = useSubmit(() => save(false));
  const sending = useSubmit(() => save(true));
  return { saving, sending };
}

/**
 * The notices are independent and can appear together. The first covers both missing destinations
 * and an empty list of outlets.
 */
function Notices({ overview, origin: { draft, request } }: Pick<EditorProps, 'overview' | 'origin'>) {
  return (
    <>
      {!overview.destinations?.outlets.length && (
        <Alert tone="warn">
          {translate(
            "Les magasins et caisses de destination s'afficheront après une première connexion à internet.",
          )}
        </Alert>
      )}
      {request && (
        <Alert tone="brand">
          {translate(
            'Réponse à la demande {n} : le transfert va au magasin qui a demandé. Ajustez les quantités à ce que vous pouvez envoyer.',
            { n: request.number },
          )}
        </Alert>
      )}
      {draft && (
        <Alert tone="brand">
          {translate(
            "Le brouillon est remplacé par ce que vous enregistrez ici. Rien ne quitte le stock avant l'envoi.",
          )}
        </Alert>
      )}
    </>
  );
}

/**
 * Picks the outlet and, within it, one till or all of them. Only the outlet is locked for an
 * answer to a request; the till can still be changed.
 */
function DestinationFields({
  form,
  overview,
  origin,
}: Pick<EditorProps, 'overview' | 'origin'> & { form: Draft<TypedTransfer> }) {
  const { toOutletId } = form.values;
  // True for a request being answered now and for a saved draft that was made from one, so opening
  // such a draft again does not free its destination.
  const isFixed = Boolean(origin.request ?? origin.draft?.requestId);
  // The number can be missing even when the destination is fixed, and the explanation then leaves
  // it out.
  const n = origin.request?.number ?? origin.draft?.requestNumber;
  const whyFixed = n
    ? translate("Fixé : ce transfert répond à la demande {n} et va au magasin qui l'a faite.", { n })
    : translate("Fixé : ce transfert répond à une demande et va au magasin qui l'a faite.");
  const outlets = (overview.destinations?.outlets ?? []).map((outlet) => {
    // The own outlet stays in the list, marked as such, because goods can also go to another till
    // in the same place.
    const own = outlet.outletId === overview.outletId ? ` (${translate('ce magasin')})` : '';
    return [outlet.outletId, outletChoice(outlet) + own] as const;
  });
  // Tills are called by number, so the short id is added to tell apart which device is meant. The
  // value stored is the full `registerId`.
  const tills = tillChoices(overview, toOutletId, origin).map(
    ({ registerId, name }) => [registerId, `${name} (${shortId(registerId)})`] as const,
  );
  // Choosing another outlet also empties the till, which belongs to the former outlet and would
  // otherwise stay in the form without being among the new choices. Empty is itself a valid choice
  // and stands for all the tills.
  return (
    <>
      <SelectField
        label={translate('Magasin de destination')}
        hint={isFixed && whyFixed}
        disabled={isFixed}
        options={outlets}
        value={toOutletId}
        onChange={(chosen) => form.change({ toOutletId: chosen, toRegisterId: '' })}
      />
      <SelectField
        label={translate('Caisse de destination')}
        hint={translate('« Toutes les caisses » : la première caisse du magasin qui réceptionne le prend.')}
        options={[['', translate('Toutes les caisses du magasin')], ...tills]}
        {...form.typed('toRegisterId')}
      />
    </>
  );
}

/**
 * Edits the goods, one product to a line. A line whose product is tracked by serial number gets a
 * picker in place of the quantity field, and its quantity is later counted from the chosen units:
 * three serials are sent as '3', whatever quantity text the line may still hold.
 */
function Lines({ form, products }: Pick<EditorProps, 'products'> & { form: Draft<TypedTransfer> }) {
  // An archived product is offered only where the draft or the request names it.
  const [named] = useState(() => new Set(form.values.lines.map((line) => line.productId)));
  // `named` is taken from the first render and not updated. An archived product from the draft
  // therefore stays on offer after its line was switched to another one, and can be chosen again.
  const offered = useMemo(
    () => products.filter(({ active, productId }) => active || named.has(productId)),
    [products, named],
  );
  // Choosing a product also resets the lot and the serials, which would otherwise be sent with
  // goods they do not belong to. The typed quantity is kept. A lot is only displayed here, not
  // picked; it comes from the saved draft.
  return (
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
            onChange={(productId) => change({ ...NO_LOT_OR_UNITS, productId })}
          />
          {isSerialLine(line, products) ? (
            <div className="col-span-full">
              <InStockSerialPicker
                productId={line.productId}
                chosen={line.serials}
                onChange={(serials) => change({ serials })}
              />
            </div>
          ) : (
            <AmountField
              label={translate('Quantité')}
              scale={QUANTITY_SCALE}
              value={line.quantity}
              onChange={(quantity) => change({ quantity })}
            />
          )}
          {line.lotId && (
            <p className="col-span-full text-ink-soft text-sm">
              {translate('Lot choisi : {lot}', { lot: line.lotNumber ?? shortId(line.lotId) })}
            </p>
          )}
        </>
      )}
    </LineList>
  );
}
