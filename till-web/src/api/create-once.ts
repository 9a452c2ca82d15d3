import { isRefusal } from './request.ts';

/**
 * For a form that makes a record without bringing an id of its own. When an answer was lost, the next attempt looks
 * for what the earlier one may have made, and changes that one instead of making a second.
 */
export function createOnce(
  list: () => Promise<readonly { id: string; name: string }[]>,
): <Answer>(name: string, save: (madeId: string | undefined) => Promise<Answer>) => Promise<Answer> {
  let idsBefore: ReadonlySet<string> | undefined;
  const unanswered = new Set<string>();
  return async (name, save) => {
    const records = await list();
    const known = idsBefore ?? new Set(records.map(({ id }) => id));
    idsBefore = known;
    const made = records.find((record) => !known.has(record.id) && unanswered.has(record.name));
    return save(made?.id).catch((error: unknown) => {
      if (!isRefusal(error)) unanswered.add(name);
      throw error;
    });
  };
}
