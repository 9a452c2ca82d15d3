/*
 * Adapts the café's ticket slots while the controller holds a table, and hands them back untouched
 * when it holds none. CheckHeader goes above the existing order slot, CheckActions receives the
 * send button, and a CourseChip is drawn for a line.
 */
import { isCourse } from '@kavru/domain/cafe/table-service';
import { useApiData } from '../../api/api-data.ts';
import { restaurantApi } from '../../api/calls/restaurant-api.ts';
import type { Category } from '../../api/records/catalogue.ts';
import type { OrderController } from '../../cafe/order/use-cafe-order.ts';
import { TicketSizeButtons } from '../../cafe/ticket/ticket-size.tsx';
import type { CafeSlots } from '../../selling/cafe/cafe-controller.ts';
import { CheckActions } from './check-actions.tsx';
import { CheckHeader } from './check-header.tsx';
import { CourseChip } from './course-chip.tsx';
import { categoryCourseOf } from './courses.ts';

/** While the ticket is the check of a table, it has another head and foot than the café's, and courses. */
export function useCheckSlots(
  cafe: OrderController,
  slots: CafeSlots,
  categories: readonly Category[] = [],
): CafeSlots {
  const { table, mayServeTable, setBasket } = cafe;
  const onTable = table !== null;
  // Called before the early return because React needs the same hooks on each render. Without a
  // table it resolves to undefined and asks the till nothing.
  const floor = useApiData(async () => (onTable ? restaurantApi.floor() : undefined), [onTable]);
  if (!table) return slots;

  // Also the key of the size buttons: when it flips, React mounts them anew and `initial` counts
  // again, so 'half' gives way to 'whole'.
  const sent = cafe.editing !== null;
  return {
    ...slots,
    // A check that was sent is opened to be read, claimed or paid.
    ticketSize: (
      <TicketSizeButtons
        key={String(sent)}
        initial={sent ? 'whole' : 'half'}
        empty={cafe.basket.length === 0}
      />
    ),
    order: (
      <>
        <CheckHeader cafe={cafe} table={table} />
        {slots.order}
      </>
    ),
    // A valid course on the line wins over the default of its category. Until the floor plan has
    // loaded the list is empty, so that default is 0.
    course: (line) => (
      <CourseChip
        course={
          isCourse(line.course)
            ? line.course
            : categoryCourseOf(line.product, categories, floor.data?.categoryCourses ?? [])
        }
        locked={Boolean(line.cafeLineId) || !mayServeTable}
        onChange={(course) =>
          setBasket((basket) => basket.map((one) => (one.key === line.key ? { ...one, course } : one)))
        }
      />
    ),
    send: (sendButton) => <CheckActions cafe={cafe} table={table} sendButton={sendButton} />,
  };
}
