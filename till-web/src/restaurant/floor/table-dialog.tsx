/*
 * Shows the form that adds a table to the floor plan or changes one, and saves it together with a
 * place on the grid. The fields edit a draft. On saving, the draft is cleaned into the wanted
 * table, a cell is worked out from the stored plan and the pending moves, and only then is the
 * request sent. The user never types a position: if no cell fits, the dialog says why and sends
 * nothing. The new plan goes to the caller through onSaved.
 */
import {
  SEATS_MAX,
  TABLE_LABEL_MAX,
  TABLE_SHAPES,
  TABLE_SPAN_MAX,
  type TableShape,
} from '@kavru/domain/cafe/table-service';
import { restaurantApi } from '../../api/calls/restaurant-api.ts';
import type { DiningTable, FloorPlan } from '../../api/records/restaurant.ts';
import { localizedName, markTranslatable, translate, translatedTable } from '../../language/translate.ts';
import { FormDialog } from '../../ui/dialogs/form-dialog.tsx';
import { AmountField } from '../../ui/forms/amount-input.tsx';
import { type Choice, ChoiceButtons } from '../../ui/forms/choice-buttons.tsx';
import { Field, FormGrid, Input, Select } from '../../ui/forms/fields.tsx';
import { type Draft, useDraft } from '../../ui/forms/use-draft.ts';
import { useRepeatableRequest } from '../../ui/sending/repeatable-request.ts';
import { useSubmit } from '../../ui/sending/use-submit.ts';
import { type PendingMoves, placeOnSave } from './placement.ts';

const SHAPE_LABELS = translatedTable(
  markTranslatable({ square: 'Carrée', round: 'Ronde', rect: 'Rectangulaire' }),
);
const NO_PLACE = translatedTable(
  markTranslatable({
    too_large: "La table ne tient pas à cet endroit avec cette taille : déplacez-la d'abord.",
    no_room: 'Plus de place libre dans cette zone pour une table de cette taille.',
  }),
);
/**
 * Spans count from 1 to TABLE_SPAN_MAX. The values are strings for the choice buttons, while the
 * draft holds w and h as numbers, so the fields convert both ways.
 */
const SPANS = Array.from({ length: TABLE_SPAN_MAX }, (_, index) => ({
  value: String(index + 1),
  label: index + 1,
}));
const USUAL_TABLE = { seats: 4, shape: 'square', w: 2, h: 2 } as const;

/**
 * Seats stay the typed text while the form is open, so an empty or half typed field can be held.
 * They become a number in the wanted table.
 */
type TableValues = Pick<DiningTable, 'areaId' | 'label' | 'shape' | 'w' | 'h'> & { seats: string };

export function TableDialog({
  floor,
  moves,
  areaId,
  table,
  model,
  onSaved,
  onClose,
}: {
  floor: FloorPlan;
  moves: PendingMoves;
  /**
   * The zone the draft begins with. The user may choose another, and then the table is treated as
   * new to that zone and gets its first free slot.
   */
  areaId: string;
  /** Absent for a new one. */
  table: DiningTable | undefined;
  /** Gives the seats, shape and size to begin with. */
  model: DiningTable | undefined;
  onSaved: (floor: FloorPlan, table: Pick<DiningTable, 'tableId' | 'areaId'>) => void;
  onClose: () => void;
}) {
  // The table itself only gives its label and id. To edit one without losing its seats, shape and
  // size, the caller must pass it as the model too, or the form begins with the usual 4 seats on 2
  // by 2 cells.
  const { seats, shape, w, h } = model ?? USUAL_TABLE;
  const draft = useDraft<TableValues>({
    areaId,
    label: table?.label ?? '',
    seats: String(seats),
    shape,
    w,
    h,
  });
  const { values } = draft;
  const wanted = {
    ...values,
    label: values.label.trim(),
    seats: Number(values.seats),
    tableId: table?.tableId,
  };
  // The pattern takes one or two digits, which keeps out an empty field, signs and decimals. "0"
  // passes it and is stopped by the lower bound. A label of nothing but spaces is empty after
  // trimming.
  const ready =
    wanted.label !== '' && /^\d\d?$/.test(values.seats) && wanted.seats >= 1 && wanted.seats <= SEATS_MAX;

  const request = useRepeatableRequest();
  const saving = useSubmit(
    async () => {
      // Worked out anew on each attempt, from the floor and moves of the latest render. A new
      // table has no id, so it matches no stored one and is given the first free slot.
      const place = placeOnSave(floor.tables, moves, wanted);
      if (typeof place === 'string') {
        saving.refuse(NO_PLACE[place]);
        return false;
      }
      // The id handed to the callback is spread last and so replaces the one in the wanted table,
      // which is undefined for a new table. The answer is split into the saved table's id and the
      // floor plan.
      const { saved, ...answer } = await request.save(
        table?.tableId,
        (tableId, requestId) => restaurantApi.saveTable({ ...wanted, ...place, tableId }, requestId),
        (made) => made.saved,
      );
      onSaved(answer, { tableId: saved, areaId: wanted.areaId });
    },
    { onDone: onClose, success: table ? translate('Table enregistrée') : translate('Table ajoutée') },
  );

  return (
    <FormDialog
      title={
        table ? translate('Modifier la table {label}', { label: table.label }) : translate('Nouvelle table')
      }
      action={table ? translate('Enregistrer') : translate('Ajouter la table')}
      width={480}
      ready={ready}
      onClose={onClose}
      {...saving}
    >
      <TableFields draft={draft} areas={floor.areas} />
    </FormDialog>
  );
}

function TableFields({ draft, areas }: { draft: Draft<TableValues>; areas: FloorPlan['areas'] }) {
  const { shape, w, h } = draft.values;
  // A rectangle with equal sides would look square, so its width becomes twice the height, up to
  // TABLE_SPAN_MAX: 2 by 2 asks for 4 by 2. Sides that already differ are kept, and so is the
  // width when another shape is chosen.
  const reshape = (chosen: TableShape) =>
    draft.change({ shape: chosen, w: chosen === 'rect' && w === h ? Math.min(2 * h, TABLE_SPAN_MAX) : w });
  return (
    <FormGrid>
      <Field label={translate('Nom de la table')} hint={translate('12 caractères au plus, ex. 5 ou T12.')}>
        <Input autoFocus maxLength={TABLE_LABEL_MAX} {...draft.text('label')} />
      </Field>
      <AmountField label={translate('Places')} scale={0} inputMode="numeric" {...draft.typed('seats')} />
      <NamedChoice
        label={translate('Forme')}
        className="col-span-full"
        choices={TABLE_SHAPES.map((value) => ({ value, label: SHAPE_LABELS[value] }))}
        value={shape}
        onChange={reshape}
      />
      <NamedChoice
        label={translate('Largeur (cases)')}
        choices={SPANS}
        value={String(w)}
        onChange={(span) => draft.change({ w: Number(span) })}
      />
      <NamedChoice
        label={translate('Hauteur (cases)')}
        choices={SPANS}
        value={String(h)}
        onChange={(span) => draft.change({ h: Number(span) })}
      />
      <Field label={translate('Zone')} className="col-span-full">
        <Select {...draft.text('areaId')}>
          {areas.map((area) => (
            <option key={area.areaId} value={area.areaId}>
              {localizedName(area)}
            </option>
          ))}
        </Select>
      </Field>
    </FormGrid>
  );
}

/**
 * The type parameter ties the choices to the handler, so the shape buttons hand a TableShape to
 * their handler and not just any string.
 */
function NamedChoice<Value extends string>({
  className,
  ...choice
}: {
  label: string;
  className?: string;
  choices: readonly Choice<Value>[];
  value: Value;
  onChange: (value: Value) => void;
}) {
  return (
    <div className={className}>
      <p className="mb-1 font-semibold text-sm">{choice.label}</p>
      <ChoiceButtons {...choice} />
    </div>
  );
}
