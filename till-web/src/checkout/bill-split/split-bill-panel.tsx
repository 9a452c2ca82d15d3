/*
 * Takes the payment of one bill in parts and reports the tenders once they make the total. The
 * panel holds the split as state. The form for the next part works out a new split, asks the till
 * whether it may take money, and hands the split up, where it is stored and shown. Each new split
 * is reported to the parent, as `null` until nothing is left to pay. Storage is also the way
 * between windows: what another one writes replaces the parts shown here.
 */
import { IconCircleCheck } from '@tabler/icons-react';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { restaurantApi } from '../../api/calls/restaurant-api.ts';
import type { TenderRequest } from '../../api/records/sales.ts';
import { isRefusal } from '../../api/request.ts';
import { inOneLine } from '../../format/in-one-line.ts';
import { currentLocale } from '../../format/locale.ts';
import { formatDecimal, fromMinorUnits, isDecimalInput, toMinorUnits } from '../../format/money.ts';
import { markTranslatable, translate, translatedTable } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { AmountField } from '../../ui/forms/amount-input.tsx';
import { ChoiceButtons } from '../../ui/forms/choice-buttons.tsx';
import { Field, Input } from '../../ui/forms/fields.tsx';
import { Stepper } from '../../ui/forms/stepper.tsx';
import { useDraft } from '../../ui/forms/use-draft.ts';
import { Alert } from '../../ui/notices.tsx';
import { InputProblem } from '../../ui/sending/input-problem.ts';
import { useQuietQuestion } from '../../ui/sending/quiet-question.ts';
import { useSubmit } from '../../ui/sending/use-submit.ts';
import { noteUnread } from '../../ui/taps-and-scans/double-tap.ts';
import { Money } from '../../ui/values/money.tsx';
import { METHOD_LABELS } from '../tenders/tender-labels.ts';
import {
  type BillSplit,
  nextSplitPart,
  type PaidPart,
  paySplitPart,
  SPLIT_PARTS_MAX,
  SPLIT_PARTS_MIN,
  splitParts,
  splitRemaining,
  splitTenders,
  startBillSplit,
  undoSplitPart,
} from './bill-split.ts';
import { keepSplit, keptSplit, onSplitElsewhere } from './kept-parts.ts';

const METHODS = ['cash', 'external_terminal'] as const;
/**
 * Also what the form goes back to after each part, so that nothing typed for one guest counts for
 * the next.
 */
const NOTHING_TYPED = { amount: '', received: '', reference: '' };
/**
 * The keys are the refusals that `paySplitPart` can return. A new one there needs its sentence
 * here.
 */
const REFUSALS = translatedTable(
  markTranslatable({
    amount: 'Le montant de la part dépasse le reste à payer.',
    received: 'Montant reçu insuffisant pour cette part.',
  }),
);

/**
 * Follows the scale of the current locale: with two decimals, 4500 units become 45.00.
 */
const decimal = (units: bigint) => fromMinorUnits(units, currentLocale().scale);
const partName = (n: number) => translate('Part {n}', { n });

/** Divides the bill of a table among its guests. Nothing is booked before the whole payment is confirmed. */
export function SplitBillPanel({
  bill,
  total,
  covers,
  onTenders,
  onCancel,
}: {
  /** Under which the parts that are paid are kept. */
  bill: string;
  /** In minor units. */
  total: bigint;
  /**
   * Only the first proposal for the number of parts, unused when parts of this bill are already
   * kept.
   */
  covers: number | null;
  /** Called with `null` while a part is left to pay. */
  onTenders: (tenders: readonly TenderRequest[] | null) => void;
  /**
   * Can be called only while no part is paid: the paid ones must be undone first, one by one, so
   * that no money taken is forgotten.
   */
  onCancel: () => void;
}) {
  // Storage is read once, at the first drawing. Parts kept from an earlier opening win over a
  // fresh division by covers.
  const [split, setSplit] = useState(() => keptSplit(bill, total) ?? startBillSplit(total, covers));
  // The till may name another total than it did at first: what guests have paid stays paid.
  if (split.total !== total) setSplit({ ...split, total });
  // Lets the effect call the latest `onTenders` without depending on it. As a dependency, a
  // callback made anew at each drawing would have the same tenders reported again and again.
  const report = useEffectEvent(onTenders);
  // Runs at the first drawing too, so a bill whose parts were all paid before is reported at once.
  useEffect(() => report(splitTenders(split, currentLocale().scale)), [split]);
  // The listener works from the split shown at that moment, so it never brings back an older
  // total. When the other window has undone or settled everything, nothing is kept any more: the
  // parts empty, but the count stays. The function returned by `onSplitElsewhere` ends the
  // listening.
  useEffect(
    () =>
      onSplitElsewhere(() => setSplit((shown) => keptSplit(bill, shown.total) ?? { ...shown, payments: [] })),
    [bill],
  );
  // Not by an effect: two windows would answer each other without end.
  function change(changed: BillSplit): void {
    // A split without payments is removed from storage rather than written. A count changed before
    // anyone has paid is therefore lost when the panel closes.
    keepSplit(bill, changed);
    setSplit(changed);
  }
  // Falls below zero when the total shrinks under what is paid: with 6000 paid and a new total of
  // 5000 it is -1000, and the warning asks to undo the last part.
  const remaining = splitRemaining(split);
  const paid = split.payments.length;
  // Until it answers: back from a pause, the till would let another one have the check, and ask these guests again.
  const paying = paid > 0;
  // The key holds `paying`, so it changes with the first part paid and again when the last one is
  // undone, but not with the parts between.
  useQuietQuestion(`${bill} ${paying}`, () => restaurantApi.guestsPaying(bill, paying), { quietMs: 0 });

  // The stepper stops at one more than the parts paid, so a part stays for the next guest. Another
  // count divides only what is left: of 10 000 with 2500 paid, going from 4 parts to 3 makes the
  // open ones 3750 each.
  return (
    <div className="flex min-h-full flex-col gap-2">
      <div className="flex items-center justify-between gap-3 font-semibold">
        {translate('Nombre de parts')}
        <Stepper
          label={translate('Nombre de parts')}
          less={translate('Une part de moins')}
          more={translate('Une part de plus')}
          value={split.count}
          min={Math.max(SPLIT_PARTS_MIN, paid + 1)}
          max={SPLIT_PARTS_MAX}
          onChange={(count) => change({ ...split, count })}
        />
      </div>
      <Parts split={split} />
      <p
        className={`flex items-baseline justify-between font-bold text-lg ${remaining === 0n ? 'text-ok' : ''}`}
      >
        {translate('Reste à payer')} <Money value={decimal(remaining)} />
      </p>
      {remaining > 0n && <NextPart bill={bill} split={split} onPaid={change} />}
      {remaining === 0n && (
        <Alert tone="ok">{translate('Toutes les parts sont payées : validez le paiement.')}</Alert>
      )}
      {remaining < 0n && (
        <Alert tone="warn">
          {translate(
            'Les parts payées dépassent le total : annulez la dernière, rendez la différence et saisissez-la à nouveau.',
          )}
        </Alert>
      )}
      <div className="mt-auto -mb-3 grid grid-cols-2 gap-2 *:px-2 *:text-sm">
        <Button
          size="touch"
          variant="ghost"
          wrap
          disabled={paid === 0}
          data-sends
          onClick={() => change(undoSplitPart(split))}
        >
          {translate('Annuler la dernière part')}
        </Button>
        <Button size="touch" variant="ghost" wrap disabled={paid > 0} onClick={onCancel}>
          {translate('Ne plus diviser')}
        </Button>
      </div>
    </div>
  );
}

/** Of one height however many they are, and scrolled to the last one paid: its change is still to be handed over. */
function Parts({ split }: { split: BillSplit }) {
  const list = useRef<HTMLOListElement>(null);
  const paid = split.payments.length;
  // Depends on the number paid alone, so a change of the count does not move the list. With
  // nothing paid it goes to the first row. The list is `relative` so that `offsetTop` is measured
  // from it.
  useEffect(() => {
    const latest = list.current?.children[Math.max(paid - 1, 0)];
    if (list.current && latest instanceof HTMLElement) list.current.scrollTop = latest.offsetTop;
  }, [paid]);

  // Paid parts come first and the numbers run on through the open ones. With 3000 paid of 10 000
  // in 3 parts, part 1 shows 3000 and parts 2 and 3 show 3500.
  const rows = [
    ...split.payments.map((part) => ({ amount: part.amount, how: paidText(part) })),
    ...splitParts(split).map((amount) => ({ amount, how: null })),
  ].map((row, place) => ({ ...row, n: place + 1 }));
  return (
    <ol
      ref={list}
      aria-label={translate('Parts')}
      className="relative h-26 shrink-0 overflow-y-auto rounded-key border border-line px-2 text-sm"
    >
      {rows.map(({ n, amount, how }) => (
        <li key={n} className={`flex items-center gap-1.5 py-0.5 ${how ? 'font-semibold text-ok' : ''}`}>
          {how && <IconCircleCheck aria-hidden size={16} className="shrink-0" />}
          <span className="min-w-0 grow">{inOneLine([partName(n), how])}</span>
          <Money value={decimal(amount)} currency={false} />
        </li>
      ))}
    </ol>
  );
}

/**
 * A card part has equal amounts for what was received and what was due, so change is named only
 * for cash.
 */
function paidText({ method, amount, received }: PaidPart): string {
  const change =
    received > amount
      ? translate('monnaie {amount}', { amount: formatDecimal(decimal(received - amount)) })
      : null;
  return inOneLine([translate(METHOD_LABELS[method]), change]);
}

/** `undefined` for an empty field, `null` for what is no amount. */
function typedAmount(text: string): bigint | null | undefined {
  // The text is tested before it is converted, with the same scale for both.
  const { scale } = currentLocale();
  if (text === '') return undefined;
  return isDecimalInput(text, scale) ? toMinorUnits(text, scale) : null;
}

function NextPart({
  bill,
  split,
  onPaid,
}: {
  bill: string;
  split: BillSplit;
  onPaid: (split: BillSplit) => void;
}) {
  // Not cleared with the draft: the next guest starts with the method of the last one.
  const [method, setMethod] = useState<PaidPart['method']>('cash');
  const draft = useDraft(NOTHING_TYPED);
  const n = split.payments.length + 1;
  const equalPart = nextSplitPart(split);
  // An empty field takes the equal part. Text that is no amount becomes 0, which keeps the button
  // disabled.
  const amount = draft.values.amount === '' ? equalPart : (typedAmount(draft.values.amount) ?? 0n);
  // By card this stays `undefined` even if cash was typed before the method was changed, so a
  // leftover text cannot block the part.
  const received = method === 'cash' ? typedAmount(draft.values.received) : undefined;
  // Covers only what can be read as an amount. Too large a part or too little cash is refused on
  // pressing, with a sentence that says why.
  const ready = amount > 0n && received !== null;

  // The order matters: first the arithmetic, then the till, and only then is the part recorded. A
  // refusal on the way leaves the split and the typed text as they were.
  const pay = async () => {
    if (!ready) return;
    const outcome = paySplitPart(split, { method, amount, received, reference: draft.values.reference });
    if (typeof outcome === 'string') throw new InputProblem(REFUSALS[outcome]);
    try {
      await restaurantApi.guestsPaying(bill, true);
    } catch (error) {
      // Another till may have taken the check over. One that does not answer keeps nobody from paying.
      if (isRefusal(error)) throw error;
    }
    // From here the part counts as paid, so the fields are emptied for the next guest.
    draft.change(NOTHING_TYPED);
    // Pressed again, the same button would take the next guest's share.
    noteUnread('key', 'finger');
    // Stores the split and shows it, which gives the form its next number and equal part.
    onPaid(outcome);
  };
  const { submit, refusal } = useSubmit(pay, { typed: draft.values });

  // The placeholders show what an empty field stands for. Change is worked out only from an amount
  // received that was typed: 5000 for a part of 3000 shows 2000.
  return (
    <form aria-label={partName(n)} onSubmit={submit} className="grid gap-2">
      <ChoiceButtons
        label={translate('Moyen de paiement')}
        choices={METHODS.map((value) => ({ value, label: translate(METHOD_LABELS[value]) }))}
        value={method}
        onChange={setMethod}
      />
      <div className="grid grid-cols-2 items-start gap-3">
        <AmountField
          label={translate('Montant de la part')}
          hint={translate('Laissez vide pour la part égale ; ou un autre montant.')}
          placeholder={formatDecimal(decimal(equalPart))}
          {...draft.typed('amount')}
        />
        {method === 'cash' ? (
          <div>
            <AmountField
              label={translate('Montant reçu')}
              placeholder={formatDecimal(decimal(amount))}
              {...draft.typed('received')}
            />
            <Change units={ready && received ? received - amount : 0n} />
          </div>
        ) : (
          <Field
            label={translate('Référence du ticket TPE')}
            hint={translate('Facultatif — utile pour rapprocher les paiements.')}
          >
            <Input autoComplete="off" {...draft.text('reference')} />
          </Field>
        )}
      </div>
      {/* The button is the next guest's at once. */}
      <Button type="submit" size="touch" variant="navy" disabled={!ready} data-sends>
        {translate('Encaisser la part {n}', { n })}
      </Button>
      {refusal && <Alert>{refusal}</Alert>}
    </form>
  );
}

/**
 * Draws nothing for zero or for too little cash, where the difference is negative. The `output`
 * itself stays in place, so that screen readers can announce the change when it appears.
 */
function Change({ units }: { units: bigint }) {
  return (
    <output className="mt-1 block text-ok text-xs leading-4.5">
      {units > 0n && (
        <>
          {translate('Monnaie à rendre')}{' '}
          <Money value={decimal(units)} className="block font-bold text-base leading-4.5" />
        </>
      )}
    </output>
  );
}
