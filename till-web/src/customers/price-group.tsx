import { useState } from 'react';
import { tillApi } from '../api/calls/till-api.ts';
import type { CustomerGroup, CustomerWithBalance } from '../api/records/customers.ts';
import { sessionHas, useSession } from '../api/session.ts';
import { priceListSummary } from '../basket/price-groups.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { DrawerSection } from '../ui/dialogs/drawer-section.tsx';
import { Field, Select } from '../ui/forms/fields.tsx';
import { HelpLink } from '../ui/headers.tsx';
import { Alert } from '../ui/notices.tsx';
import { useSubmit } from '../ui/sending/use-submit.ts';

interface GroupProps {
  customer: CustomerWithBalance;
  groups: readonly CustomerGroup[];
  onChanged: () => Promise<void>;
}

/** Groups and their prices are made in the back office; the till only says who belongs to which. */
export function CustomerGroupSection({ customer, groups, onChanged }: GroupProps) {
  const manager = sessionHas(useSession().me, 'customer.group');
  const current = groups.find(({ groupId }) => groupId === customer.groupId);
  if (!manager && !current) return null;

  return (
    <DrawerSection title={translate('Groupe de clients')} aside={<HelpLink topic="tarifs-clients" />}>
      <p className="text-ink-soft text-sm">
        {translate(
          "Le client paie les prix de son groupe dès qu'il est choisi au ticket. Les groupes et leurs prix se gèrent dans l'espace propriétaire (« Groupes de clients »).",
        )}
      </p>
      {!manager && current ? (
        <p className="font-semibold">{groupText(current, ' · ')}</p>
      ) : groups.length > 0 ? (
        <GroupForm customer={customer} groups={groups} onChanged={onChanged} />
      ) : (
        <Alert tone="warn">
          {translate(
            "Aucun groupe de clients sur cette caisse. Créez-en dans l'espace propriétaire (« Groupes de clients ») : ils arrivent à la prochaine synchronisation.",
          )}
        </Alert>
      )}
    </DrawerSection>
  );
}

function groupText(group: CustomerGroup, separator: string): string {
  return [group.name, priceListSummary(group)].filter(Boolean).join(separator);
}

function GroupForm({ customer, groups, onChanged }: GroupProps) {
  const stored = customer.groupId ?? '';
  const [chosen, setChosen] = useState(stored);
  const { busy, refusal, submit } = useSubmit(
    () => tillApi.setCustomerGroup(customer.customerId, chosen || null).then(onChanged),
    { success: translate('Groupe de clients enregistré.') },
  );
  const gone = stored !== '' && !groups.some(({ groupId }) => groupId === stored);

  return (
    <form className="grid grid-cols-[minmax(0,1fr)_auto] items-end gap-3" onSubmit={submit}>
      <Field label={translate('Groupe')}>
        <Select value={chosen} onChange={({ target }) => setChosen(target.value)}>
          <option value="">{translate('Aucun groupe')}</option>
          {gone && <option value={stored}>{translate('Groupe retiré de cette caisse')}</option>}
          {groups.map((group) => (
            <option key={group.groupId} value={group.groupId}>
              {groupText(group, ' — ')}
            </option>
          ))}
        </Select>
      </Field>
      <Button type="submit" loading={busy} disabled={chosen === stored}>
        {translate('Enregistrer')}
      </Button>
      {refusal && <Alert className="col-span-full">{refusal}</Alert>}
    </form>
  );
}
