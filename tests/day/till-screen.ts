import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { expect } from 'vitest';
import type { Locator, Page } from '../../tools/open-chromium.mjs';

/** However busy the machine is, whatever happens in a shop has happened by then. */
export const PATIENCE_MS = 30_000;
/** Sooner nobody has read a refusal or a new screen: Enter does nothing, and neither does a second tap on one spot. */
export const READING_MS = 700;
const ARABIC_TEXTS = fileURLToPath(new URL('../../till-web/src/language/arabic/', import.meta.url));

/**
 * The till's window, as whoever stands before it reads and touches it. Words are given in French, one text after the
 * other, and looked for in the language of the screen. What has no translation, such as an amount, stays as it is.
 */
export interface TillScreen {
  page: Page;
  /** These words in the language of the screen. */
  say(...words: string[]): string;
  /** Waits until these words can be read, one after the other. */
  shows(...words: string[]): Promise<void>;
  /** The button that says just this. */
  button(name: string | RegExp): Locator;
  /** Presses the button that says just this. */
  press(...words: string[]): Promise<void>;
  /** Touches what has these words on it: an article with its price, a person, a choice. */
  touch(...words: string[]): Promise<void>;
  /** Presses this button of the dialog that lies on top. */
  confirm(name: string | RegExp): Promise<void>;
  openPage(name: string): Promise<void>;
  openTab(name: string): Promise<void>;
  openRow(words: string): Promise<void>;
  write(label: string, text: string): Promise<void>;
  choose(label: string, option: string): Promise<void>;
  tick(label: string): Promise<void>;
  /** A scanner is a keyboard: it types into whatever has the focus, and ends with Enter. */
  scan(code: string): Promise<void>;
  /** Takes the names that the shop has given to its goods along. */
  speakArabic(names: Record<string, string>): Promise<void>;
  /** The next change that is sent to this path reaches the till, unless said otherwise. No answer comes. */
  loseNextAnswer(path: string, options?: { arrives: boolean }): Promise<void>;
  /** Asks the till without a page, as the person who is signed in. */
  ask<Result>(path: string, body?: object): Promise<Result>;
}

export function tillScreen(page: Page): TillScreen {
  page.setDefaultTimeout(PATIENCE_MS);
  let translations: ReadonlyMap<string, string> = new Map();
  const say = (...words: string[]) => words.map((text) => translations.get(text) ?? text).join(' ');
  const read = async () => inOneLine(await page.locator('body').innerText());
  const named = (name: string | RegExp) => ({
    name: typeof name === 'string' ? say(name) : name,
    exact: true,
  });

  return {
    page,
    say,
    button: (name) => page.getByRole('button', named(name)),
    confirm: (name) => page.getByRole('dialog').last().getByRole('button', named(name)).last().click(),
    openTab: (name) => page.getByRole('tab', { name: say(name) }).click(),
    shows: (...words) => eventually(read).toContain(say(...words)),
    press: (...words) => page.getByRole('button', { name: say(...words), exact: true }).click(),
    touch: (...words) => page.getByRole('button', { name: say(...words) }).click(),
    openPage: (name) => page.getByRole('link', { name: say(name), exact: true }).click(),
    openRow: (words) => page.getByRole('row', { name: words }).click(),
    write: (label, text) => page.getByLabel(say(label)).fill(text),
    async choose(label, option) {
      // The link to a page's help may have the same word in its name.
      await page
        .getByLabel(say(label))
        .and(page.locator('select'))
        .selectOption({ label: say(option) });
    },
    tick: (label) => page.getByLabel(say(label)).check(),
    async scan(code) {
      await page.keyboard.type(code);
      await page.keyboard.press('Enter');
    },
    async speakArabic(names) {
      await page.getByRole('button', { name: 'العربية' }).click();
      // The screen is built anew once the texts have arrived: a touch before that is forgotten.
      await page.locator('html[dir=rtl]').waitFor();
      translations = new Map([...arabicTexts(), ...Object.entries(names)]);
    },
    async loseNextAnswer(path, { arrives } = { arrives: true }) {
      let isLost = false;
      await page.route(`**${path}`, async (route) => {
        if (isLost || route.request().method() === 'GET') return route.fallback();
        isLost = true;
        if (arrives) await route.fetch();
        await route.abort();
      });
    },
    async ask(path, data) {
      const url = new URL(path, page.url()).href;
      const answer = await (data ? page.request.post(url, { data }) : page.request.get(url));
      expect(answer.ok(), `${path}: ${await answer.text()}`).toBe(true);
      return answer.json();
    },
  };
}

/** An expectation that is tried until it holds. */
export function eventually<Value>(read: () => Value, timeout = PATIENCE_MS) {
  return expect.poll(read, { timeout });
}

function arabicTexts(): [french: string, arabic: string][] {
  return readdirSync(ARABIC_TEXTS)
    .filter((file) => file.endsWith('.json'))
    .flatMap((file) => Object.entries(JSON.parse(readFileSync(ARABIC_TEXTS + file, 'utf8'))));
}

/** Amounts have narrow spaces and unseen marks of direction in them, and words break where their place on the screen ends. */
function inOneLine(text: string): string {
  return text.replace(/[\u2066-\u2069]/g, '').replace(/\s+/g, ' ');
}
