/*
 * Draws the strip above a table's ticket: an arrow back to the floor, the table with its covers
 * and server, and the check number once the controller is editing a check. The rest depends on
 * rights and state: a session with 'restaurant.any_check' can open the dialog that changes the
 * server, someone who may not serve the table gets a read-only notice, and a check with an empty
 * basket offers EmptiedOrder. All of it is read from the order controller and the table; the only
 * state held here is whether the dialog is open.
 */
import { IconArrowLeft, IconUserEdit } from '@tabler/icons-react';
import { useState } from 'react';
import { sessionHas } from '../../api/session.ts';
import { navigate } from '../../base/hash-route.ts';
import { checkNumber, coversText, dotted, tableName } from '../../cafe/service-texts.ts';
import { EmptiedOrder } from '../../cafe/ticket/cafe-order-panel.tsx';
import { translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { Alert, Badge } from '../../ui/notices.tsx';
import { ChangeServerDialog } from './change-server-dialog.tsx';
import type { CheckProps } from './check-props.ts';

/** Whose check the ticket is, and the way back to the floor. */
export function CheckHeader({ cafe, table }: CheckProps) {
  const { me, editing, mayServeTable } = cafe;
  const [changingServer, setChangingServer] = useState(false);
  // A missing name stays undefined and a name of blanks becomes ''. The notice below uses `||` and
  // not `??`, so both show as "—".
  const server = table.serverName?.trim();
  const [back, changeServer] = [translate('Retour à la salle'), translate('Changer de serveur')];

  // Runs once EmptiedOrder reports the check cancelled. The back arrow only navigates and keeps
  // the ticket, while here it has to be reset as well.
  function leaveTable(): void {
    cafe.resetTicket();
    navigate('/salle');
  }

  return (
    <div className="shrink-0 border-line border-b bg-paper-dim p-1">
      <div className="flex items-center gap-1">
        <Button
          size="touch"
          className="px-0"
          aria-label={back}
          title={back}
          onClick={() => navigate('/salle')}
        >
          <IconArrowLeft aria-hidden size={22} className="rtl:-scale-x-100" />
        </Button>
        <h3 className="min-w-0 grow break-words px-1 font-bold leading-tight low:text-sm">
          {dotted(tableName(table), coversText(table.covers), server)}
        </h3>
        {editing && <Badge tone="brand">{checkNumber(editing.orderNumber)}</Badge>}
        {editing && sessionHas(me, 'restaurant.any_check') && (
          <Button
            variant="ghost"
            size="touch"
            className="px-0"
            aria-label={changeServer}
            title={changeServer}
            onClick={() => setChangingServer(true)}
          >
            <IconUserEdit aria-hidden size={22} />
          </Button>
        )}
      </div>
      {!mayServeTable && (
        <Alert tone="warn" className="mt-1">
          {translate('Table servie par {name} : lecture seule.', { name: server || '—' })}
        </Alert>
      )}
      {editing && mayServeTable && cafe.basket.length === 0 && (
        <div className="mt-1 grid">
          <EmptiedOrder cafe={cafe} orderId={editing.orderId} onCancelled={leaveTable} />
        </div>
      )}
      {editing && changingServer && (
        <ChangeServerDialog
          cafe={cafe}
          table={table}
          orderId={editing.orderId}
          onClose={() => setChangingServer(false)}
        />
      )}
    </div>
  );
}
