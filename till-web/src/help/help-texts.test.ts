import { describe, expect, it } from 'vitest';
import { texts as ARABIC } from '../language/arabic/catalogue.ts';
import { texts as ENGLISH } from '../language/english/catalogue.ts';
import { ERROR_MESSAGES } from '../refusals/error-messages.ts';
import { ROUTES } from '../shell/routes.ts';
import { HELP_TITLES, HELP_TOPICS } from '../ui/help-topics.ts';
import { filterCountryBlocks } from './country-blocks.ts';
import { parseHelpMarkup } from './help-markup.ts';
import { PAGES_AR } from './pages/arabic.ts';
import { PAGES_EN } from './pages/english.ts';
import { PAGES_FR } from './pages/french.ts';
import { NOT_LABELS } from './testing/not-labels.ts';
import { TROUBLESHOOTING } from './troubleshooting.ts';

// The help is true as long as its languages agree with each other, and its bold words with the screens.

const PAGES = { fr: PAGES_FR, en: PAGES_EN, ar: PAGES_AR };
const CATALOGUES = { en: ENGLISH, ar: ARABIC };
const COUNTRIES = ['MA', 'SN', 'CI', 'TG', 'ML', 'BF', 'ZZ'];
const ADDRESSES = new Set([...ROUTES.keys(), ...HELP_TOPICS.map((topic) => `/aide/${topic}`)]);

const all = (text: string, pattern: RegExp) => [...text.matchAll(pattern)].map((match) => match[1]!);
const linksOf = (text: string) => all(text, /\]\(([^)]*)\)/g);
const boldOf = (text: string) => all(text, /\*\*(.+?)\*\*/g);
const placeholdersOf = (text: string) => all(text, /\{(\w+)\}/g);

/** What a translation must leave as it is. */
function shapeOf(line: string) {
  return {
    mark: /^(::.*|## |- |\d+\. |$)/.exec(line)?.[0],
    links: linksOf(line),
    placeholders: placeholdersOf(line),
    keys: all(line, /`([^`]+)`/g).map((key) => key.replace('Esc', 'Échap')),
    bold: boldOf(line).length,
  };
}

/** The bold labels of a French line that no screen has, or that the translated line names unlike the screen. */
function strayLabels(french: string, translated: string, language: 'en' | 'ar'): string[] {
  const stepsOf = (line: string) => boldOf(line).flatMap((span) => span.split(' › '));
  const written = stepsOf(translated);
  return stepsOf(french).flatMap((label) => {
    if (NOT_LABELS.has(label)) return [];
    const shown = translationsOf(label, CATALOGUES[language]);
    if (shown.length === 0) return `${label}: on no screen`;
    return shown.some((text) => written.includes(text))
      ? []
      : `${label}: the screen says ${shown.join(' or ')}`;
  });
}

function translationsOf(label: string, catalogue: ReadonlyMap<string, string>): string[] {
  return [...catalogue]
    .filter(([key]) => key === label || key.endsWith(`::${label}`))
    .map(([, text]) => text);
}

it.each(Object.entries(PAGES))('has every topic in %s, and nothing else', (_, pages) => {
  expect([...pages.keys()].sort()).toEqual([...HELP_TOPICS].sort());
});

describe.each(HELP_TOPICS)('the page %s', (topic) => {
  const bodyIn = (language: keyof typeof PAGES) => PAGES[language].get(topic)?.body ?? '';

  it('has the title of its help button', () => {
    expect(PAGES_FR.get(topic)?.title).toBe(HELP_TITLES[topic]);
  });

  it.each(['fr', 'en', 'ar'] as const)('is well formed in %s, for every country', (language) => {
    const { title, summary, body } = PAGES[language].get(topic)!;
    expect(`${title}\n${summary}`).toMatch(/^[^*`[{\n]+\n[^*`[{\n]+$/);
    expect(linksOf(body).filter((link) => !ADDRESSES.has(link.slice(1)))).toEqual([]);
    expect(body.split('\n').filter((line) => line.split('**').length % 2 === 0)).toEqual([]);
    for (const country of COUNTRIES) {
      const shown = filterCountryBlocks(body, country);
      const drawn = parseHelpMarkup(shown).flatMap((block) =>
        block.kind === 'ol' ? block.items.map((_, place) => String(place + 1)) : [],
      );
      // A country that the till is not sold in lacks the steps that are written country by country.
      if (country !== 'ZZ') expect(drawn, country).toEqual(all(shown, /^(\d+)\. /gm));
    }
  });

  it('has its English line under line with the French, in the words of the screens', () => {
    const french = bodyIn('fr').split('\n');
    const english = bodyIn('en').split('\n');
    expect(english.map(shapeOf)).toEqual(french.map(shapeOf));
    expect(french.flatMap((line, place) => strayLabels(line, english[place]!, 'en'))).toEqual([]);
  });

  it('tells in Arabic what a shop in Morocco reads in French', () => {
    const french = filterCountryBlocks(bodyIn('fr'), 'MA');
    const arabic = filterCountryBlocks(bodyIn('ar'), 'MA');
    const outlineOf = (body: string) => ({
      headings: all(body, /^(## )/gm).length,
      items: all(body, /^(- |\d+\. )/gm),
      links: linksOf(body),
      placeholders: placeholdersOf(body),
    });
    expect(outlineOf(arabic)).toEqual(outlineOf(french));
    expect(strayLabels(french, arabic, 'ar')).toEqual([]);
    expect(arabic).not.toMatch(/[٠-٩]/);
  });
});

describe('the troubleshooting table', () => {
  it('has each message of the till in exactly one entry', () => {
    expect(TROUBLESHOOTING.flatMap(({ codes }) => codes).sort()).toEqual([...ERROR_MESSAGES.keys()].sort());
    expect(new Set(TROUBLESHOOTING.map(({ id }) => id)).size).toBe(TROUBLESHOOTING.length);
  });

  it.each(['en', 'ar'] as const)('has every remedy in %s, in the words of the screens', (language) => {
    for (const { id, title, fix } of TROUBLESHOOTING) {
      expect(shapeOf(title[language]), id).toEqual({ ...shapeOf(title.fr), bold: 0 });
      expect(shapeOf(fix[language]), id).toEqual(shapeOf(fix.fr));
      expect(strayLabels(fix.fr, fix[language], language), id).toEqual([]);
    }
  });
});
