/*
 * Lets staff offer dishes of a sent check for free, and take such an offer back. Both panels
 * filter the lines they are given and hand the chosen one to the shared operations, which do the
 * sending. Offering needs a line, a count and a reason, while taking back needs one touch and
 * concerns the line as a whole.
 */
import { COMP_REASON_MAX } from '@kavru/domain/cafe/table-service';
import { useState } from 'react';
import { formatQuantity } from '../../format/money.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { RowButton } from '../../ui/buttons/row-button.tsx';
import { Field } from '../../ui/forms/fields.tsx';
import { QuietInput } from '../../ui/forms/quiet-input.tsx';
import { Stepper } from '../../ui/forms/stepper.tsx';
import { Money } from '../../ui/values/money.tsx';
import { type CheckLine, fullPick } from './line-picks.ts';
import { PanelFoot } from './panel-parts.tsx';
import type { PanelProps } from './use-check-operations.ts';

/** A dish on the house: it is still cooked, and costs nothing. */
export function CompItemPanel({ lines, operations }: PanelProps) {
  // A line that is already free can't be offered twice, and a dish belonging to a combo can't be
  // offered by itself.
  const candidates = lines.filter((line) => !line.comped && line.comboInstanceId === null);
  // Line and count are one state, so that choosing another dish sets the count back to 1 and a
  // count never outlives the line it was meant for. The first candidate is only the starting
  // choice. It is undefined when there are no candidates, which the check below handles.
  const [{ line, count }, choose] = useState({ line: candidates[0], count: 1 });
  const [typed, setTyped] = useState('');
  if (!line) return <p>{translate('Aucun article à offrir sur cette addition.')}</p>;

  // A reason of nothing but spaces is empty here and keeps the button disabled.
  const reason = typed.trim();
  // The upper limit of the stepper, which is shown only above 1. A smaller count is sent as text,
  // the full one as undefined for the whole line: with a limit of 3, a count of 2 goes out as "2"
  // and 3 as undefined.
  const all = fullPick(line);
  return (
    <>
      <p className="text-sm">
        {translate(
          "L'article reste préparé en cuisine ; son prix passe à 0. Le motif figure dans les rapports.",
        )}
      </p>
      <fieldset aria-label={translate('Article à offrir')} className="grid gap-2">
        {candidates.map((one) => (
          <RowButton
            key={one.cafeLineId}
            name={<LineName line={one} />}
            end={<Money value={one.lineGross} />}
            aria-pressed={one === line}
            onClick={() => choose({ line: one, count: 1 })}
          />
        ))}
      </fieldset>
      <PanelFoot operations={operations}>
        {all > 1 && (
          <div className="flex items-center justify-between gap-3 font-semibold">
            {translate('Quantité offerte')}
            <Stepper
              label={translate('Quantité offerte')}
              less={translate('Un de moins')}
              more={translate('Un de plus')}
              value={count}
              min={1}
              max={all}
              onChange={(chosen) => choose({ line, count: chosen })}
            />
          </div>
        )}
        <Field
          label={translate("Motif de l'offert")}
          hint={translate('Ex. anniversaire, attente, client fidèle (80 caractères au plus).')}
        >
          <QuietInput
            maxLength={COMP_REASON_MAX}
            value={typed}
            onChange={(event) => setTyped(event.target.value)}
          />
        </Field>
        <Button
          size="touch"
          variant="primary"
          disabled={reason === ''}
          loading={operations.busy}
          onClick={() => operations.comp(line, reason, count < all ? String(count) : undefined)}
        >
          {translate('Offrir')}
        </Button>
      </PanelFoot>
    </>
  );
}

export function UncompItemPanel({ lines, operations }: PanelProps) {
  // The opposite filter to the one for offering. Nothing is preselected, since each row acts at
  // once when touched.
  const offered = lines.filter((line) => line.comped);
  if (offered.length === 0) return <p>{translate('Aucun article offert sur cette addition.')}</p>;
  return (
    <>
      {offered.map((line) => (
        <RowButton
          key={line.cafeLineId}
          name={<LineName line={line} />}
          end={translate("Annuler l'offert")}
          onClick={() => operations.uncomp(line)}
        />
      ))}
      <PanelFoot operations={operations} />
    </>
  );
}

/**
 * The bdi element isolates the name, so an Arabic one doesn't reorder the quantity and the sign
 * before it.
 */
function LineName({ line }: { line: CheckLine }) {
  return (
    <>
      {formatQuantity(line.quantity)} × <bdi>{localizedName(line)}</bdi>
    </>
  );
}
