/*
 * Lists the colleagues whom the device call returns and gives the check to the one pressed. The
 * till is asked first; only after its answer do the table in the shared controller, the toast and
 * the closing of the dialog follow.
 */
import { IconLoader2 } from '@tabler/icons-react';
import { useApiData } from '../../api/api-data.ts';
import { restaurantApi } from '../../api/calls/restaurant-api.ts';
import { tillApi } from '../../api/calls/till-api.ts';
import { translate } from '../../language/translate.ts';
import { RowButton } from '../../ui/buttons/row-button.tsx';
import { Modal } from '../../ui/dialogs/dialogs.tsx';
import { LoadState } from '../../ui/load-state.tsx';
import { Alert } from '../../ui/notices.tsx';
import { useActions } from '../../ui/sending/use-actions.ts';
import { useToast } from '../../ui/toasts.tsx';
import type { SentCheckProps } from './check-props.ts';

/** Hands a check to a colleague. */
export function ChangeServerDialog({
  cafe,
  table,
  orderId,
  onClose,
}: SentCheckProps & { onClose: () => void }) {
  const toast = useToast();
  // The names of the sign-in screen: the list of the staff is only for those who manage it.
  const { data, error } = useApiData(tillApi.device);
  const { running, refusal, run } = useActions();

  // The staff id doubles as the name of the running action, so the spinner turns on the pressed
  // row while every row is disabled.
  const handTo = (serverStaffId: string, serverName: string) =>
    run(serverStaffId, async () => {
      // If this call fails, nothing below it runs: the table keeps its waiter and the dialog stays
      // open for another try.
      await restaurantApi.changeServer(orderId, serverStaffId);
      cafe.setTable({ ...table, serverStaffId, serverName });
      toast(translate('Table {label} servie par {name}', { label: table.label, name: serverName }));
      onClose();
    });

  // While the change is on its way no onClose is passed on.
  return (
    <Modal title={translate('Changer de serveur')} onClose={running ? undefined : onClose}>
      <LoadState data={data} error={error} />
      <div className="grid gap-2">
        {data?.staff.map(({ staffId, displayName }) => (
          <RowButton
            key={staffId}
            name={<bdi>{displayName}</bdi>}
            end={running === staffId && <IconLoader2 aria-hidden size={20} className="animate-spin" />}
            aria-pressed={staffId === table.serverStaffId}
            disabled={running !== null}
            onClick={() => void handTo(staffId, displayName)}
          />
        ))}
        {refusal && <Alert>{refusal}</Alert>}
      </div>
    </Modal>
  );
}
