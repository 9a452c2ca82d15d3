/*
 * Sends formules and option groups to the till so that a repeated attempt changes the record
 * already made. Both saves go through the caller's RepeatableRequest, so the same object has to be
 * passed for each attempt. A group whose id is known is first compared with the stored menu.
 */
import { cafeApi } from '../api/calls/cafe-api.ts';
import type { Body } from '../api/routes.ts';
import type { RepeatableRequest } from '../ui/sending/repeatable-request.ts';

type ComboBody = Body<'POST /api/cafe/combos'>;
type GroupBody = Body<'POST /api/cafe/modifier-groups'>;

export function saveCombo(request: RepeatableRequest, body: ComboBody): Promise<unknown> {
  return request.save(
    body.comboId,
    (comboId, requestId) => cafeApi.saveCombo({ ...body, comboId }, requestId),
    (made) => made.comboId,
  );
}

export function saveGroup(request: RepeatableRequest, body: GroupBody): Promise<unknown> {
  return request.save(
    body.groupId,
    (groupId, requestId) =>
      groupId ? saveStoredGroup(groupId, body) : cafeApi.saveModifierGroup(body, requestId),
    (made) => made.groupId,
  );
}

/** An option is never deleted. One that an earlier attempt has made is found by its name, and not made again. */
async function saveStoredGroup(groupId: string, { options = [], ...group }: GroupBody) {
  // A group that the menu does not hold gives an empty list, and its options then go out as typed.
  const stored = (await cafeApi.menu()).groups.find((one) => one.groupId === groupId)?.options ?? [];
  // Ids already taken by the typed options, which a match by name must not give to another one.
  const named = new Set(options.map(({ optionId }) => optionId));
  return cafeApi.saveModifierGroup({
    ...group,
    groupId,
    options: options.map((option) => {
      const made = stored.find(({ optionId, nameFr }) => !named.has(optionId) && nameFr === option.nameFr);
      if (option.optionId || !made) return option;
      // Taken at once, so that two new options of the same name cannot both get this id.
      named.add(made.optionId);
      return { ...option, optionId: made.optionId };
    }),
  });
}
