import { act, type ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { useApiData } from './api-data.ts';
import { lazyPage, type PageModule } from './lazy-page.tsx';
import { onceThisSession } from './storage.ts';

let root: Root;

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  sessionStorage.clear();
  document.body.innerHTML = '<div id="root"></div>';
  root = createRoot(document.getElementById('root')!);
});

afterEach(async () => {
  await act(async () => root.unmount());
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const draw = (page: ReactNode) => act(async () => root.render(page));
const shown = () => document.getElementById('root')?.textContent;

function Sales({ day, load }: { day: string; load: (day: string) => Promise<string> }) {
  const { data, error, loading } = useApiData(() => load(day), [day]);
  return `${data ?? 'rien'}${loading ? ' …' : ''}${error ? ' !' : ''}`;
}

it('never shows the sales of a day that is no longer asked for', async () => {
  const answers = new Map<string, { give: (text: string) => void; refuse: (error: Error) => void }>();
  const load = (day: string) => new Promise<string>((give, refuse) => answers.set(day, { give, refuse }));
  await draw(<Sales day="lundi" load={load} />);
  await draw(<Sales day="mardi" load={load} />);
  await act(async () => answers.get('mardi')?.give('ventes de mardi'));
  await act(async () => answers.get('lundi')?.give('ventes de lundi'));
  expect(shown()).toBe('ventes de mardi');

  await draw(<Sales day="mercredi" load={load} />);
  expect(shown()).toBe('ventes de mardi …');
  await act(async () => answers.get('mercredi')?.refuse(new Error('offline')));
  expect(shown()).toBe('ventes de mardi !');
});

it('reloads the till once for a page that cannot be fetched, then offers another attempt', async () => {
  const reload = vi.spyOn(window.location, 'reload').mockImplementation(() => {});
  let online = false;
  const page: PageModule = { default: () => 'Ventes' };
  const Page = lazyPage(async () => {
    if (!online) throw new Error('no such chunk');
    return page;
  });
  await Page.preload();
  await draw(<Page key="before the reload" />);
  expect(reload).toHaveBeenCalledOnce();
  await draw(<Page key="after it" />);
  expect(reload).toHaveBeenCalledOnce();
  expect(shown()).toContain("Cette page n'a pas pu être chargée.");

  online = true;
  await act(async () => document.querySelector('button')?.click());
  expect(shown()).toBe('Ventes');
});

it('never reloads for ever where the browser keeps nothing', () => {
  expect([onceThisSession('kavru.onboarding.shown'), onceThisSession('kavru.onboarding.shown')]).toEqual([
    false,
    true,
  ]);
  vi.stubGlobal('sessionStorage', undefined);
  expect(onceThisSession('kavru.chunk.reloaded')).toBe(true);
});
