import { IconChevronDown, IconChevronUp } from '@tabler/icons-react';
import { useEffect, useRef } from 'react';
import { useSession } from '../../api/session.ts';
import { translate } from '../../language/translate.ts';
import { BrandWordmark } from '../../ui/brand-logo.tsx';
import { bringIntoView } from '../../ui/bring-into-view.ts';
import { useMeasured } from '../../ui/use-measured.ts';
import type { NavEntry, NavGroup } from './navigation.ts';

export interface MenuProps {
  route: string;
  groups: readonly NavGroup[];
  /** What stands beside an entry of the menu, such as "2/6". */
  badgeOf: (route: string) => string | undefined;
}

const hasMoreAbove = (list: HTMLElement) => list.scrollTop > 1;
const hasMoreBelow = (list: HTMLElement) => list.scrollHeight - list.scrollTop - list.clientHeight > 1;

/** The menu of a wide screen. An owner has twice as many entries as fit. */
export function SideBar({ route, groups, badgeOf }: MenuProps) {
  const { me } = useSession();
  const list = useRef<HTMLDivElement>(null);
  const moreAbove = useMeasured(list, hasMoreAbove);
  const moreBelow = useMeasured(list, hasMoreBelow);
  const place = groups.flatMap((group) => group.entries).findIndex(({ to }) => to === route);
  // Not only on a new page: an entry that arrives late pushes those below it down.
  useEffect(() => bringIntoView(list.current?.querySelectorAll('a')[place] ?? null), [place]);
  return (
    <nav
      aria-label={translate('Navigation')}
      className="hidden w-46 shrink-0 flex-col bg-night text-on-night md:flex min-[1280px]:w-58"
    >
      <div className="px-5 pt-4 pb-3">
        <BrandWordmark />
        <p className="mt-1.5 break-words text-on-night-soft text-sm">{me.store.name}</p>
      </div>
      <div className="relative min-h-0 grow">
        <div
          ref={list}
          className="relative h-full scroll-py-10 overflow-y-auto overscroll-contain px-2 [scrollbar-color:var(--color-night-raised)_transparent] [scrollbar-width:thin]"
        >
          {groups.map((group) => (
            <section key={group.title} className="mb-3">
              <h2 className="px-3 py-1.5 font-semibold text-on-night-soft text-xs">
                {translate(group.title)}
              </h2>
              {group.entries.map((entry) => (
                <Entry key={entry.to} entry={entry} current={entry.to === route} badge={badgeOf(entry.to)} />
              ))}
            </section>
          ))}
        </div>
        {moreAbove && (
          <div className={`${EDGE} top-0 items-start bg-linear-to-b`}>
            <IconChevronUp aria-hidden size={18} />
          </div>
        )}
        {moreBelow && (
          <div className={`${EDGE} bottom-0 items-end bg-linear-to-t`}>
            <IconChevronDown aria-hidden size={18} />
          </div>
        )}
      </div>
      <p className="border-night-raised border-t px-5 py-3 text-on-night-soft text-xs">
        {me.locale.pack?.tier === 'demo' && `${translate('Données de démonstration.')} `}
        {translate('Fonctionne sans internet ; synchronisation automatique.')}
      </p>
    </nav>
  );
}

const EDGE = 'pointer-events-none absolute inset-x-0 flex h-10 justify-center from-35% from-night';

function Entry({
  entry: { to, label, icon: Icon },
  current,
  badge,
}: {
  entry: NavEntry;
  current: boolean;
  badge: string | undefined;
}) {
  return (
    <a
      href={`#${to}`}
      aria-current={current ? 'page' : undefined}
      className="flex min-h-11 items-center gap-3 rounded-key border-transparent border-s-4 px-2 py-1.5 text-on-night-soft text-sm -outline-offset-3 hover:bg-night-raised/60 hover:text-on-night aria-[current=page]:border-brand aria-[current=page]:bg-night-raised aria-[current=page]:font-semibold aria-[current=page]:text-on-night"
    >
      <Icon aria-hidden size={20} stroke={1.75} className="shrink-0" />
      <span className="min-w-0 grow break-words">{translate(label)}</span>
      {badge && (
        <span className="numeric rounded-full bg-brand-deep px-2 py-0.5 font-semibold text-paper text-xs">
          <span className="sr-only">{translate('étapes terminées :')} </span>
          {badge}
        </span>
      )}
    </a>
  );
}
