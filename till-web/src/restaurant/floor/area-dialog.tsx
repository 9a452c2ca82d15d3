/*
 * A form that renames the given zone or adds a new one, then hands the plan in the till's answer
 * to the parent. The trimmed names go through the repeatable request, which supplies the ids for
 * `saveArea`, and useSubmit wraps that work and gives FormDialog its remaining props.
 */
import { AREA_NAME_MAX } from '@kavru/domain/cafe/table-service';
import { restaurantApi } from '../../api/calls/restaurant-api.ts';
import type { Area, FloorPlan } from '../../api/records/restaurant.ts';
import { translate } from '../../language/translate.ts';
import { FormDialog } from '../../ui/dialogs/form-dialog.tsx';
import { Field, Input } from '../../ui/forms/fields.tsx';
import { useDraft } from '../../ui/forms/use-draft.ts';
import { useRepeatableRequest } from '../../ui/sending/repeatable-request.ts';
import { useSubmit } from '../../ui/sending/use-submit.ts';

/** Names a zone: a new one without `area`. */
export function AreaDialog({
  area,
  onSaved,
  onClose,
}: {
  area: Area | undefined;
  onSaved: (floor: FloorPlan, areaId: string) => void;
  onClose: () => void;
}) {
  const draft = useDraft({ nameFr: area?.nameFr ?? '', nameAr: area?.nameAr ?? '' });
  // An empty Arabic name is sent as null. The French one is required: blanks are trimmed to '' and
  // leave the form not ready.
  const names = { nameFr: draft.values.nameFr.trim(), nameAr: draft.values.nameAr.trim() || null };
  const request = useRepeatableRequest();

  const saving = useSubmit(
    async () => {
      // The answer is the plan with `saved` beside it, and the rest pattern separates the two. The
      // last callback shows the helper where to find the id of the zone that was made.
      const { saved, ...floor } = await request.save(
        area?.areaId,
        (areaId, requestId) => restaurantApi.saveArea({ ...names, areaId }, requestId),
        (made) => made.saved,
      );
      // Reached only when the save went through; a refusal throws before it and the parent's plan
      // stays as it was.
      onSaved(floor, saved);
    },
    { onDone: onClose, success: area ? translate('Zone renommée') : translate('Zone ajoutée') },
  );
  return (
    <FormDialog
      title={area ? translate('Renommer la zone') : translate('Nouvelle zone')}
      action={area ? translate('Enregistrer') : translate('Ajouter la zone')}
      ready={names.nameFr !== ''}
      onClose={onClose}
      {...saving}
    >
      <Field label={translate('Nom (français)')} hint={translate('Ex. Salle, Terrasse, Étage.')}>
        <Input autoFocus maxLength={AREA_NAME_MAX} {...draft.text('nameFr')} />
      </Field>
      <Field label={translate('Nom (arabe, facultatif)')}>
        <Input dir="rtl" lang="ar" maxLength={AREA_NAME_MAX} {...draft.text('nameAr')} />
      </Field>
    </FormDialog>
  );
}
