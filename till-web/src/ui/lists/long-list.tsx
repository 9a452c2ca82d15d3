import { type ReactNode, useState } from 'react';
import { translate } from '../../language/translate.ts';
import { Button } from '../buttons/button.tsx';

export const LIST_PAGE = 100;

interface LongList {
  subject?: string;
  page?: number;
  total?: number;
  onMore?: () => void;
}

/**
 * The beginning of a list that may have thousands of rows, and what stands below it to show more. Another `subject`,
 * such as a new search, begins anew; a list that is only read again keeps its length. Where only the beginning was
 * loaded, `total` is the length of the whole list and `onMore` fetches the rest.
 */
export function useLongList<Row>(
  rows: readonly Row[],
  { subject = '', page = LIST_PAGE, total = rows.length, onMore }: LongList = {},
): { shown: readonly Row[]; more: ReactNode } {
  const [asked, setAsked] = useState({ subject, length: page });
  const length = asked.subject === subject ? asked.length : page;
  return {
    shown: rows.slice(0, length),
    more: total > length && (
      <div className="flex flex-wrap items-center justify-center gap-x-4 gap-y-1 border-line border-t p-3">
        <span className="text-ink-soft text-sm">
          {translate('{shown} ligne(s) sur {total}', { shown: length, total })}
        </span>
        <Button
          onClick={() => {
            setAsked({ subject, length: length + LIST_PAGE });
            onMore?.();
          }}
        >
          {translate('Afficher la suite')}
        </Button>
      </div>
    ),
  };
}
