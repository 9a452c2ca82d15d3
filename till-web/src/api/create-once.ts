import { isRefusal } from './request.ts';

/**
 * For a form that makes a record without bringing an id of its own. When an answer was lost, the next attempt looks
 * for what the earlier one may have made, and changes that one instead of making a second.
 */
export function createOnce(
  list: () => Promise<readonly { id: string; name: string }[]>,
  /** The ids on the screen, where the list is long to read: it is then read only after a lost answer. */
  shownIds?: readonly string[],
): <Answer>(name: string, save: (madeId: string | undefined) => Promise<Answer>) => Promise<Answer> {
  let idsBefore: ReadonlySet<string> | undefined = shownIds && new Set(shownIds);
  const unanswered = new Set<string>();
  return async (name, save) => {
    const records = idsBefore && unanswered.size === 0 ? [] : await list();
    const known = idsBefore ?? new Set(records.map(({ id }) => id));
    idsBefore = known;
    const made = records.find((record) => !known.has(record.id) && unanswered.has(record.name));
    return save(made?.id).catch((error: unknown) => {
      if (!isRefusal(error)) unanswered.add(name);
      throw error;
    });
  };
}
