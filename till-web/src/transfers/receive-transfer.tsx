/*
 * Shows the dialog in which the goods of a transfer are counted and recorded as a receipt. The
 * draft starts from everything still expected, and the fields of each line write back into it
 * through change. Differences and the need for a reason are worked out again from the draft on
 * each render. Submitting turns the draft into a request through arrivalToSend, and once it is
 * recorded a toast tells how it went and the dialog closes.
 */
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { type Transfer, transfersApi } from '../api/calls/transfers-api.ts';
import type { StockedProduct } from '../api/records/catalogue.ts';
import { formatScaled } from '../format/exact-numbers.ts';
import { formatQuantity } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { NoteField } from '../purchasing/goods-fields.tsx';
import { InStockSerialPicker } from '../serials/units-picker.tsx';
import { FormDialog } from '../ui/dialogs/form-dialog.tsx';
import { AmountField } from '../ui/forms/amount-input.tsx';
import { DateField } from '../ui/forms/date-field.tsx';
import { CheckField, Field, Input } from '../ui/forms/fields.tsx';
import { LineBox } from '../ui/forms/line-list.tsx';
import { type Draft, useDraft } from '../ui/forms/use-draft.ts';
import { useSubmitWithId } from '../ui/sending/use-submit-with-id.ts';
import { useToast } from '../ui/toasts.tsx';
import {
  type Arrival,
  type ArrivedLine,
  arrivalToSend,
  countedSerials,
  differenceMilli,
  expectedOf,
  hasDiscrepancy,
  proposedArrival,
} from './arrived-lines.ts';

export function ReceiveTransferDialog({
  transfer,
  products,
  onRefused,
  onClose,
}: {
  transfer: Transfer;
  products: readonly StockedProduct[];
  onRefused: () => void;
  onClose: () => void;
}) {
  const toast = useToast();
  // The lines keep what was expected when the dialog opened: a repeat after a lost answer says the same again.
  const form = useDraft(() => proposedArrival(transfer.lines));
  const { lines, restComesLater } = form.values;
  // A product missing from the list counts as not followed by lot. Its lot fields stay hidden, and
  // lineToSend then sends neither lot nor expiry, even if the proposal had filled them in.
  const tracksLots = ({ sent }: ArrivedLine) =>
    products.some(({ productId, trackLots }) => productId === sent.productId && trackLots);
  const booking = useSubmitWithId({
    // For wrong input arrivalToSend throws an InputProblem, so no request comes out of this step.
    request: (receiptId) => ({ receiptId, ...arrivalToSend(form.values, tracksLots) }),
    post: (receipt) =>
      transfersApi.receive(transfer.transferId, receipt).catch((error: unknown) => {
        onRefused();
        // Thrown again so that the submit still sees the failure. Without this the catch would
        // resolve to undefined and pass for an answer.
        throw error;
      }),
    // The answer is the transfer with its receipts, and earlier partial ones may be among them, so
    // this one is found by its own id.
    recordedAt: ({ receipts }, { receiptId }) =>
      receipts.find((one) => one.receiptId === receiptId)?.receivedAt ?? '',
    onRecorded({ status }) {
      // The status comes from the answer and the discrepancy from the draft. Partial is tested
      // first, so a partial receipt with damaged goods gets the partial message.
      if (status === 'partially_received')
        toast(translate('Réception partielle enregistrée : le reste reste en transit.'));
      else if (hasDiscrepancy(form.values))
        toast(translate('Réception enregistrée avec écarts : le propriétaire les verra.'));
      else toast(translate('Réception enregistrée : le stock est entré.'));
      onClose();
    },
  });

  return (
    <FormDialog
      {...booking}
      buttonOnly
      width={600}
      height={760}
      title={translate('Réceptionner {n}', { n: transfer.number })}
      action={translate('Enregistrer la réception')}
      onClose={onClose}
    >
      <p className="text-ink-soft text-sm">
        {translate(
          'Comptez ce qui est arrivé. Les produits abîmés ne rentrent pas en stock : ils comptent comme une perte de ce magasin au coût du transfert. Tout écart est enregistré et visible du propriétaire.',
        )}
      </p>
      {lines.map((line, place) => {
        // Copies the list and replaces one line. The copy starts from the line as last rendered,
        // so fields that belong together must go in one call: a second call in the same event
        // would undo the first.
        const change: LineProps['change'] = (changes) =>
          form.change({ lines: lines.with(place, { ...line, ...changes }) });
        // The mere presence of a serial list decides between picking and typing. An empty list
        // counts as present, and such a line shows a dash instead of quantity fields.
        return (
          <LineBox
            key={line.sent.lineId}
            title={<LineTitle line={line} isRest={transfer.status === 'partially_received'} />}
          >
            {line.sent.serialsRemaining ? (
              <SerialLists line={line} change={change} />
            ) : (
              <Counts line={line} change={change} />
            )}
            {tracksLots(line) && <LotFields line={line} change={change} />}
            <Difference line={line} restComesLater={restComesLater} />
          </LineBox>
        );
      })}
      <Conclusion form={form} />
    </FormDialog>
  );
}

interface LineProps {
  line: ArrivedLine;
  change: (changes: Partial<ArrivedLine>) => void;
}

/**
 * With 12 sent and 10 still open, a partially received transfer shows both numbers, any other only
 * the 12.
 */
function LineTitle({ line: { sent }, isRest }: { line: ArrivedLine; isRest: boolean }) {
  return (
    <>
      <bdi>{sent.nameFr ?? sent.productId}</bdi> ·{' '}
      {translate('envoyé : {q}', { q: formatQuantity(sent.quantity) })}
      {isRest && ` · ${translate('restant : {q}', { q: formatQuantity(expectedOf(sent)) })}`}
    </>
  );
}

/**
 * The text goes into the draft without being parsed here. On sending, a blank damaged quantity
 * becomes null, while a blank received one is refused.
 */
function Counts({ line, change }: LineProps) {
  return (
    <>
      <AmountField
        label={translate('Reçu en bon état')}
        scale={QUANTITY_SCALE}
        value={line.received}
        onChange={(received) => change({ received })}
      />
      <AmountField
        label={translate('Abîmé')}
        hint={translate('Facultatif.')}
        scale={QUANTITY_SCALE}
        value={line.damaged}
        onChange={(damaged) => change({ damaged })}
      />
    </>
  );
}

/** A unit is in one of the two lists at most. */
function SerialLists({ line: { sent, goodSerials, damagedSerials }, change }: LineProps) {
  const list = (
    title: string,
    chosen: readonly string[],
    others: readonly string[],
    onChange: (serials: string[]) => void,
  ) => {
    // With A, B and C remaining and B marked damaged, the good list offers A and C. As the
    // proposal puts all remaining units in the good list, one has to be taken out there before it
    // can be picked as damaged.
    const units = (sent.serialsRemaining ?? []).filter((serial) => !others.includes(serial));
    return (
      <fieldset className="min-w-0">
        <legend className="font-semibold text-sm">{title}</legend>
        {units.length === 0 ? (
          <p className="text-ink-soft">—</p>
        ) : (
          <InStockSerialPicker productId={sent.productId} {...{ units, chosen, onChange }} />
        )}
      </fieldset>
    );
  };
  // Both picks go through countedSerials, so the quantities cannot drift from the lists: 3 good
  // units and 1 damaged give 3 and 1.
  return (
    <>
      {list(translate('Reçu en bon état'), goodSerials, damagedSerials, (good) =>
        change(countedSerials(good, damagedSerials)),
      )}
      {list(translate('Abîmé'), damagedSerials, goodSerials, (damaged) =>
        change(countedSerials(goodSerials, damaged)),
      )}
    </>
  );
}

/**
 * The lot is demanded on sending only when the good quantity is not zero, so a line that arrived
 * entirely damaged passes without one.
 */
function LotFields({ line, change }: LineProps) {
  return (
    <>
      <Field label={translate('N° de lot')}>
        <Input mono value={line.lot} onChange={({ target }) => change({ lot: target.value })} />
      </Field>
      <Field label={translate('Péremption')} hint={translate('Facultatif.')}>
        <DateField value={line.expiry} onChange={(expiry) => change({ expiry })} />
      </Field>
    </>
  );
}

/** Keeps its line while there is nothing to say, or the fields below would move while a quantity is typed. */
function Difference({ line, restComesLater }: { line: ArrivedLine; restComesLater: boolean }) {
  // A quantity that cannot be read counts as no difference here, so the text stays empty until it
  // can be.
  const difference = differenceMilli(line) ?? 0n;
  // The sign is dropped because the wording tells the direction: 10 expected with 8 good and 1
  // damaged is shown as 1 missing, or as 1 in transit.
  const q = formatQuantity(formatScaled(difference < 0n ? -difference : difference, QUANTITY_SCALE));
  return (
    <p className="col-span-full -mt-2 min-h-lh font-semibold text-sm">
      {difference > 0n && <span className="text-warn">{translate('En plus : {q}', { q })}</span>}
      {difference < 0n &&
        (restComesLater ? (
          translate('Reste en transit : {q}', { q })
        ) : (
          <span className="text-bad">{translate('Manquant : {q}', { q })}</span>
        ))}
    </p>
  );
}

/**
 * The hint asks hasDiscrepancy, the same test that arrivalToSend applies, so the reason is called
 * mandatory exactly when sending would insist on it. Ticking the box lifts that for a shortage,
 * such as 8 of 10, but not for damage or excess.
 */
function Conclusion({ form }: { form: Draft<Arrival> }) {
  return (
    <>
      <CheckField
        checked={form.values.restComesLater}
        onChange={({ target }) => form.change({ restComesLater: target.checked })}
      >
        {translate('Le reste arrivera plus tard')}
        <span className="block text-ink-soft text-xs">
          {translate(
            'Réception partielle : ce qui manque reste en transit et se réceptionne ensuite. Sinon, ce qui manque est enregistré comme manquant.',
          )}
        </span>
      </CheckField>
      <Field
        label={translate('Motif des écarts')}
        hint={
          hasDiscrepancy(form.values)
            ? translate("Obligatoire : des quantités diffèrent de l'envoi.")
            : translate("Seulement s'il y a des écarts.")
        }
      >
        <Input dir="auto" {...form.text('reason')} />
      </Field>
      <NoteField {...form.text('note')} />
    </>
  );
}
