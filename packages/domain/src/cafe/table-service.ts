import { isWholeNumber } from '../json-values.ts';

// The rules of table service that the engine, the paper and the screens share.

// Courses

/** Course 0 goes to the kitchen at once. The others are held until they are fired. */
export const COURSES = [0, 1, 2, 3] as const;
export type Course = (typeof COURSES)[number];
export type HeldCourse = Exclude<Course, 0>;
const HELD_COURSES: readonly HeldCourse[] = [1, 2, 3];

/** The title of a course on paper. */
export const COURSE_HEADER: Readonly<Record<Course, string>> = {
  0: 'DIRECT',
  1: 'ENTRÉES',
  2: 'PLATS',
  3: 'DESSERTS',
};

export const COURSE_RULE = 'course is 0 (Direct), 1 (Entrées), 2 (Plats) or 3 (Desserts)';

export function isCourse(value: unknown): value is Course {
  return value === 0 || isHeldCourse(value);
}

export function isHeldCourse(value: unknown): value is HeldCourse {
  return value === 1 || value === 2 || value === 3;
}

/** A line of a request or a ticket carries its course itself, that of a revision in its input. */
export interface CourseLine {
  course?: number | null | undefined;
  input?: { course?: number | null | undefined };
}

export function lineCourse(line: CourseLine): Course {
  const course = line.course ?? line.input?.course;
  return isHeldCourse(course) ? course : 0;
}

/** The courses among the lines that can be held, ascending. */
export function presentCourses(lines: readonly CourseLine[]): HeldCourse[] {
  return HELD_COURSES.filter((course) => lines.some((line) => lineCourse(line) === course));
}

/** The courses among the lines that still wait for their fire. */
export function heldCourses(lines: readonly CourseLine[], fired: readonly number[]): HeldCourse[] {
  return presentCourses(lines).filter((course) => !fired.includes(course));
}

/** A table's items as its kitchen ticket lists them. Where all are served directly, there is no title. */
export function byCourse<Item>(
  items: readonly Item[],
  lineOf: (item: Item) => CourseLine,
  held: readonly number[],
): { title: string | null; isHeld: boolean; items: Item[] }[] {
  const courses = [...new Set(items.map((item) => lineCourse(lineOf(item))))].sort();
  return courses.map((course) => {
    const isHeld = course !== 0 && held.includes(course);
    return {
      title:
        course === 0 && courses.length === 1 ? null : (isHeld ? 'À SUIVRE : ' : '') + COURSE_HEADER[course],
      isHeld,
      items: items.filter((item) => lineCourse(lineOf(item)) === course),
    };
  });
}

// Covers

export const COVERS_MAX = 99;
export const COVERS_PROMPTS = ['required', 'optional', 'off'] as const;
export type CoversPrompt = (typeof COVERS_PROMPTS)[number];

export function isCovers(value: unknown): value is number {
  return isWholeNumber(value, 1, COVERS_MAX);
}

/** The most minutes after which a shop may flag a table as a long stay. */
export const LONG_STAY_MAX = 720;

// Reasons

export const VOID_REASON_CODES = ['erreur', 'change', 'refuse', 'autre'] as const;
export type VoidReasonCode = (typeof VOID_REASON_CODES)[number];
/** In characters, like the longest reason for an article given free. */
export const VOID_REASON_TEXT_MAX = 80;
export const COMP_REASON_MAX = 80;

/** Why something that the kitchen already has is taken off a check. Only "autre" has a text. */
export interface VoidReason {
  code: VoidReasonCode;
  text?: string;
}

const VOID_REASON_LABEL: Readonly<Record<VoidReasonCode, string>> = {
  erreur: 'Erreur de saisie',
  change: "Client a changé d'avis",
  refuse: 'Plat refusé',
  autre: 'Autre',
};

export function voidReasonText({ code, text }: VoidReason): string {
  return code === 'autre' ? `${VOID_REASON_LABEL.autre} : ${text ?? ''}` : VOID_REASON_LABEL[code];
}

// The floor plan

export const GRID_COLS = 24;
export const GRID_ROWS = 16;
export const TABLE_SPAN_MAX = 4;
export const TABLE_LABEL_MAX = 12;
export const AREA_NAME_MAX = 40;
export const SEATS_MAX = 30;
export const TABLE_SHAPES = ['square', 'round', 'rect'] as const;
export type TableShape = (typeof TABLE_SHAPES)[number];

export function isTableShape(value: unknown): value is TableShape {
  return TABLE_SHAPES.some((shape) => shape === value);
}

/** A table's top left cell on the grid of its area, and its size in cells. */
export interface Placement {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** What keeps a table from standing there; null when it fits the grid. */
export function placementFault({ x, y, w, h }: Placement): 'position' | 'size' | null {
  if (!isWholeNumber(x, 0, GRID_COLS - 1) || !isWholeNumber(y, 0, GRID_ROWS - 1)) return 'position';
  const fits = (span: number, room: number) => isWholeNumber(span, 1, Math.min(TABLE_SPAN_MAX, room));
  return fits(w, GRID_COLS - x) && fits(h, GRID_ROWS - y) ? null : 'size';
}

/** From lowest to highest. A table shows the highest of its checks. */
export const TABLE_STATUSES = ['libre', 'ouverte', 'suite', 'en_cuisine', 'addition'] as const;
export type TableStatus = (typeof TABLE_STATUSES)[number];
export type CheckStatus = Exclude<TableStatus, 'libre'>;
