import { IconArrowLeft, IconArrowRight } from '@tabler/icons-react';
import { useLayoutEffect } from 'react';
import { useBrand } from '../base/brand.ts';
import { useHashRoute } from '../base/hash-route.ts';
import { useLocale } from '../format/locale.ts';
import { translate } from '../language/translate.ts';
import { Card, PageHeader } from '../ui/headers.tsx';
import { HelpBody } from './help-body.tsx';
import { HelpIndex } from './help-index.tsx';
import { type AssembledHelpPage, assembleHelpPages } from './help-pages.ts';
import { TroubleshootingList } from './troubleshooting-list.tsx';

/** "/aide" is the index, "/aide/caisse" a page, "/aide/depannage/pin" a place on a page. */
export default function HelpRoute() {
  const [, , slug = '', anchor] = useHashRoute().split('/');
  useBrand();
  const pages = assembleHelpPages(useLocale().country);
  const page = pages.find((each) => each.slug === slug);

  // To the frame the whole help is one page, so it keeps the place that the last topic was scrolled to.
  useLayoutEffect(() => {
    const place = slug && anchor ? document.getElementById(`aide-${anchor}`) : null;
    if (place) place.scrollIntoView({ block: 'start' });
    else document.querySelector('main')?.scrollTo({ top: 0 });
  }, [slug, anchor]);

  return page ? <HelpPageView key={slug} page={page} pages={pages} /> : <HelpIndex pages={pages} />;
}

function HelpPageView({ page, pages }: { page: AssembledHelpPage; pages: readonly AssembledHelpPage[] }) {
  const place = pages.indexOf(page);
  const previous = pages[place - 1];
  const next = pages[place + 1];
  return (
    <article className="wrap-break-word max-w-3xl">
      <ArrowLink to="#/aide" text={translate('Toutes les rubriques')} />
      <PageHeader title={page.title} sub={page.summary} />
      <Card className="sm:p-6">
        <HelpBody body={page.body} />
      </Card>
      {page.slug === 'depannage' && <TroubleshootingList />}
      <nav aria-label={translate('Rubriques')} className="mt-4 flex justify-between gap-6">
        {previous ? <ArrowLink to={`#/aide/${previous.slug}`} text={previous.title} /> : <span />}
        {next && <ArrowLink forward to={`#/aide/${next.slug}`} text={next.title} />}
      </nav>
    </article>
  );
}

function ArrowLink({ to, text, forward = false }: { to: string; text: string; forward?: boolean }) {
  const Arrow = forward ? IconArrowRight : IconArrowLeft;
  return (
    <a
      href={to}
      className={`inline-flex min-h-11 items-center gap-1.5 font-semibold text-brand-deep hover:underline ${forward ? 'flex-row-reverse text-end' : ''}`}
    >
      <Arrow aria-hidden size={18} className="rtl:-scale-x-100 shrink-0" />
      {text}
    </a>
  );
}
