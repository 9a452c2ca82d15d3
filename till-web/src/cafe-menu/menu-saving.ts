import { cafeApi } from '../api/calls/cafe-api.ts';
import type { Body } from '../api/routes.ts';
import type { RequestWithoutId } from '../ui/sending/request-without-id.ts';

type ComboBody = Body<'POST /api/cafe/combos'>;
type GroupBody = Body<'POST /api/cafe/modifier-groups'>;

export function saveCombo(request: RequestWithoutId, body: ComboBody): Promise<unknown> {
  if (body.comboId) return cafeApi.saveCombo(body);
  return request.send({
    list: async () =>
      (await cafeApi.menu()).combos.map(({ comboId, nameFr }) => ({ id: comboId, mark: nameFr })),
    mark: body.nameFr ?? '',
    post: () => cafeApi.saveCombo(body),
    onFound: ({ id }) => cafeApi.saveCombo({ ...body, comboId: id }),
  });
}

export function saveGroup(request: RequestWithoutId, body: GroupBody): Promise<unknown> {
  if (body.groupId) return saveStoredGroup(body.groupId, body);
  return request.send({
    list: async () =>
      (await cafeApi.menu()).groups.map(({ groupId, nameFr }) => ({ id: groupId, mark: nameFr })),
    mark: body.nameFr ?? '',
    post: () => cafeApi.saveModifierGroup(body),
    onFound: ({ id }) => saveStoredGroup(id, body),
  });
}

/** An option is never deleted. One that an earlier attempt has made is found by its name, and not made again. */
async function saveStoredGroup(groupId: string, { options = [], ...group }: GroupBody): Promise<unknown> {
  const stored = (await cafeApi.menu()).groups.find((one) => one.groupId === groupId)?.options ?? [];
  const named = new Set(options.map(({ optionId }) => optionId));
  return cafeApi.saveModifierGroup({
    ...group,
    groupId,
    options: options.map((option) => {
      const made = stored.find(({ optionId, nameFr }) => !named.has(optionId) && nameFr === option.nameFr);
      if (option.optionId || !made) return option;
      named.add(made.optionId);
      return { ...option, optionId: made.optionId };
    }),
  });
}
