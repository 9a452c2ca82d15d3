import { IconPlus } from '@tabler/icons-react';
import type { FloorState } from '../../api/records/restaurant.ts';
import type { ParkedBasket } from '../../api/records/sales.ts';
import { amountToPay } from '../../cafe/order/order-payment.ts';
import { checkNumber, coversText, dotted, holderText, tableName } from '../../cafe/service-texts.ts';
import { formatDayAndTime } from '../../format/dates.ts';
import { translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { RowButton } from '../../ui/buttons/row-button.tsx';
import { Modal } from '../../ui/dialogs/dialogs.tsx';
import { useSubmit } from '../../ui/sending/use-submit.ts';
import { Money } from '../../ui/values/money.tsx';
import type { NamedTable, TableOpening } from './use-table-opening.ts';

/** For a table where a touch could mean more than one check, or one that another till holds. */
export function CheckChooserDialog({
  table,
  state,
  opening,
}: {
  table: NamedTable;
  state: FloorState;
  opening: TableOpening;
}) {
  const atTable = ({ tableId }: { tableId: string }) => tableId === table.tableId;
  const onPlan = state.tables.find(atTable);
  const checks = onPlan?.checks ?? state.orphanChecks?.filter(atTable) ?? [];
  const waiting = opening.waitingOrderOf(table);
  return (
    <Modal title={tableName(table)} onClose={opening.close}>
      <div className="grid gap-2">
        {checks.map((check) => (
          <div key={check.orderId} className="grid gap-1">
            <RowButton
              name={checkNumber(check.orderRef)}
              sub={dotted(coversText(check.covers), check.serverName, holderText(check))}
              end={<Money value={amountToPay(check)} className="font-bold" />}
              disabled={!check.heldHere}
              onClick={() => opening.openCheck(table, check)}
            />
            {!check.heldHere && (
              <TakeOverButton till={check.holderPrefix} onTakeOver={() => opening.takeOver(table, check)} />
            )}
          </div>
        ))}
        {opening.isBegun(table) && (
          <>
            <RowButton
              name={translate('Reprendre ma table non envoyée')}
              sub={waiting && waitingText(waiting)}
              onClick={() => opening.resumeDraft(table)}
            />
            <Button size="touch" wrap className="text-bad" onClick={() => opening.dropDraft(table)}>
              {translate('Abandonner ma table non envoyée')}
            </Button>
          </>
        )}
        {onPlan && (
          <Button size="touch" wrap onClick={() => opening.askForNew(table)}>
            <IconPlus aria-hidden size={20} />
            {translate('Nouvelle addition sur cette table')}
          </Button>
        )}
      </div>
    </Modal>
  );
}

function waitingText({ status, lineCount, updatedAt, createdByName }: ParkedBasket): string {
  const elsewhere = status === 'open' ? translate('en cours') : null;
  return dotted(
    elsewhere,
    translate('{n} article(s)', { n: lineCount }),
    formatDayAndTime(updatedAt),
    createdByName,
  );
}

function TakeOverButton({ till, onTakeOver }: { till: string | null; onTakeOver: () => Promise<void> }) {
  const { busy, submit } = useSubmit(onTakeOver);
  return (
    <Button variant="primary" size="touch" wrap loading={busy} onClick={submit}>
      {translate('Reprendre ici')} ({translate('tenue par la caisse {till}', { till: till ?? '?' })})
    </Button>
  );
}
