import { cafeApi } from '../../api/cafe-api.ts';
import { createOnce } from '../../api/create-once.ts';
import type { Body } from '../../api/routes.ts';

// Each function serves one opened form: however often it is sent after a lost answer, nothing is made twice.

export function comboSaver(): (body: Body<'POST /api/cafe/combos'>) => Promise<unknown> {
  const create = createOnce(async () =>
    (await cafeApi.menu()).combos.map(({ comboId, nameFr }) => ({ id: comboId, name: nameFr })),
  );
  return (body) =>
    body.comboId
      ? cafeApi.saveCombo(body)
      : create(body.nameFr ?? '', (comboId) => cafeApi.saveCombo({ ...body, ...(comboId && { comboId }) }));
}

type GroupBody = Body<'POST /api/cafe/modifier-groups'>;

export function groupSaver(): (body: GroupBody) => Promise<unknown> {
  const create = createOnce(async () =>
    (await cafeApi.menu()).groups.map(({ groupId, nameFr }) => ({ id: groupId, name: nameFr })),
  );
  return (body) =>
    body.groupId
      ? saveStoredGroup(body.groupId, body)
      : create(body.nameFr ?? '', (groupId) =>
          groupId ? saveStoredGroup(groupId, body) : cafeApi.saveModifierGroup(body),
        );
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
