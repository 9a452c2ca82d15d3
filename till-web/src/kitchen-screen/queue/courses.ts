import type { TicketLine } from '../../kitchen-ticket/ticket-view.ts';
import type { KitchenCard } from '../hub/hub-client.ts';

const COURSE_LABELS = ['Direct', 'Entrée', 'Plat', 'Dessert'] as const;
/** A course that was fired sooner went out with the order itself. */
const CLAIMED_AFTER_MS = 5000;

export interface CourseGroup<Item> {
  course: number;
  label: string | null;
  /** Not to be made yet. */
  held: boolean;
  /** All of it has left the kitchen, and nothing of it is news. */
  made: boolean;
  claimedAt: string | null;
  items: Item[];
}

/** A course that the check no longer has, as on a cancellation, is neither held nor called. */
export function groupByCourse<Item>(
  items: readonly Item[],
  lineOf: (item: Item) => Pick<TicketLine, 'course'>,
  { restaurant, firstTicketAt }: Pick<KitchenCard, 'restaurant' | 'firstTicketAt'>,
): CourseGroup<Item>[] {
  const courseOf = (item: Item) =>
    (restaurant && [1, 2, 3].find((course) => course === lineOf(item).course)) ?? 0;
  const present = [...new Set(items.map(courseOf))].sort();
  return present.map((course) => {
    const entry = course === 0 ? undefined : restaurant?.courses.find((one) => one.course === course);
    const firedAt = entry?.fired ? entry.firedAt : null;
    return {
      course,
      label: course === 0 && present.length === 1 ? null : COURSE_LABELS[course]!,
      held: entry?.fired === false,
      made: restaurant?.courses.find((one) => one.course === course)?.made === true,
      claimedAt:
        firedAt && Date.parse(firedAt) - Date.parse(firstTicketAt) > CLAIMED_AFTER_MS ? firedAt : null,
      items: items.filter((item) => courseOf(item) === course),
    };
  });
}
