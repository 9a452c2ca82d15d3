/*
 * Holds what the operation panels share: the foot with refusal and buttons, and the list of checks
 * that can receive lines. `otherChecks` narrows the panel props to the checks beside the current
 * one, `TargetButtons` draws a `CheckChoiceButton` for each, and a tap hands back the check
 * together with its table, since the operations take both.
 */
import type { ReactNode } from 'react';
import type { Check } from '../../api/records/restaurant.ts';
import { amountToPay } from '../../cafe/order/order-payment.ts';
import { checkNumber, dotted, holderText, tableName } from '../../cafe/service-texts.ts';
import { RowButton } from '../../ui/buttons/row-button.tsx';
import { Alert } from '../../ui/notices.tsx';
import { Money } from '../../ui/values/money.tsx';
import { mergeTargets } from './merge-targets.ts';
import type { PanelProps } from './use-check-operations.ts';

/** The end of a panel, in sight however long its list is: what the till refused, and the buttons. */
export function PanelFoot({
  operations: { refusal },
  children,
}: Pick<PanelProps, 'operations'> & { children?: ReactNode }) {
  // With no refusal and no children the element is empty, and `empty:hidden` keeps it from leaving
  // a blank strip.
  return (
    <div className="sticky -bottom-5 mt-auto -mb-5 grid gap-2 bg-paper pt-2 pb-4 empty:hidden">
      {refusal && <Alert>{refusal}</Alert>}
      {children}
    </div>
  );
}

/** Only a check that this till holds can take lines. */
export function CheckChoiceButton({
  name,
  check,
  onClick,
}: {
  name: string;
  check: Check;
  onClick: () => void;
}) {
  // The text of `holderText` takes the place of the amount; `??` falls back to the amount on null
  // or undefined.
  return (
    <RowButton
      name={name}
      end={holderText(check) ?? <Money value={amountToPay(check)} />}
      disabled={!check.heldHere}
      onClick={onClick}
    />
  );
}

export type Target = ReturnType<typeof otherChecks>[number];

export function otherChecks({ state, floor, orderId }: PanelProps) {
  return mergeTargets(state, floor, orderId);
}

export function TargetButtons({
  targets,
  onChoose,
}: {
  targets: readonly Target[];
  onChoose: (target: Target) => void;
}) {
  return targets.map((target) => (
    <CheckChoiceButton
      key={target.check.orderId}
      name={dotted(tableName(target.table), checkNumber(target.check.orderRef))}
      check={target.check}
      onClick={() => onChoose(target)}
    />
  ));
}
