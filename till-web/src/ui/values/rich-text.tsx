import { createElement, Fragment, type ReactNode } from 'react';
import { translate } from '../../language/translate.ts';

/** Like `translate`, with elements as values. The text is cut after it is translated: each language has its own order. */
export function translateRich(key: string, values: Readonly<Record<string, ReactNode>>): ReactNode {
  const pieces = translate(key)
    .split(/\{(\w+)\}/)
    .map((piece, place) => {
      if (place % 2 === 0) return piece;
      return Object.hasOwn(values, piece) ? values[piece] : `{${piece}}`;
    });
  return createElement(Fragment, null, ...pieces);
}
