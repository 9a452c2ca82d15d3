import { setApart } from '@kavru/domain/text-direction';

/** In such a line, and in no fact by itself, what is set apart stands beside the dot between two facts. */
const LINE_OF_FACTS = /\u2069 · | · \u2068/;

/**
 * Short facts one after the other, without those that are not there: "12:05 · Table 4 · Amina". Any of them may be such
 * a line itself: its facts are set apart already, and as a whole it would read in a direction of its own.
 */
export function inOneLine(facts: readonly (string | false | null | undefined)[]): string {
  return facts
    .flatMap((fact) => (fact ? (LINE_OF_FACTS.test(fact) ? fact : setApart(fact)) : []))
    .join(' · ');
}
