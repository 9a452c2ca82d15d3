import { IconChevronRight } from '@tabler/icons-react';
import { useState } from 'react';
import { currentLanguage, translate } from '../language/translate.ts';
import { SearchField } from '../ui/forms/search-field.tsx';
import { Card, PageHeader } from '../ui/headers.tsx';
import { EmptyState } from '../ui/notices.tsx';
import type { AssembledHelpPage } from './help-pages.ts';
import { findEntries, findPages, searchWords } from './help-search.ts';
import { assembleTroubleshooting } from './troubleshooting.ts';

export function HelpIndex({ pages }: { pages: readonly AssembledHelpPage[] }) {
  const [query, setQuery] = useState('');
  const words = searchWords(query);
  return (
    <>
      <PageHeader
        title={translate('Aide')}
        sub={translate('Le guide de la caisse, disponible même sans internet.')}
      />
      <SearchField
        autoFocus
        className="mb-4 max-w-3xl"
        aria-label={translate("Rechercher dans l'aide")}
        placeholder={translate('Rechercher : monnaie, retour, imprimante, hors ligne…')}
        value={query}
        onChange={setQuery}
      />
      <div aria-live="polite" className="max-w-3xl">
        {words.length > 0 && <SearchResults pages={pages} words={words} />}
      </div>
      {words.length === 0 && <TopicCards pages={pages} />}
    </>
  );
}

function TopicCards({ pages }: { pages: readonly AssembledHelpPage[] }) {
  return (
    <ul className="grid gap-3 sm:grid-cols-2 lg:grid-cols-3">
      {pages.map(({ slug, title, summary }) => (
        <li key={slug} className="min-w-0">
          <a
            href={`#/aide/${slug}`}
            className="block h-full rounded-panel border border-line bg-paper p-4 hover:border-brand"
          >
            <span className="block font-bold">{title}</span>
            <span className="mt-1 block text-ink-soft text-sm">{summary}</span>
          </a>
        </li>
      ))}
    </ul>
  );
}

function SearchResults({ pages, words }: { pages: readonly AssembledHelpPage[]; words: string[] }) {
  const language = currentLanguage();
  const entriesPage = pages.find(({ slug }) => slug === 'depannage')?.title ?? '';
  const results = [
    ...findPages(pages, words).map(({ slug, title, summary }) => ({
      link: `#/aide/${slug}`,
      title,
      subtitle: summary,
    })),
    ...findEntries(assembleTroubleshooting(), language, words).map(({ id, title }) => ({
      link: `#/aide/depannage/${id}`,
      title: title[language],
      subtitle: entriesPage,
    })),
  ];
  return (
    <>
      <h2 className="mb-2 font-bold text-sm">{translate('{n} résultat(s)', { n: results.length })}</h2>
      {results.length === 0 ? (
        <EmptyState title={translate('Aucun résultat. Essayez un autre mot, ou ouvrez « Que faire si… ».')} />
      ) : (
        <Card className="overflow-hidden p-0">
          <ul className="divide-y divide-line">
            {results.map((result) => (
              <HelpResultRow key={result.link} {...result} />
            ))}
          </ul>
        </Card>
      )}
    </>
  );
}

function HelpResultRow({ link, title, subtitle }: { link: string; title: string; subtitle: string }) {
  return (
    <li>
      <a href={link} className="-outline-offset-2 flex items-center gap-3 px-4 py-3 hover:bg-paper-dim">
        <span className="min-w-0 grow">
          <span className="block font-semibold">{title}</span>
          <span className="block truncate text-ink-soft text-sm">{subtitle}</span>
        </span>
        <IconChevronRight aria-hidden size={18} className="rtl:-scale-x-100 shrink-0 text-ink-soft" />
      </a>
    </li>
  );
}
