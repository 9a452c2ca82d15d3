import { type Course, isCourse, lineCourse } from '@kavru/domain/cafe/table-service';
import type { SaleLineRequest } from '../basket/requests.ts';
import type { Db } from '../store/db.ts';
import { CourseLockedError, RestaurantCourseInvalidError } from './errors.ts';

/** The course of every line that a check ever had, by line id, from its revisions oldest first. */
export function sentCourses(
  revisions: readonly { lines: readonly { input: SaleLineRequest }[] }[],
): Map<string, Course> {
  const sent = new Map<string, Course>();
  for (const line of revisions.flatMap(({ lines }) => lines)) {
    if (line.input.cafeLineId) sent.set(line.input.cafeLineId, lineCourse(line));
  }
  return sent;
}

/** Gives each line its course: the one it was sent with, else the one asked for, else that of its category. */
export function courseLines<Line extends SaleLineRequest>(
  db: Db,
  tenantId: string,
  lines: readonly Line[],
  sent: ReadonlyMap<string, number> = new Map(),
): Line[] {
  return lines.map((line) => {
    const given = line.course ?? undefined;
    if (given !== undefined && !isCourse(given)) throw new RestaurantCourseInvalidError('range');
    const lineId = line.cafeLineId ?? '';
    const locked = sent.get(lineId);
    if (locked !== undefined && given !== undefined && given !== locked) throw new CourseLockedError(lineId);
    return { ...line, course: locked ?? given ?? usualCourse(db, tenantId, line.productId) };
  });
}

const COURSE_OF_PRODUCT = `SELECT c.course FROM product p
  JOIN restaurant_category_course c ON c.tenant_id = p.tenant_id AND c.category_id = p.category_id
  WHERE p.product_id = ? AND p.tenant_id = ?`;

function usualCourse(db: Db, tenantId: string, productId: string): Course {
  return lineCourse(db.get<{ course: number }>(COURSE_OF_PRODUCT, productId, tenantId) ?? {});
}

/** Only the lines of a check have a course. */
export function stripCourses<Line extends SaleLineRequest>(lines: readonly Line[]): Omit<Line, 'course'>[] {
  return lines.map(({ course: _course, ...line }) => line);
}
