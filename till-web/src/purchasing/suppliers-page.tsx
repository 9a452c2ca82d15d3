import { IconPlus, IconTruck } from '@tabler/icons-react';
import { useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { Supplier } from '../api/records/customers.ts';
import { formatShortDateTime } from '../format/dates.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { FormDialog } from '../ui/dialogs/form-dialog.tsx';
import { Field, Input } from '../ui/forms/fields.tsx';
import { useDraft } from '../ui/forms/use-draft.ts';
import { Card, PageHeader } from '../ui/headers.tsx';
import { useLongList } from '../ui/lists/long-list.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { ActiveBadge, EmptyState } from '../ui/notices.tsx';
import { InputProblem } from '../ui/sending/input-problem.ts';
import { useRepeatableRequest } from '../ui/sending/repeatable-request.ts';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { LeftToRight } from '../ui/values/left-to-right.tsx';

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
                <ActiveBadge active={active} />
              </TableCell>
            </TableRow>
          ))}
        </tbody>
      </Table>
      {more}
    </>
  );
}

function NewSupplierDrawer({ onClose }: { onClose: () => void }) {
  const draft = useDraft({ name: '', phone: '' });
  const request = useRepeatableRequest();
  const state = useSubmit(
    async () => {
      const name = draft.values.name.trim();
      if (name === '') throw new InputProblem(translate('Le nom est obligatoire.'));
      const phone = draft.values.phone.trim();
      await request.book(
        (id) => tillApi.createSupplier({ displayName: name, phone: phone || undefined }, id),
        ({ displayName }) => displayName,
      );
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
