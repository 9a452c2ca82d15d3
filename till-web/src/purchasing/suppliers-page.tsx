import { IconPlus, IconTruck } from '@tabler/icons-react';
import { useRef, useState } from 'react';
import type { Supplier } from '../api/records/customers.ts';
import { tillApi } from '../api/till-api.ts';
import { formatShortDateTime } from '../format/dates.ts';
import { translate } from '../language/translate.ts';
import { useApiData } from '../shell/api-data.ts';
import { Button } from '../ui/button.tsx';
import { Field, Input } from '../ui/fields.tsx';
import { FormDialog } from '../ui/form-dialog.tsx';
import { Card, PageHeader } from '../ui/headers.tsx';
import { InputProblem } from '../ui/input-problem.ts';
import { LeftToRight } from '../ui/left-to-right.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { useLongList } from '../ui/long-list.tsx';
import { Badge, EmptyState } from '../ui/notices.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/table.tsx';
import { recordedBeforeChanges } from '../ui/use-booking.ts';
import { useDraft } from '../ui/use-draft.ts';
import { useSubmit } from '../ui/use-submit.ts';

export default function SuppliersPage() {
  const { data, error, reload } = useApiData(tillApi.suppliers);
  const [adding, setAdding] = useState(false);
  const add = (
    <Button variant="primary" size="touch" onClick={() => setAdding(true)}>
      <IconPlus aria-hidden size={20} />
      {translate('Nouveau fournisseur')}
    </Button>
  );

  return (
    <>
      <PageHeader
        title={translate('Fournisseurs')}
        sub={translate("Pour savoir d'où vient chaque réception de stock.")}
        actions={add}
      />
      <Card className="p-0">
        {error !== undefined || !data ? (
          <LoadState data={data} error={error} className="m-4" />
        ) : data.length === 0 ? (
          <EmptyState
            icon={<IconTruck size={28} />}
            title={translate('Aucun fournisseur')}
            sub={translate('Ajoutez vos grossistes pour les associer aux réceptions.')}
            action={add}
          />
        ) : (
          <Suppliers suppliers={data} />
        )}
      </Card>
      {adding && (
        <NewSupplierDrawer
          listed={data ?? []}
          onClose={() => {
            setAdding(false);
            void reload();
          }}
        />
      )}
    </>
  );
}

function Suppliers({ suppliers }: { suppliers: readonly Supplier[] }) {
  const { shown, more } = useLongList(suppliers);
  return (
    <>
      <Table>
        <thead>
          <tr>
            <TableHeaderCell>{translate('Nom')}</TableHeaderCell>
            <TableHeaderCell>{translate('Téléphone')}</TableHeaderCell>
            <TableHeaderCell secondary>{translate('Ajouté le')}</TableHeaderCell>
            <TableHeaderCell>{translate('Statut')}</TableHeaderCell>
          </tr>
        </thead>
        <tbody>
          {shown.map(({ supplierId, displayName, phone, createdAt, active }) => (
            <TableRow key={supplierId}>
              <TableCell className="wrap-anywhere font-semibold">
                <bdi>{displayName}</bdi>
              </TableCell>
              <TableCell>
                <LeftToRight className="whitespace-nowrap">{phone ?? '—'}</LeftToRight>
              </TableCell>
              <TableCell secondary>{formatShortDateTime(createdAt)}</TableCell>
              <TableCell>
                {active ? (
                  <Badge dot tone="ok">
                    {translate('Actif')}
                  </Badge>
                ) : (
                  <Badge>{translate('Inactif')}</Badge>
                )}
              </TableCell>
            </TableRow>
          ))}
        </tbody>
      </Table>
      {more}
    </>
  );
}

function NewSupplierDrawer({ listed, onClose }: { listed: readonly Supplier[]; onClose: () => void }) {
  const draft = useDraft({ name: '', phone: '' });
  const sentNames = useRef(new Set<string>());

  /** The request carries no id and a supplier cannot be removed: a repeat first looks whether its answer only got lost. */
  async function addedEarlier(): Promise<Supplier | undefined> {
    if (sentNames.current.size === 0) return undefined;
    const known = new Set(listed.map(({ supplierId }) => supplierId));
    return (await tillApi.suppliers()).find(
      ({ supplierId, displayName }) => !known.has(supplierId) && sentNames.current.has(displayName),
    );
  }

  const state = useSubmit(
    async () => {
      const name = draft.values.name.trim();
      if (name === '') throw new InputProblem(translate('Le nom est obligatoire.'));
      const phone = draft.values.phone.trim();
      const earlier = await addedEarlier();
      sentNames.current.add(name);
      if (!earlier) await tillApi.createSupplier(name, phone || undefined);
      else if (earlier.displayName !== name || (earlier.phone ?? '') !== phone) throw recordedBeforeChanges();
    },
    { success: translate('Fournisseur ajouté.'), onDone: onClose },
  );
  return (
    <FormDialog
      {...state}
      drawer
      title={translate('Nouveau fournisseur')}
      action={translate('Ajouter')}
      onClose={onClose}
    >
      <Field label={translate('Nom')}>
        <Input dir="auto" placeholder={translate('Grossiste du Centre')} {...draft.text('name')} />
      </Field>
      <Field label={translate('Téléphone')} hint={translate('Facultatif.')}>
        <Input mono type="tel" dir="ltr" {...draft.text('phone')} />
      </Field>
    </FormDialog>
  );
}
