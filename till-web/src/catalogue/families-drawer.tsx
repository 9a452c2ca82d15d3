import { IconPlus } from '@tabler/icons-react';
import { useId, useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { lotsApi } from '../api/calls/lots-api.ts';
import type { ProductFamily } from '../api/records/catalogue.ts';
import { formatDecimal } from '../format/money.ts';
import { localizedName, translate } from '../language/translate.ts';
import { NameFields } from '../products/name-fields.tsx';
import { Button } from '../ui/buttons/button.tsx';
import { Drawer, Modal } from '../ui/dialogs/dialogs.tsx';
import { Field, FormGrid, Input } from '../ui/forms/fields.tsx';
import { FormFooter } from '../ui/forms/form-footer.tsx';
import { useDraft } from '../ui/forms/use-draft.ts';
import { useLongList } from '../ui/lists/long-list.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { EmptyState } from '../ui/notices.tsx';
import { useRepeatableRequest } from '../ui/sending/repeatable-request.ts';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { LeftToRight } from '../ui/values/left-to-right.tsx';

export function FamiliesDrawer({ onSaved, onClose }: { onSaved: () => void; onClose: () => void }) {
  const { data, error, reload } = useApiData(lotsApi.families);
  const [editing, setEditing] = useState<{ family?: ProductFamily }>();
  const { shown, more } = useLongList(data?.families ?? []);
  return (
    <Drawer
      title={translate('Familles et variantes')}
      sub={translate("Une famille regroupe les variantes d'un même article (taille, couleur, contenance…).")}
      width={560}
      onClose={onClose}
      footer={
        <Button variant="primary" size="touch" onClick={() => setEditing({})}>
          <IconPlus aria-hidden size={20} />
          {translate('Nouvelle famille')}
        </Button>
      }
    >
      <LoadState data={data} error={error} />
      {data?.families.length === 0 && <EmptyState title={translate('Aucune famille')} />}
      <ul className="divide-y divide-line">
        {shown.map((family) => (
          <Family key={family.familyId} family={family} onEdit={() => setEditing({ family })} />
        ))}
      </ul>
      {more}
      {editing && (
        <FamilyDialog
          family={editing.family}
          onClose={() => setEditing(undefined)}
          onSaved={() => {
            setEditing(undefined);
            void reload();
            onSaved();
          }}
        />
      )}
    </Drawer>
  );
}

function Family({ family, onEdit }: { family: ProductFamily; onEdit: () => void }) {
  return (
    <li className="py-3">
      <div className="flex items-start justify-between gap-3">
        <div className="min-w-0 break-words">
          <bdi className="font-bold">{localizedName(family)}</bdi>
          <p className="text-ink-soft text-sm">
            <bdi>{family.attributeNames.join(' · ')}</bdi>
          </p>
        </div>
        <Button size="sm" onClick={onEdit}>
          {translate('Modifier')}
        </Button>
      </div>
      <div className="mt-2 flex flex-wrap gap-1.5 text-sm">
        {family.variants.length === 0 && (
          <p className="text-ink-soft">
            {translate('Aucune variante : rattachez des produits depuis leur fiche.')}
          </p>
        )}
        {family.variants.map(({ productId, attributes, unitPrice }) => (
          <span key={productId} className="rounded-key bg-counter px-2 py-1">
            <bdi>{Object.values(attributes).join(' / ')}</bdi> ·{' '}
            <LeftToRight>{formatDecimal(unitPrice)}</LeftToRight>
          </span>
        ))}
      </div>
    </li>
  );
}

function FamilyDialog({
  family,
  onSaved,
  onClose,
}: {
  family: ProductFamily | undefined;
  onSaved: () => void;
  onClose: () => void;
}) {
  const formId = useId();
  const request = useRepeatableRequest();
  const { values, text } = useDraft({
    nameFr: family?.nameFr ?? '',
    nameAr: family?.nameAr ?? '',
    attributes: family?.attributeNames.join(', ') ?? '',
  });
  const store = (familyId: string | undefined, requestId?: string) =>
    lotsApi.saveFamily(
      {
        familyId: familyId ?? null,
        nameFr: values.nameFr,
        nameAr: values.nameAr || null,
        attributeNames: values.attributes
          .split(/[,;،؛]/)
          .map((name) => name.trim())
          .filter(Boolean),
      },
      requestId,
    );
  const form = useSubmit(() => request.save(family?.familyId, store, (made) => made.familyId), {
    success: translate('Famille enregistrée.'),
    onDone: onSaved,
  });
  return (
    <Modal
      title={family ? <bdi>{localizedName(family)}</bdi> : translate('Nouvelle famille')}
      width={520}
      onClose={form.busy ? undefined : onClose}
      footer={
        <FormFooter {...form} form={formId} action={translate('Enregistrer la famille')} onCancel={onClose} />
      }
    >
      <form id={formId} onSubmit={form.submit}>
        <FormGrid>
          <NameFields french={text('nameFr')} arabic={text('nameAr')} />
          <Field
            label={translate('Attributs de variante')}
            hint={translate('1 à 3, séparés par des virgules. Ex. Taille, Couleur')}
            className="col-span-full"
          >
            <Input dir="auto" {...text('attributes')} />
          </Field>
        </FormGrid>
      </form>
    </Modal>
  );
}
