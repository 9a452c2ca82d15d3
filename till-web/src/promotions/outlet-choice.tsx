import { isSameOutlet } from '@kavru/domain/outlet-ids';
import { useState } from 'react';
import type { PromotionOutlets } from '../api/records/promotions.ts';
import { translate } from '../language/translate.ts';
import { ChoiceButtons } from '../ui/forms/choice-buttons.tsx';
import { CheckField } from '../ui/forms/fields.tsx';
import { outletLabel } from './promotion-texts.ts';

export function OutletChoice({
  outlets,
  central,
  chosen,
  onChange,
}: {
  outlets: PromotionOutlets;
  central: boolean;
  /** `null` is every outlet. */
  chosen: readonly string[] | null;
  onChange: (outletIds: readonly string[] | null) => void;
}) {
  const known = outlets.outlets.map(({ outletId }) => outletId);
  // An outlet that only the promotion knows keeps its box once it is unticked.
  const [unknown] = useState(
    () => chosen?.filter((id) => !known.some((other) => isSameOutlet(id, other))) ?? [],
  );
  const here = outlets.currentOutletId ? [outlets.currentOutletId] : [];

  return (
    <div className="col-span-full">
      <p className="mb-1 font-semibold text-sm">{translate('Magasins')}</p>
      {central && chosen ? (
        <p className="text-ink-soft text-sm">
          {translate(
            "Cette promotion centrale s'applique à ce magasin (et peut-être à d'autres, gérés par le propriétaire).",
          )}
        </p>
      ) : (
        <ChoiceButtons
          label={translate('Magasins')}
          choices={[
            { value: 'all', label: translate('Tous les magasins') },
            { value: 'some', label: translate('Seulement certains magasins') },
          ]}
          value={chosen ? 'some' : 'all'}
          onChange={(choice) => onChange(choice === 'all' ? null : (chosen ?? here))}
        />
      )}
      {!central && !chosen && (
        <p className="mt-1 text-ink-soft text-xs">
          {translate(
            "Enregistrée sur cette caisse. Pour toutes vos caisses, créez-la dans l'espace propriétaire.",
          )}
        </p>
      )}
      {!central && chosen && (
        <>
          {[...known, ...unknown].map((id) => (
            <CheckField
              key={id}
              checked={chosen.some((other) => isSameOutlet(id, other))}
              onChange={({ target }) =>
                onChange(
                  target.checked ? [...chosen, id] : chosen.filter((other) => !isSameOutlet(id, other)),
                )
              }
            >
              <bdi>{outletLabel(outlets, id)}</bdi>
            </CheckField>
          ))}
          <p className="text-ink-soft text-xs">
            {translate(
              "Les promotions sont enregistrées sur cette caisse : une promotion limitée à d'autres magasins ne s'applique pas ici. La liste des magasins vient de la dernière synchronisation.",
            )}
          </p>
        </>
      )}
    </div>
  );
}
