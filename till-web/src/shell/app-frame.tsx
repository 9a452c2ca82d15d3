import type { ReactNode } from 'react';
import { translate } from '../language/translate.ts';
import { BrandWordmark } from '../ui/brand-logo.tsx';
import { Select } from '../ui/fields.tsx';
import { isFirstDayActive, useFirstDay } from './first-day.tsx';
import { navigate } from './hash-route.ts';
import { filterNavGroups, NAV_GROUPS, type NavGroup, pageTitle } from './navigation.ts';
import { useSession } from './session.ts';
import { ShortcutsDialog } from './shortcuts-dialog.tsx';
import { SyncBadge } from './sync-badge.tsx';
import { UserMenu } from './user-menu.tsx';

/** What stands beside an entry of the menu, such as "2/6". */
type BadgeOf = (route: string) => string | undefined;

/** The menu and the header around every page. */
export function AppShell({
  route,
  flush,
  children,
}: {
  route: string;
  /** The page fills the main area and scrolls by itself. */
  flush: boolean;
  children: ReactNode;
}) {
  const { me } = useSession();
  const { state: firstDay } = useFirstDay();
  const groups = filterNavGroups(NAV_GROUPS, me, isFirstDayActive(firstDay));
  const badgeOf: BadgeOf = (to) =>
    to === '/mise-en-route' && isFirstDayActive(firstDay) ? `${firstDay.done}/${firstDay.total}` : undefined;
  const Title = flush ? 'h1' : 'p';

  return (
    <div className="flex h-full">
      <SideBar route={route} groups={groups} badgeOf={badgeOf} />
      <div className="flex min-w-0 grow flex-col">
        <header className="relative z-30 flex h-13 shrink-0 items-center gap-2 border-line border-b bg-paper px-3 md:px-4">
          <MobileNavSelect route={route} groups={groups} badgeOf={badgeOf} />
          <Title
            className={`min-w-0 grow truncate font-bold text-lg ${flush ? 'max-md:sr-only' : 'max-md:hidden'}`}
          >
            {pageTitle(route)}
          </Title>
          <SyncBadge />
          <UserMenu />
        </header>
        {flush ? (
          <main className="min-h-0 grow overflow-hidden">{children}</main>
        ) : (
          // A new page starts at its top, however far the last one was scrolled.
          <main key={route} className="min-h-0 grow overflow-y-auto">
            <div className="mx-auto max-w-300 p-4 lg:p-6">{children}</div>
          </main>
        )}
      </div>
      <ShortcutsDialog />
    </div>
  );
}

interface MenuProps {
  route: string;
  groups: readonly NavGroup[];
  badgeOf: BadgeOf;
}

function SideBar({ route, groups, badgeOf }: MenuProps) {
  const { me } = useSession();
  return (
    <nav
      aria-label={translate('Navigation')}
      className="hidden w-58 shrink-0 flex-col bg-night text-on-night md:flex"
    >
      <div className="px-5 pt-4 pb-3">
        <BrandWordmark />
        <p className="mt-1.5 break-words text-on-night-soft text-sm">{me.store.name}</p>
      </div>
      <div className="min-h-0 grow overflow-y-auto overscroll-contain px-2 [scrollbar-color:var(--color-night-raised)_transparent] [scrollbar-width:thin]">
        {groups.map((group) => (
          <section key={group.title} className="mb-3">
            <h2 className="px-3 py-1.5 font-semibold text-on-night-soft text-xs">{translate(group.title)}</h2>
            {group.entries.map(({ to, label, icon: Icon }) => {
              const badge = badgeOf(to);
              return (
                <a
                  key={to}
                  href={`#${to}`}
                  aria-current={to === route ? 'page' : undefined}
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
            })}
          </section>
        ))}
      </div>
      <p className="border-night-raised border-t px-5 py-3 text-on-night-soft text-xs">
        {me.locale.pack?.tier === 'demo' && `${translate('Données de démonstration.')} `}
        {translate('Fonctionne sans internet ; synchronisation automatique.')}
      </p>
    </nav>
  );
}

/** The menu of a screen that has no room for the side bar. */
function MobileNavSelect({ route, groups, badgeOf }: MenuProps) {
  const entries = groups.flatMap((group) => group.entries);
  return (
    <Select
      aria-label={translate('Navigation')}
      value={route}
      onChange={(event) => navigate(event.target.value)}
      className="h-11 grow font-semibold md:hidden"
    >
      {/* A page outside the menu has its name here, but cannot be chosen. */}
      {!entries.some(({ to }) => to === route) && (
        <option hidden value={route}>
          {pageTitle(route)}
        </option>
      )}
      {entries.map(({ to, label }) => {
        const badge = badgeOf(to);
        return (
          <option key={to} value={to}>
            {translate(label)}
            {badge && ` (${badge})`}
          </option>
        );
      })}
    </Select>
  );
}
