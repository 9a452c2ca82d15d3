import { currentLocale } from '../format/locale.ts';
import { ownDirection, translate } from '../language/translate.ts';

/** What the till says of a row, with its `{places}`, and the French text for it. */
type Sentence = readonly [said: string, text: string];

/**
 * The till judges the rows of a file in sentences of its own, and keeps them with the rows. Gives the way to say them
 * in the reader's language; one that is not among `sentences` stays as it is.
 */
export function faultReader(sentences: readonly Sentence[]): (fault: string) => string {
  const known = sentences.map(([said, text]) => ({ pattern: patternOf(said), text }));
  return (fault) => {
    for (const { pattern, text } of known) {
      const found = pattern.exec(fault);
      if (found) return translate(text, valuesOf(found));
    }
    return fault;
  };
}

function patternOf(said: string): RegExp {
  const [first = '', ...rest] = said.replace(/[.*+?^$()|[\]\\]/g, '\\$&').split('{');
  const places = rest.map((part) => part.replace(/^(\w+)\}/, '(?<$1>.*)'));
  return new RegExp(`^${[first, ...places].join('')}$`, 's');
}

/** The till's own sentences name two decimals in every currency. */
function valuesOf({ groups = {} }: RegExpExecArray) {
  const words = Object.entries(groups).map(([place, word]) => [place, ownDirection(word)]);
  return { ...Object.fromEntries(words), decimals: currentLocale().scale };
}
