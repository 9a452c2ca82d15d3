import { useState } from 'react';
import { multiTillApi } from '../../api/calls/till-link-api.ts';
import { errorMessage } from '../../api/error-text.ts';
import type { Check, DiningTable } from '../../api/records/restaurant.ts';
import { currentTableId, type SessionTable, startTableOrder } from '../../cafe/order/order-session.ts';
import { discardTableDraft } from '../../cafe/table-draft.ts';
import { translate } from '../../language/translate.ts';
import { navigate } from '../../shell/hash-route.ts';
import { useSession } from '../../shell/session.ts';
import { useToast } from '../../ui/toasts.tsx';

export type NamedTable = Pick<DiningTable, 'tableId' | 'label'>;
type Question = { ask: 'covers' | 'check'; table: NamedTable };

export type TableOpening = ReturnType<typeof useTableOpening>;

/** The way from a touched table to its check on the selling screen, with the questions in between. */
export function useTableOpening(onStale: () => void) {
  const { me } = useSession();
  const toast = useToast();
  const [question, setQuestion] = useState<Question | null>(null);
  const [draftTableId, setDraftTableId] = useState(currentTableId);
  const coversPrompt = me.restaurant?.coversPrompt ?? 'required';
  const close = () => setQuestion(null);
  const toTicket = () => navigate('/');

  function start(table: SessionTable, orderId?: string): void {
    close();
    if (startTableOrder(table, orderId)) toTicket();
    else
      toast(translate("Videz ou mettez en attente le ticket en cours avant d'en reprendre un autre."), 'bad');
  }

  function openNew({ tableId, label }: NamedTable, covers: number | null): void {
    start({ tableId, label, covers, serverStaffId: me.staff.staffId, serverName: me.staff.displayName });
  }

  function askForNew(table: NamedTable): void {
    if (coversPrompt === 'off') openNew(table, null);
    else setQuestion({ ask: 'covers', table });
  }

  function openCheck(table: NamedTable, check: Check): void {
    const { orderId, covers, serverStaffId, serverName } = check;
    if (check.heldHere)
      start({ tableId: table.tableId, label: table.label, covers, serverStaffId, serverName }, orderId);
    else setQuestion({ ask: 'check', table });
  }

  function tap(table: NamedTable, checks: readonly Check[]): void {
    const isDraft = table.tableId === draftTableId;
    const [first] = checks;
    if (!first && isDraft) toTicket();
    else if (!first) askForNew(table);
    else if (checks.length === 1 && !isDraft) openCheck(table, first);
    else setQuestion({ ask: 'check', table });
  }

  async function takeOver(table: NamedTable, check: Check): Promise<void> {
    try {
      await multiTillApi.takeOver(check.orderId, check.currentRevision);
    } catch (error) {
      return toast(errorMessage(error), 'bad');
    } finally {
      // After a refusal too: the next try must name the check's newest revision.
      onStale();
    }
    toast(translate('Addition N° {n} reprise sur cette caisse', { n: check.orderRef }));
    openCheck(table, { ...check, heldHere: true });
  }

  function dropDraft(): void {
    discardTableDraft();
    setDraftTableId(null);
    close();
  }

  return {
    question,
    coversPrompt,
    draftTableId,
    tap,
    askForNew,
    openNew,
    openCheck,
    takeOver,
    resumeDraft: toTicket,
    dropDraft,
    close,
  };
}
