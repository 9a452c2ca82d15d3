import { act, type ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, vi } from 'vitest';
import { type Answers, LostAnswer, Refusal } from './scripted-answers.ts';

export { type Answers, LostAnswer, Refusal };

export interface TestScreen {
  draw: (page: ReactNode) => Promise<void>;
  /** Presses a button by what it says. */
  press: (name: string) => Promise<void>;
  /** Fills the field with this label. */
  write: (label: string, text: string) => Promise<void>;
  /** Ticks the box with these words. */
  tick: (label: string) => Promise<void>;
  /** A key pressed wherever the focus is. Tells whether the browser may still act on it. */
  key: (name: string, code?: string) => Promise<boolean>;
  button: (name: string) => HTMLButtonElement;
  /** Everything on the screen, dialogs included. */
  text: () => string;
}

/** A screen for each test of a file: drawn into the page as the till does it, and gone afterwards. */
export function testScreen(): TestScreen {
  let root: Root;

  beforeEach(() => {
    vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
    // Without a real screen nothing is laid out; here everything counts as drawn.
    vi.spyOn(HTMLElement.prototype, 'getClientRects').mockReturnValue([{}] as unknown as DOMRectList);
    window.location.hash = '';
    localStorage.clear();
    sessionStorage.clear();
    document.body.innerHTML = '<div id="root"></div>';
    root = createRoot(document.getElementById('root')!);
  });

  afterEach(async () => {
    await act(async () => root.unmount());
    vi.useRealTimers();
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  });

  return {
    draw: (page) => act(async () => root.render(page)),
    press: (name) =>
      act(async () => {
        const found = button(name);
        found.focus();
        found.click();
      }),
    write: (label, text) => act(async () => typeInto(field(label), text)),
    tick: (label) => act(async () => field(label).click()),
    async key(name, code = '') {
      const event = new KeyboardEvent('keydown', { key: name, code, bubbles: true, cancelable: true });
      await act(async () => {
        (document.activeElement ?? document.body).dispatchEvent(event);
      });
      return !event.defaultPrevented;
    },
    button,
    text: () => document.body.textContent ?? '',
  };
}

/** Lets faked time pass, and the screen draw what came of it. */
export async function letTimePass(ms: number): Promise<void> {
  await act(() => vi.advanceTimersByTimeAsync(ms));
}

/** Stands in for the browser's printer. Every paper that comes out of it is added, as its text. */
export function browserPrinter(): string[] {
  const papers: string[] = [];
  vi.stubGlobal('print', () => {
    window.dispatchEvent(new Event('beforeprint'));
    papers.push(document.getElementById('print-sheet')?.textContent ?? 'the whole page');
    window.dispatchEvent(new Event('afterprint'));
  });
  return papers;
}

/** Stands in for the engine's HTTP API, and keeps what it was asked. What it has no answer for is unreachable. */
export function scriptedTill(answers: Answers): { request: string; body: unknown }[] {
  const asked: { request: string; body: unknown }[] = [];
  const lost = new Map<string | null, { body: unknown; answer: unknown }>();
  vi.stubGlobal('fetch', async (path: string, { method = 'GET', body, headers }: RequestInit) => {
    const request = `${method} ${path}`;
    const sent: unknown = typeof body === 'string' ? JSON.parse(body) : undefined;
    asked.push({ request, body: sent });
    const requestId = new Headers(headers).get('x-request-id');
    const earlier = lost.get(requestId);
    if (earlier) {
      const said = earlier.body === body ? 'same' : 'other';
      return Response.json(earlier.answer, { headers: { 'x-recorded-earlier': said } });
    }
    const prepared: unknown = Reflect.get(answers, request);
    const answer: unknown = typeof prepared === 'function' ? await prepared(sent) : prepared;
    if (answer instanceof LostAnswer && requestId !== null) {
      lost.set(requestId, { body, answer: answer.answer });
    }
    if (answer === undefined || answer instanceof LostAnswer) throw new TypeError('unreachable');
    return answer instanceof Refusal
      ? Response.json(answer.body, { status: answer.status })
      : Response.json(answer);
  });
  return asked;
}

function button(name: string): HTMLButtonElement {
  const found = [...document.querySelectorAll('button')].find(
    (one) => one.textContent === name || one.getAttribute('aria-label') === name,
  );
  if (!found) throw new Error(`no button "${name}" in: ${document.body.textContent}`);
  return found;
}

function field(label: string): HTMLInputElement {
  const labelled = [...document.querySelectorAll('label')].find((one) => one.textContent?.startsWith(label));
  const found =
    labelled?.querySelector('input') ??
    document.querySelector<HTMLInputElement>(`input[aria-label="${label}"]`);
  if (!found) throw new Error(`no field "${label}" in: ${document.body.textContent}`);
  return found;
}

/** React learns of a change only when the browser's own setter was used. */
function typeInto(input: HTMLInputElement, text: string): void {
  input.focus();
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(input, text);
  input.dispatchEvent(new Event('input', { bubbles: true }));
}
