import { COURSES, type Course } from '@kavru/domain/cafe/table-service';
import type { Category, Product } from '../../api/records/catalogue.ts';
import type { FloorPlan } from '../../api/records/restaurant.ts';

type CategoryCourses = FloorPlan['categoryCourses'];

export function courseOfCategory(categoryId: string | undefined, courses: CategoryCourses): Course {
  return courses.find((entry) => entry.categoryId === categoryId)?.course ?? 0;
}

/** The course that the till will give a line which names none. A product knows its category by name only. */
export function categoryCourseOf(
  product: Product,
  categories: readonly Category[],
  courses: CategoryCourses,
): Course {
  return courseOfCategory(
    categories.find(({ nameFr }) => nameFr === product.categoryName)?.categoryId,
    courses,
  );
}

export function cycleCourse(course: Course): Course {
  return COURSES[course + 1] ?? 0;
}
