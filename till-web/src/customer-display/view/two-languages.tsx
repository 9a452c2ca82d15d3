/*
 * Draws one text in French and in the display's second language. The language comes from
 * LookContext, so callers hand over all the words and never choose. The two layouts share one
 * element that marks each piece with its own language.
 */
import type { Language } from '@kavru/domain/country-packs';
import { use } from 'react';
import { LookContext } from './display-look.ts';
import type { Words } from './display-texts.ts';

export function Said({
  words,
  language,
  className,
}: {
  words: Words;
  language: Language;
  className?: string;
}) {
  // Marking language and direction on each piece keeps Arabic punctuation in place inside the
  // French page, and tells screen readers which voice to use.
  return (
    <span lang={language} dir={language === 'ar' ? 'rtl' : 'ltr'} className={className}>
      {words[language]}
    </span>
  );
}

interface LabelProps {
  words: Words;
  className?: string;
}

/** French, and below it the second language. */
export function Stacked({ words, className = 'items-start' }: LabelProps) {
  const { second } = use(LookContext);
  return (
    <span className={`flex flex-col leading-snug ${className}`}>
      <Said words={words} language="fr" />{' '}
      <Said words={words} language={second} className="font-normal text-[0.78em] opacity-80" />
    </span>
  );
}

/** French, and beside it the second language, unless that says the same. */
export function Inline({ words, className = '' }: LabelProps) {
  // With English second, 'Mobile money' is the same in both and so appears once, without the
  // divider.
  const { second } = use(LookContext);
  return (
    <span className={`inline-flex flex-wrap items-center gap-x-[0.6em] ${className}`}>
      <Said words={words} language="fr" />{' '}
      {words[second] !== words.fr && (
        <>
          <span aria-hidden className="h-[1em] w-px bg-current opacity-40" />
          <Said words={words} language={second} className="font-normal text-[0.9em] opacity-80" />
        </>
      )}
    </span>
  );
}
