/*
 * Shows the course of one ticket line, as a plain badge when locked and as a button otherwise. It
 * keeps no state: a touch hands the next course to `onChange`, and the chip changes when the new
 * value comes back as a prop.
 */
import type { Course } from '@kavru/domain/cafe/table-service';
import { IconRepeat } from '@tabler/icons-react';
import { courseName } from '../../cafe/service-texts.ts';
import { translate } from '../../language/translate.ts';
import { Badge } from '../../ui/notices.tsx';
import { cycleCourse } from './courses.ts';

/** When a line is served. Each touch makes it one course later. */
export function CourseChip({
  course,
  locked,
  onChange,
}: {
  course: Course;
  locked: boolean;
  onChange: (course: Course) => void;
}) {
  const tone = course === 0 ? 'neutral' : 'brand';
  if (locked) {
    return (
      <span title={translate('Déjà envoyé : la suite ne change plus')} className="ms-12 -mt-2 flex w-fit">
        <Badge tone={tone}>{courseName(course)}</Badge>
      </span>
    );
  }
  // Past the end of COURSES cycleCourse returns 0, so someone who touched once too often gets back
  // by touching on.
  return (
    <button
      type="button"
      aria-label={translate('Suite : {course} (toucher pour changer)', { course: courseName(course) })}
      className="relative ms-12 -mt-3 -mb-2 flex h-11 items-center"
      onClick={() => onChange(cycleCourse(course))}
    >
      <Badge tone={tone} className="h-8 min-w-28 border border-current">
        <IconRepeat aria-hidden size={16} />
        {courseName(course)}
      </Badge>
    </button>
  );
}
