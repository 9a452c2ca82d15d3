/*
 * Loads the default effects of one option together with the ingredients, and lets them be edited
 * and saved. The inner component is mounted only when both answers are there, because its state
 * starts from them. While the drafts differ from what was last stored, it keeps a save function in
 * a map shared with the surrounding group, so that the group can save them too. The server's
 * answer then replaces both lists, which ends the unsaved state.
 */
import { type KeyboardEvent, useEffect, useState } from 'react';
import { useApiData } from '../../api/api-data.ts';
import { recipesApi } from '../../api/calls/recipes-api.ts';
import type { Ingredient, OptionEffect } from '../../api/records/recipes.ts';
import { translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { SubsectionTitle } from '../../ui/headers.tsx';
import { LoadState } from '../../ui/load-state.tsx';
import { Alert } from '../../ui/notices.tsx';
import { InputProblem, unlessProblem } from '../../ui/sending/input-problem.ts';
import { useSubmit } from '../../ui/sending/use-submit.ts';
import { NoIngredientNotice } from '../ingredient-select.tsx';
import { EffectListEditor } from './effect-list.tsx';
import { type EffectDraft, effectsToDrafts } from './recipe-draft.ts';
import { buildOptionEffectsRequest } from './recipe-request.ts';

/** What saves the typing of each panel that holds some, by its option. */
export type UnsavedEffects = Map<string, () => Promise<void>>;

interface Option {
  optionId: string;
  optionName: string;
  /**
   * Changed in place by each panel, which renders nothing by itself.
   */
  unsaved: UnsavedEffects;
}

/**
 * What an option does to every recipe that does not say otherwise. It stands inside its group's form and saves by
 * itself; the group's own button saves what is still typed here too.
 */
export function OptionDefaultEffectEditor({ onClose, ...option }: Option & { onClose: () => void }) {
  const { optionId, optionName } = option;
  // The order of the two calls is the order in which `data` is read below: effects first,
  // ingredients second.
  const { data, error } = useApiData(
    () => Promise.all([recipesApi.optionEffects(optionId), recipesApi.ingredients()]),
    [optionId],
  );
  return (
    <div className="grid grid-cols-1 gap-2 border-line border-t pt-2">
      <SubsectionTitle
        action={
          <Button variant="ghost" onClick={onClose}>
            {translate('Fermer')}
          </Button>
        }
      >
        {translate('Effet par défaut')} — <bdi>{optionName}</bdi>
      </SubsectionTitle>
      <LoadState data={data} error={error} />
      {data && <DefaultEffects saved={data[0].effects} ingredients={data[1]} {...option} />}
    </div>
  );
}

/**
 * `saved` is read at the first render only; a later value of this prop does not replace what is
 * being edited.
 */
function DefaultEffects({
  optionId,
  optionName,
  unsaved,
  saved,
  ingredients,
}: Option & { saved: readonly OptionEffect[]; ingredients: readonly Ingredient[] }) {
  const refs = new Map(ingredients.map((one) => [one.productId, one]));
  const [stored, setStored] = useState<readonly EffectDraft[]>(() => effectsToDrafts(saved, refs));
  // Starts as the same array as `stored`, since unsaved typing is found by comparing references.
  // Changing a 2 to a 3 and back still counts as unsaved.
  const [effects, setEffects] = useState(stored);

  // A failure in building or sending leaves both lists untouched, so nothing typed is lost.
  async function save(): Promise<void> {
    const body = unlessProblem(buildOptionEffectsRequest(effects, refs, optionId));
    const answer = effectsToDrafts((await recipesApi.saveOptionEffects(optionId, body)).effects, refs);
    // Both states must get this one array; converting the answer twice would leave the panel
    // marked as unsaved.
    setStored(answer);
    setEffects(answer);
  }
  /** The group's button stands apart from this panel, and there may be several. */
  function saveWithGroup(): Promise<void> {
    return save().catch((error: unknown) => {
      // Adds the option's name to an input problem, so that the user can tell which panel it is
      // about. Other errors pass unchanged, and both are thrown on for the group to see.
      throw error instanceof InputProblem ? new InputProblem(`${optionName} — ${error.message}`) : error;
    });
  }
  // Has no dependency list on purpose: it runs after each render, so the map holds a function that
  // sees the latest drafts. The cleanup removes the entry before the next run and when the panel
  // closes.
  useEffect(() => {
    if (effects !== stored) unsaved.set(optionId, saveWithGroup);
    return () => void unsaved.delete(optionId);
  });
  const { busy, refusal, submit } = useSubmit(save, {
    typed: effects,
    success: translate('Effet par défaut enregistré.'),
  });

  /** Enter would send the form of the group around this panel. */
  function onKeyDown(event: KeyboardEvent): void {
    // Buttons are left out, as cancelling Enter there would keep the keyboard from pressing them.
    if (event.key === 'Enter' && !(event.target instanceof HTMLButtonElement)) event.preventDefault();
  }

  return (
    <fieldset className="grid min-w-0 grid-cols-1 gap-3" onKeyDown={onKeyDown}>
      <p className="text-ink-soft text-sm">
        {translate(
          "S'applique à chaque produit lié à cette option, là où la recette contient l'ingrédient visé. Un produit peut le remplacer dans sa recette.",
        )}
      </p>
      <NoIngredientNotice ingredients={ingredients} />
      <EffectListEditor
        label={translate('Effet par défaut de {name}', { name: optionName })}
        effects={effects}
        onChange={setEffects}
        ingredients={ingredients}
        targets={ingredients}
      />
      {refusal && <Alert>{refusal}</Alert>}
      <Button variant="primary" size="touch" className="sm:w-fit" loading={busy} onClick={submit}>
        {translate("Enregistrer l'effet")}
      </Button>
    </fieldset>
  );
}
