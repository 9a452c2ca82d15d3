/*
 * Closes the till on a blind count and asks once more when orders are unpaid. Both dialogs share
 * one submit: the count is sent without acknowledgement, a refusal for open orders fills `unpaid`,
 * and that state both switches to the warning and makes the next send acknowledge them. The
 * recorded answer goes to `onClosed`, which the submit waits for. The list of open orders only
 * adds detail to the warning; closing does not depend on it.
 */
import { useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { cafeApi } from '../api/calls/cafe-api.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { ListedOrder } from '../api/records/cafe.ts';
import type { Shift, ShiftTips } from '../api/records/shift.ts';
import { ApiError } from '../api/request.ts';
import { inOneLine } from '../format/in-one-line.ts';
import { currencyUnit, useLocale } from '../format/locale.ts';
import { readPrice } from '../format/typed-values.ts';
import { orderNumberText } from '../kitchen-ticket/kitchen-labels.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { Modal } from '../ui/dialogs/dialogs.tsx';
import { ActionForm } from '../ui/forms/action-form.tsx';
import { Alert, Badge } from '../ui/notices.tsx';
import { useRepeatableRequest } from '../ui/sending/repeatable-request.ts';
import { type SubmitState, useSubmit } from '../ui/sending/use-submit.ts';
import { CashField } from './cash-field.tsx';
import { useClosedMeanwhile } from './closed-meanwhile.ts';

/**
 * The answer of the close as it is handed to `onClosed`. It may come without `tips`, so whoever
 * shows them has to check first.
 */
export interface ClosedShift {
  shift: Shift;
  tips?: ShiftTips;
}

/** Orders that the kitchen has and nobody paid, as the refused close named them. */
interface UnpaidOrders {
  count: number;
  numbers: readonly (string | number)[];
}

/**
 * Closes the till: the count first, then a warning if orders are unpaid. The count is kept here, above both dialogs,
 * so that whoever goes back from the warning need not count again.
 */
export function CloseShiftDialogs({
  onClose,
  onClosed,
}: {
  onClose: () => void;
  onClosed: (closed: ClosedShift) => Promise<void>;
}) {
  const { scale } = useLocale();
  const [counted, setCounted] = useState('');
  const [unpaid, setUnpaid] = useState<UnpaidOrders | null>(null);
  // Null for a text that is no amount, the empty one included. An empty drawer has to be counted
  // as 0, unlike in the opening form, where an empty field means that.
  const amount = readPrice(counted, scale);
  const repeated = useRepeatableRequest();
  const sayClosed = useClosedMeanwhile();

  // Declared above both dialogs, so a press in either runs the same action and shares its busy
  // state and refusal.
  const close = useSubmit(
    async () => {
      if (amount === null) return false;
      // `unpaid !== null` is the acknowledgement: false from the count, true from the warning.
      // Going back makes it false again, so a second validation can be refused again for the same
      // orders.
      const closed = await repeated.send(
        (requestId) => tillApi.closeShift(amount, unpaid !== null, requestId),
        // Its answer got lost: the summary shows the count that was recorded.
        (recorded) => recorded,
      );
      await onClosed(closed);
    },
    {
      // Only the refusal for open orders opens the warning; anything else goes to `sayClosed`. A
      // repeated refusal replaces the earlier count and numbers. The null leaves no refusal text,
      // since the warning itself says what is wrong.
      onRefused(error) {
        if (!(error instanceof ApiError) || error.code !== 'cafe_open_orders') return sayClosed(error);
        setUnpaid(unpaidOrders(error));
        return null;
      },
    },
  );

  if (unpaid) {
    return (
      <UnpaidOrdersDialog
        unpaid={unpaid}
        close={close}
        onClose={onClose}
        onBack={() => {
          // Both steps are needed: clearing `unpaid` brings back the count, with `counted` still
          // filled in, and `refuse(null)` keeps a refusal met in the warning from showing up
          // beside it.
          setUnpaid(null);
          close.refuse(null);
        }}
      />
    );
  }
  return (
    <Modal title={translate("Clôture à l'aveugle")} width={400} onClose={() => !close.busy && onClose()}>
      <ActionForm action={translate('Valider le comptage et clôturer')} ready={amount !== null} {...close}>
        <p className="text-ink-soft">
          {translate(
            'Comptez billets et pièces du tiroir. Une fois validé, ce comptage ne peut plus être modifié.',
          )}
        </p>
        <CashField
          label={translate('Espèces comptées ({currency})', { currency: currencyUnit() })}
          autoFocus
          value={counted}
          onChange={setCounted}
        />
      </ActionForm>
    </Modal>
  );
}

/**
 * Reads the details of the refusal defensively, since a missing field must not break the warning.
 * `{ count: 1, numbers: [7] }` passes through as it is; without details the result is 0 and an
 * empty list.
 */
function unpaidOrders({ data = {} }: ApiError): UnpaidOrders {
  const { count, numbers } = data;
  return {
    count: Number(count ?? 0),
    numbers: Array.isArray(numbers) ? (numbers as (string | number)[]) : [],
  };
}

function UnpaidOrdersDialog({
  unpaid,
  close,
  onClose,
  onBack,
}: {
  unpaid: UnpaidOrders;
  close: SubmitState;
  onClose: () => void;
  onBack: () => void;
}) {
  // Without the list, the numbers of the refusal still say what is open.
  const { data } = useApiData(() => cafeApi.orders('open'));
  // Empty while the list loads and also when it fails, which makes `shared` false and leaves the
  // numbers of the refusal on screen.
  const orders = data?.orders ?? [];
  // `replicaOf` marks orders that belong to another till. They are mentioned below for information
  // and stay out of the numbers and the table checks.
  const own = orders.filter((order) => !order.replicaOf);
  const others = orders.filter((order) => order.replicaOf);
  // Once orders of several tills can appear, or an own order has a prefix, a bare 7 is ambiguous.
  // The badges then use the text of `orderNumberText` instead of the refusal's numbers.
  const shared = others.length > 0 || own.some((order) => order.orderPrefix);
  const numbers = shared ? own.map(orderNumberText) : unpaid.numbers;

  return (
    <Modal
      title={translate('Commandes non payées')}
      width={420}
      onClose={() => !close.busy && onClose()}
      footer={
        <>
          <Button size="touch" disabled={close.busy} onClick={onBack}>
            {translate('back::Retour')}
          </Button>
          <Button variant="primary" size="touch" loading={close.busy} onClick={close.submit}>
            {translate('Clôturer quand même')}
          </Button>
        </>
      }
    >
      <div className="grid gap-3">
        <Alert tone="warn">
          {translate('{n} commande(s) envoyée(s) en cuisine ne sont pas encore payées.', { n: unpaid.count })}
        </Alert>
        <ul className="flex flex-wrap gap-1.5">
          {numbers.map((number) => (
            <li key={number}>
              <Badge>{translate('N° {n}', { n: number })}</Badge>
            </li>
          ))}
        </ul>
        <ul aria-label={translate('Additions ouvertes par table')}>
          {own
            .filter((order) => order.tableId)
            .map((order) => (
              <TableCheck key={order.orderId} order={order} />
            ))}
        </ul>
        {others.length > 0 && (
          <p className="text-ink-soft text-sm">
            {translate(
              'Pour information, ouvertes sur les autres caisses (elles se clôturent avec leur caisse) :',
            )}{' '}
            {others.map(heldElsewhere).join(' · ')}
          </p>
        )}
        <p className="text-ink-soft">
          {translate(
            'Elles restent ouvertes et pourront être encaissées à la prochaine ouverture de caisse.',
          )}
        </p>
        {close.refusal && <Alert>{close.refusal}</Alert>}
      </div>
    </Modal>
  );
}

/** Guests who still sit at a table. */
function TableCheck({ order }: { order: ListedOrder }) {
  const { label, covers, serverName } = order;
  // With no covers, or 0, the third part is null, so that the line does not read '0 couv.'.
  const parts = [
    translate('Table {label}', { label: label ?? '' }),
    translate('N° {n}', { n: orderNumberText(order) }),
    covers ? translate('{n} couv.', { n: covers }) : null,
  ];
  return (
    <li className="flex justify-between gap-3 border-line border-b py-2 last:border-b-0">
      <span>{inOneLine(parts)}</span>
      <bdi className="text-ink-soft">{serverName}</bdi>
    </li>
  );
}

/**
 * Adds the till that holds the order, where known: for a number 12 and the prefix B, '12 (Caisse
 * B)'.
 */
function heldElsewhere(order: ListedOrder): string {
  const number = orderNumberText(order);
  return order.holderPrefix ? `${number} (${translate('Caisse {p}', { p: order.holderPrefix })})` : number;
}
