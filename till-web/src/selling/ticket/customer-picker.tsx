/*
 * Draws a dialog that loads the customers, lets an active one be chosen and hands its id, name and
 * group to onPick. The state holds the id alone, and the customer is looked up in the loaded list
 * on each render. An id that is not among the active customers therefore counts as no choice, and
 * the form is not ready. The loyalty points of the chosen customer are loaded by a request of
 * their own.
 */
import { useState } from 'react';
import { useApiData } from '../../api/api-data.ts';
import { promotionsApi } from '../../api/calls/promotions-api.ts';
import { tillApi } from '../../api/calls/till-api.ts';
import type { CustomerGroup, CustomerWithBalance } from '../../api/records/customers.ts';
import { translate } from '../../language/translate.ts';
import { shownPoints } from '../../loyalty/shown-points.ts';
import { Modal } from '../../ui/dialogs/dialogs.tsx';
import { ActionForm } from '../../ui/forms/action-form.tsx';
import { Field, Select } from '../../ui/forms/fields.tsx';
import { LoadState } from '../../ui/load-state.tsx';
import { Alert } from '../../ui/notices.tsx';
import type { TicketCustomer } from './use-ticket.ts';

/** Chooses the ticket's customer. */
export function CustomerPickerDialog({
  title,
  groups,
  onClose,
  onPick,
}: {
  title: string;
  /** Empty where groups have no prices of their own. */
  groups: readonly CustomerGroup[];
  onClose: () => void;
  onPick: (customer: TicketCustomer) => void;
}) {
  const { data, error } = useApiData(tillApi.customers);
  const [chosenId, setChosenId] = useState('');
  // Also empty while the list is loading, which is why the warning below asks for data as well:
  // otherwise it would say that there are no customers before the answer came.
  const customers = data?.filter((customer) => customer.active) ?? [];
  const chosen = customers.find((customer) => customer.customerId === chosenId);
  // Undefined for a customer without a group and whenever groups is empty. The option then shows
  // the name alone, and the sentence about the tariff is left out.
  const groupName = (customer: CustomerWithBalance | undefined) =>
    groups.find((group) => group.groupId === customer?.groupId)?.name;

  return (
    <Modal title={title} onClose={onClose}>
      <LoadState data={data} error={error} />
      {data && customers.length === 0 && (
        <Alert tone="warn">{translate('Aucun client enregistré. Créez-le dans Clients et crédit.')}</Alert>
      )}
      {customers.length > 0 && (
        <ActionForm
          action={translate('Valider')}
          ready={chosen !== undefined}
          submit={() => {
            if (!chosen) return;
            // A groupId that is absent goes out as null, so onPick need not tell undefined from
            // null.
            const { customerId, displayName, groupId = null } = chosen;
            onPick({ customerId, displayName, groupId });
          }}
        >
          <Field label={translate('Client')}>
            <Select value={chosenId} onChange={(event) => setChosenId(event.target.value)} className="h-11">
              <option value="">{translate('Choisir…')}</option>
              {customers.map((customer) => (
                <option key={customer.customerId} value={customer.customerId}>
                  {[customer.displayName, groupName(customer)].filter(Boolean).join(' — ')}
                </option>
              ))}
            </Select>
          </Field>
          {/* Keeps its place free, so that the button below does not move away from the finger. */}
          <div className={`text-sm ${groups.length > 0 ? 'min-h-16' : 'min-h-6'}`}>
            {chosen && groupName(chosen) && (
              <p>{translate('Le ticket passe au tarif {name}.', { name: groupName(chosen)! })}</p>
            )}
            {chosen && <LoyaltyPoints customerId={chosen.customerId} />}
          </div>
        </ActionForm>
      )}
    </Modal>
  );
}

function LoyaltyPoints({ customerId }: { customerId: string }) {
  const { data, loading } = useApiData(() => promotionsApi.customerLoyalty(customerId), [customerId]);
  // Loading hides the points even if data is there, so that a total left from the customer chosen
  // before cannot stand under the new one.
  if (!data || loading) return null;
  return (
    <p>
      {translate('Points fidélité :')} <strong className="numeric">{shownPoints(data)}</strong>
    </p>
  );
}
