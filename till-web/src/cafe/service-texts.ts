import type { Course, TableStatus } from '@kavru/domain/cafe/table-service';
import type { Check } from '../api/records/restaurant.ts';
import { inOneLine } from '../format/in-one-line.ts';
import { leftToRight, markTranslatable, translate, translatedTable } from '../language/translate.ts';

// How the floor, the ticket and the dialogs call the same things.

export const TABLE_STATE_LABELS = translatedTable<TableStatus>(
  markTranslatable({
    libre: 'Libre',
    ouverte: 'Ouverte',
    suite: 'Suite à envoyer',
    en_cuisine: 'En cuisine',
    addition: 'Addition',
  }),
);

const COURSE_NAMES = markTranslatable({ 0: 'Direct', 1: 'Entrée', 2: 'Plat', 3: 'Dessert' });

export function courseName(course: Course): string {
  return translate(COURSE_NAMES[course]);
}

/** Until then an impatient hand, which taps two or three times, would call for the next course too, and have it cooked. */
export const NEXT_COURSE_UNREAD_MS = 1500;

export function tableName({ label }: { label: string }): string {
  return translate('Table {label}', { label });
}

export function checkNumber(orderRef: string): string {
  return translate('N° {n}', { n: orderRef.includes('-') ? leftToRight(orderRef) : orderRef });
}

export function coversText(covers: number | null): string | null {
  return covers ? translate('{n} couv.', { n: covers }) : null;
}

/** Which other till holds the check, if one does. */
export function holderText({
  heldHere,
  holderPrefix,
}: Pick<Check, 'heldHere' | 'holderPrefix'>): string | null {
  return heldHere ? null : translate('sur {till}', { till: holderPrefix ?? '?' });
}

/** What is known, in one line. */
export function dotted(...facts: (string | null | undefined)[]): string {
  return inOneLine(facts);
}
