import { fillBrandPlaceholders } from '../base/brand.ts';
import { currentLocale } from '../format/locale.ts';
import type { HelpPage } from '../language/catalogues.ts';
import { helpPagesForLanguage } from '../language/translate.ts';
import { HELP_TOPICS, type HelpTopic } from '../ui/help-topics.ts';
import { filterCountryBlocks } from './country-blocks.ts';
import { PAGES_FR } from './pages/french.ts';

/** A page as this reader sees it: in their language, for their country, with their brand's names. */
export interface AssembledHelpPage extends HelpPage {
  slug: HelpTopic;
}

/** All pages in display order. One that the reader's language lacks comes in French. */
export function assembleHelpPages(country = currentLocale().country): AssembledHelpPage[] {
  const translated = helpPagesForLanguage();
  return HELP_TOPICS.flatMap((slug) => {
    const page = translated?.get(slug) ?? PAGES_FR.get(slug);
    if (!page) return [];
    return {
      slug,
      title: fillBrandPlaceholders(page.title),
      summary: fillBrandPlaceholders(page.summary),
      body: fillBrandPlaceholders(filterCountryBlocks(page.body, country)),
    };
  });
}
