import { setApart } from '@kavru/domain/text-direction';

/** Short facts one after the other, without those that are not there: "12:05 · Table 4 · Amina". */
export function inOneLine(facts: readonly (string | false | null | undefined)[]): string {
  return facts.flatMap((fact) => (fact ? setApart(fact) : [])).join(' · ');
}
