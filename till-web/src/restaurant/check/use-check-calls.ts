import type { HeldCourse } from '@kavru/domain/cafe/table-service';
import { useRef, useState } from 'react';
import { restaurantApi } from '../../api/calls/restaurant-api.ts';
import type { PreBill } from '../../api/records/restaurant.ts';
import { announce } from '../../base/window-events.ts';
import type { OrderController } from '../../cafe/order/use-cafe-order.ts';
import { courseName, NEXT_COURSE_UNREAD_MS } from '../../cafe/service-texts.ts';
import { translate } from '../../language/translate.ts';
import { errorMessage } from '../../refusals/error-text.ts';
import { noteUnread } from '../../ui/taps-and-scans/double-tap.ts';
import { useToast } from '../../ui/toasts.tsx';

/** What a waiter calls for once a check is sent: a course, or the bill. One at a time. */
export function useCheckCalls(cafe: OrderController, orderId: string) {
  const { courses, setCourses, setError, hasTicketDiscount } = cafe;
  const toast = useToast();
  const [preBill, setPreBill] = useState<PreBill | null>(null);
  const [busy, setBusy] = useState(false);
  const [nextIsUnread, setNextIsUnread] = useState(false);
  // Two touches can arrive before the buttons are drawn as busy.
  const running = useRef(false);

  async function run(work: () => Promise<void>): Promise<void> {
    if (running.current) return;
    running.current = true;
    setBusy(true);
    setError(null);
    try {
      await work();
      announce('kavru:print-jobs');
    } catch (error) {
      setError(errorMessage(error));
    }
    running.current = false;
    setBusy(false);
  }

  // The course is named: asked for "the next one" again after a lost answer, the kitchen would start the desserts.
  const fire = (course: HeldCourse) =>
    run(async () => {
      const { held } = (await restaurantApi.fire(orderId, course)).fire;
      const firedCourses = [...new Set([...(courses?.firedCourses ?? []), course])].sort();
      setCourses({ firedCourses, heldCourses: held, nextCourse: held[0] ?? null });
      setNextIsUnread(true);
      setTimeout(() => setNextIsUnread(false), NEXT_COURSE_UNREAD_MS);
      toast(translate('Suite réclamée : {course}', { course: courseName(course) }));
    });

  const refire = (course: HeldCourse) =>
    run(async () => {
      await restaurantApi.fire(orderId, course, true);
      // The second touch of a double one would print a second slip in the kitchen.
      noteUnread('finger');
      toast(translate('Suite réclamée à nouveau : {course}', { course: courseName(course) }));
    });

  const printBill = () =>
    run(async () => {
      const { reprint, print } = await restaurantApi.bill(orderId);
      if (hasTicketDiscount) {
        toast(translate("L'addition est sans la remise sur le ticket, qui se donne en encaissant."), 'bad');
      }
      if (print.fallback === 'screen') setPreBill(print.bill);
      else toast(reprint ? translate('Addition réimprimée') : translate('Addition imprimée'));
    });

  return { busy, nextIsUnread, fire, refire, printBill, preBill, closePreBill: () => setPreBill(null) };
}
