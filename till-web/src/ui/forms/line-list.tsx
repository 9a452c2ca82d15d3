import { IconPlus, IconTrash } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import { translate } from '../../language/translate.ts';
import { Button } from '../buttons/button.tsx';

/** The fields of one line of a document, side by side where there is room. */
export function LineBox({ title, children }: { title: ReactNode; children: ReactNode }) {
  return (
    <fieldset className="min-w-0 rounded-panel border border-line px-3 pt-1 pb-3">
      <legend className="wrap-anywhere px-1 font-bold text-sm">{title}</legend>
      <div className="grid grid-cols-1 items-start gap-3 sm:grid-cols-2">{children}</div>
    </fieldset>
  );
}

/** The lines of a document that is being typed: at least one, and as many more as are needed. */
export function LineList<Line extends { key: string }>({
  lines,
  onChange,
  newLine,
  children: fieldsOf,
}: {
  lines: readonly Line[];
  onChange: (lines: readonly Line[]) => void;
  newLine: () => Line;
  children: (line: Line, change: (changes: Partial<Line>) => void) => ReactNode;
}) {
  return (
    <div className="grid grid-cols-1 gap-3">
      {lines.map((line, place) => (
        <LineBox key={line.key} title={translate('Ligne {n}', { n: place + 1 })}>
          {fieldsOf(line, (changes) => onChange(lines.with(place, { ...line, ...changes })))}
          {lines.length > 1 && (
            <Button
              size="sm"
              variant="ghost"
              className="col-span-full justify-self-end"
              onClick={() => onChange(lines.toSpliced(place, 1))}
            >
              <IconTrash aria-hidden size={18} />
              {translate('Retirer la ligne')}
            </Button>
          )}
        </LineBox>
      ))}
      <Button size="sm" className="justify-self-start" onClick={() => onChange([...lines, newLine()])}>
        <IconPlus aria-hidden size={18} />
        {translate('Ajouter une ligne')}
      </Button>
    </div>
  );
}
