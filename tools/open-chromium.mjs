// Opens the system's Chromium, without a window: for the tests in the browser and for the pictures of the till.
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { chromium } from 'playwright-core';

export function openChromium(args = []) {
  return chromium.launch({ args, executablePath: process.env.CHROMIUM || onPath('chromium') });
}

function onPath(name) {
  const places = (process.env.PATH ?? '').split(delimiter).map((folder) => join(folder, name));
  const found = places.find((place) => existsSync(place));
  if (!found) throw new Error(`${name} is not on the PATH; the setting CHROMIUM can name its place`);
  return found;
}
