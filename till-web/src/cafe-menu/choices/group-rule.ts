/*
 * Words a group's limits: a minimum of 0 makes it optional, and equal limits such as 2 and 2 give
 * one exact number.
 */
import { translate } from '../../language/translate.ts';

export function groupRuleText({
  minChoices: min,
  maxChoices: max,
}: {
  minChoices: number;
  maxChoices: number;
}): string {
  if (min === 0) {
    return max === 1
      ? translate('Optionnel · 1 choix au plus')
      : translate("Optionnel · jusqu'à {n}", { n: max });
  }
  if (min === max) return translate('Obligatoire · {n} choix', { n: min });
  return translate('Obligatoire · {min} à {max} choix', { min, max });
}
