import { IconHelp } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import { useHashRoute } from '../base/hash-route.ts';
import { translate } from '../language/translate.ts';
import { type HelpTopic, helpTitle, ROUTE_HELP_TOPICS } from './help-topics.ts';

/** A sheet of paper on the counter: groups one section of a page. */
export function Card({ className = '', children }: { className?: string; children: ReactNode }) {
  return (
    <section className={`min-w-0 rounded-panel border border-line bg-paper [:where(&)]:p-4 ${className}`}>
      {children}
    </section>
  );
}

export function SectionHeader({
  title,
  sub,
  action,
}: {
  title: ReactNode;
  sub?: ReactNode;
  action?: ReactNode;
}) {
  return (
    <div className={`mb-3 flex flex-wrap gap-x-4 gap-y-2 ${sub ? 'items-start' : 'items-center'}`}>
      <div className="min-w-0 grow">
        <h2 className="font-bold text-lg">{title}</h2>
        {sub && <p className="gives-way text-ink-soft text-sm">{sub}</p>}
      </div>
      {action}
    </div>
  );
}

/** The small heading inside a section or drawer. */
export function SubsectionTitle({ action, children }: { action?: ReactNode; children: ReactNode }) {
  return (
    <div className="mb-2 flex items-center justify-between gap-3">
      <h3 className="font-bold text-sm">{children}</h3>
      {action}
    </div>
  );
}

/** Buttons and fields have one height in the head of every page, and share the width of a telephone. */
const PAGE_ACTIONS =
  'flex flex-wrap gap-2 max-sm:w-full max-sm:*:grow [&>button]:h-11 [&>button]:px-4 [&>button]:text-base [&_input]:h-11';

export function PageHeader({
  title,
  sub,
  actions,
}: {
  title: ReactNode;
  sub?: ReactNode;
  actions?: ReactNode;
}) {
  const topic = ROUTE_HELP_TOPICS.get(useHashRoute() || '/');
  return (
    <header className="mb-4 flex flex-wrap items-start gap-x-4 gap-y-3">
      <div className="min-w-0 grow sm:min-w-80">
        <div className="flex min-h-9 items-center gap-2">
          <h1 className="font-bold text-2xl">{title}</h1>
          {topic && <HelpLink topic={topic} />}
        </div>
        {sub && <p className="gives-way text-ink-soft">{sub}</p>}
      </div>
      {actions && <div className={PAGE_ACTIONS}>{actions}</div>}
    </header>
  );
}

export function HelpLink({ topic, large = false }: { topic: HelpTopic; large?: boolean }) {
  const name = translate('Aide : {title}', { title: helpTitle(topic) });
  return (
    <a
      href={`#/aide/${topic}`}
      aria-label={name}
      title={name}
      data-help-link={topic}
      className={`inline-flex shrink-0 items-center justify-center rounded-full text-ink-soft hover:bg-ink/8 hover:text-ink ${large ? 'size-11' : 'size-9 pointer-coarse:size-11'}`}
    >
      <IconHelp aria-hidden size={22} />
    </a>
  );
}
