import { useRef } from 'react';
import { restaurantApi } from '../../api/calls/restaurant-api.ts';
import type { Check, DiningTable, FloorPlan, FloorState, MoveItem } from '../../api/records/restaurant.ts';
import { ApiError, isRefusal } from '../../api/request.ts';
import { joinSplits } from '../../checkout/bill-split/join-splits.ts';
import { orderNumberText } from '../../kitchen-ticket/kitchen-labels.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { recordedEarlier } from '../../ui/sending/recorded-earlier.ts';
import { useRequestWithId } from '../../ui/sending/request-with-id.ts';
import { useActions } from '../../ui/sending/use-actions.ts';
import { useToast } from '../../ui/toasts.tsx';
import type { SentCheckProps } from '../check/check-props.ts';
import type { CheckLine } from './line-picks.ts';

/** What the panel of each operation works with. */
export interface PanelProps {
  orderId: string;
  covers: number | null;
  lines: readonly CheckLine[];
  floor: FloorPlan;
  state: FloorState;
  operations: ReturnType<typeof useCheckOperations>;
}

interface DialogEvents {
  onClose: () => void;
  /** The check may have been changed since it was read. */
  onRefused: () => void;
}

/** The panels offer only what can be done: what the till finds invalid was on the check when they were drawn. */
function asStale(error: unknown): unknown {
  return error instanceof ApiError && error.code === 'invalid_value'
    ? new ApiError(409, 'cafe_order_revision_conflict', error.message)
    : error;
}

/** Runs one operation at a time. Each ends with the check on the ticket as the till now has it. */
function useOperation({ cafe, orderId }: SentCheckProps, { onClose, onRefused }: DialogEvents) {
  const toast = useToast();
  const { running, refusal, run } = useActions();
  /** The check to show, while an operation that failed may have been done all the same. */
  const inDoubt = useRef<string | null>(null);

  const operate = (work: () => Promise<string>, shown = orderId) =>
    void run('operation', async () => {
      const earlier = inDoubt.current;
      inDoubt.current = shown;
      try {
        const success = await work();
        if (shown !== orderId) joinSplits(orderId, shown);
        await cafe.loadOrder(shown, true);
        toast(success);
        onClose();
      } catch (error) {
        if (isRefusal(error)) onRefused();
        if (!(error instanceof ApiError) || error.code !== 'idempotency_key_reused') throw asStale(error);
        inDoubt.current = earlier;
        toast(`${recordedEarlier()} ${translate("Vérifiez l'addition.")}`, 'bad');
        close();
      }
    });

  function close(): void {
    const target = inDoubt.current;
    if (target) cafe.loadOrder(orderId, true).catch((error) => showTarget(target, error).catch(() => {}));
    onClose();
  }

  /** A check that was merged after all is closed, and its lines are on the other one. */
  async function showTarget(target: string, refusal: unknown): Promise<void> {
    if (refusal instanceof ApiError && refusal.code === 'cafe_order_not_open') joinSplits(orderId, target);
    await cafe.loadOrder(target, true);
  }

  return { busy: running !== null, refusal, close, operate };
}

/** What can be done with a sent check. The kitchen hears of none of it. */
export function useCheckOperations(check: SentCheckProps, dialog: DialogEvents) {
  const { table, orderId } = check;
  const { operate, ...operation } = useOperation(check, dialog);
  // One for the dialog, which a success closes. After a lost answer the till then refuses whatever else is asked.
  const { requestId } = useRequestWithId(['requestId']).ids();
  const transferred = ({ label }: DiningTable) =>
    translate('Articles transférés vers la table {label}', { label });
  return {
    ...operation,
    move: ({ tableId, label }: DiningTable) =>
      operate(async () => {
        await restaurantApi.move(orderId, tableId);
        return translate('Addition déplacée vers la table {label}', { label });
      }),
    merge: (into: Check, { label }: DiningTable) =>
      operate(async () => {
        await restaurantApi.merge(orderId, into.orderId, requestId);
        return translate('Addition fusionnée dans la table {label}', { label });
      }, into.orderId),
    transfer: (items: readonly MoveItem[], to: Check, at: DiningTable) =>
      operate(async () => {
        await restaurantApi.transfer(orderId, to.orderId, items, requestId);
        return transferred(at);
      }),
    // When only the move fails, the next attempt gets the same new check from the till, whichever table it is for.
    transferToFreeTable: (items: readonly MoveItem[], to: DiningTable) =>
      operate(async () => {
        const split = await restaurantApi.split(orderId, items, null, requestId);
        await restaurantApi.move(split.to.order.orderId, to.tableId);
        return transferred(to);
      }),
    split: (items: readonly MoveItem[], covers: number | null) =>
      operate(async () => {
        const { to } = await restaurantApi.split(orderId, items, covers, requestId);
        return translate('Nouvelle addition N° {n} sur la table {label}', {
          n: orderNumberText(to.order),
          label: table.label,
        });
      }),
    comp: (line: CheckLine, reason: string, quantity: string | undefined) =>
      operate(async () => {
        await restaurantApi.comp(orderId, line.cafeLineId, reason, requestId, quantity);
        return translate('« {name} » offert', { name: localizedName(line) });
      }),
    uncomp: (line: CheckLine) =>
      operate(async () => {
        await restaurantApi.uncomp(orderId, line.cafeLineId, requestId);
        return translate("« {name} » n'est plus offert", { name: localizedName(line) });
      }),
  };
}
