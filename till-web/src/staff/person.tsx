import type { Role } from '../api/records/session.ts';
import { markTranslatable, translatedTable } from '../language/translate.ts';

/** In the current language at each reading. */
export const ROLE_LABELS = translatedTable(
  markTranslatable({ owner: 'Propriétaire', admin: 'Gérant', cashier: 'Caissier' }),
);

/** "SE" for Salma El Idrissi. Arabic letters are kept apart: joined, they could read as a word. */
export function initialsOf(name: string): string {
  const words = name.trim().split(/\s+/).slice(0, 2);
  return words
    .map((word) => [...word][0] ?? '')
    .join('')
    .toUpperCase()
    .replace(/^\p{Script=Arabic}(?=.)/u, '$&\u200c');
}

export function InitialsBadge({ name, large = false }: { name: string; large?: boolean }) {
  return (
    <span
      aria-hidden
      className={`flex shrink-0 items-center justify-center rounded-full bg-brand-wash font-bold text-brand-deep ${large ? 'size-14 text-xl' : 'size-10 text-base'}`}
    >
      {initialsOf(name)}
    </span>
  );
}

/** The name of a custom role that still exists, else of the built-in one. */
export function roleText(person: { role: Role; roleName?: string | null }): string {
  return person.roleName ?? ROLE_LABELS[person.role];
}
