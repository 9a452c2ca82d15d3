import { expect, it } from 'vitest';
import { filterCountryBlocks } from './country-blocks.ts';
import { parseHelpMarkup, plainHelpText, renderInlineMarkup } from './help-markup.ts';

const text = (written: string) => ({ kind: 'text', text: written });

it('joins items across empty lines, and starts anew after anything else', () => {
  expect(parseHelpMarkup('## Titre\n- a\n\n  - b \n7. c\n7. d\nun\ndeux\n2. e\n### f')).toEqual([
    { kind: 'h', text: 'Titre' },
    { kind: 'ul', items: ['a', 'b'] },
    { kind: 'ol', items: ['c', 'd'] },
    { kind: 'p', text: 'un' },
    { kind: 'p', text: 'deux' },
    { kind: 'ol', items: ['e'] },
    { kind: 'p', text: '### f' },
  ]);
});

it.each([
  [
    '**`F2` [Stock](#/stock)** et **b**',
    [
      {
        kind: 'strong',
        pieces: [{ kind: 'key', text: 'F2' }, text(' '), { kind: 'link', text: 'Stock', target: '#/stock' }],
      },
      text(' et '),
      { kind: 'strong', pieces: [text('b')] },
    ],
  ],
  ['[**a**](#/)', [{ kind: 'link', text: '**a**', target: '#/' }]],
  ['[ici](javascript:alert)', [text('ici')]],
  ['** ` [a] [b](#/c d)', [text('** ` [a] [b](#/c d)')]],
])('reads the line %s', (line, pieces) => {
  expect(renderInlineMarkup(line)).toEqual(pieces);
});

it('gives the search neither marks nor link targets', () => {
  expect(plainHelpText('## A\n- **b** `F2`\n12. [c](#/d e) - f\n - g')).toBe('A\nb F2\nc - f\n - g');
});

it.each([
  ['MA', 'a\nb\n::ma'],
  ['CI', 'a\nc\nd\n::ma'],
  ['FR', 'a\nd\n::ma'],
])('shows %s its own blocks', (country, shown) => {
  expect(filterCountryBlocks('a\n::MA\nb\n::\n ::SN , CI \nc\n :: \n::!MA\nd\n::\n::ma', country)).toBe(
    shown,
  );
});

it.each([
  ['::MA\n::!SN, CI\n::', 'help: a « ::SN, CI » block opens inside another one'],
  [':: MA\n::', 'help: a « :: » closes no block'],
  ['::SN\na', 'help: a country block is never closed'],
])('refuses the blocks %j', (body, message) => {
  expect(() => filterCountryBlocks(body, 'MA')).toThrow(message);
});
