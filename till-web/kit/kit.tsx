/*
 * Shows one page of the kit at a time, picked by the hash route, under a bar of chips. A chip
 * calls `navigate`, and the new route comes back through `useHashRoute` and draws the frame again.
 * `main` is keyed by the path, so a change of page builds it anew, with scroll position and page
 * state at their start.
 */
import { navigate, useHashRoute } from '../src/base/hash-route.ts';
import { LanguageSwitcher } from '../src/ui/buttons/language-switcher.tsx';
import { ChipRow, FilterChip } from '../src/ui/lists/filter-chips.tsx';
import { ModelFormPage } from './model-form-page.tsx';
import { ModelListPage } from './model-list-page.tsx';
import { Parts } from './parts.tsx';
import { ReportParts } from './report-parts.tsx';

/**
 * The chips stand in this order. The first entry is also the page for a route that matches none,
 * such as `/lists`.
 */
const VIEWS = [
  { to: '/', name: 'Parts', View: Parts },
  { to: '/report', name: 'Report', View: ReportParts },
  { to: '/list', name: 'List page', View: ModelListPage },
  { to: '/form', name: 'Form page', View: ModelFormPage },
] as const;

/** The kit and the model pages, in a frame that scrolls as the till's does. */
export function Kit() {
  const route = useHashRoute();
  const shown = VIEWS.find(({ to }) => to === route) ?? VIEWS[0];
  return (
    <div className="flex h-full flex-col">
      <header className="flex flex-wrap items-center justify-between border-line border-b bg-paper px-4 py-1">
        <ChipRow>
          {VIEWS.map(({ to, name }) => (
            <FilterChip key={to} active={to === shown.to} onClick={() => navigate(to)}>
              {name}
            </FilterChip>
          ))}
        </ChipRow>
        <LanguageSwitcher />
      </header>
      <main key={shown.to} className="min-h-0 grow overflow-y-auto">
        <div className="mx-auto max-w-300 p-4 lg:p-6">
          <shown.View />
        </div>
      </main>
    </div>
  );
}
