// Holds the English and Arabic catalogues against the texts that the till shows. Part of `npm run check`.
//
//   node tools/list-texts.mjs [ROOT]    fails, and says why, on
//                                         a text in use that a language lacks, with the file that wants it
//                                         a translation that nothing uses, that stands twice, or whose {places} differ
//                                         a text joined from pieces, which no translator could find
//   node tools/list-texts.mjs --raw     also lists words that are drawn without being translated
import { readdirSync, readFileSync } from 'node:fs';
import { join, posix, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { parseSync, Visitor } from 'vite';

const { values: options, positionals } = parseArgs({
  options: { raw: { type: 'boolean' } },
  allowPositionals: true,
});
const ROOT = positionals[0] ?? fileURLToPath(new URL('..', import.meta.url));
const SCREENS = 'till-web/src';
const IMPORTS = 'packages/checkout-engine/src/imports';
const PERMISSIONS = 'packages/domain/src/staff/permission-catalogue.ts';
/** The tablets carry their own texts and load no catalogue. */
const TABLETS = [`${SCREENS}/kitchen-screen/`, `${SCREENS}/customer-display/view/`];

const TRANSLATING = new Set(['translate', 'translateRich', 'translateWithBrand', 'markTranslatable']);
/** These stay French on an Arabic screen. */
const WITHOUT_ARABIC = new Set([
  'Excel',
  'Remarque',
  'Rejetée par le propriétaire',
  'Rejetée par le propriétaire : {r}',
  'Approuvée par le propriétaire.',
]);
/** Whether a language must have a text. A permission brings its own Arabic. */
const LANGUAGES = {
  english: () => true,
  arabic: (text) => !text.startsWith('perm::') && !WITHOUT_ARABIC.has(text),
};

/** Attributes whose words people see or hear. */
const SPOKEN = new Set(['label', 'title', 'sub', 'hint', 'placeholder', 'alt', 'aria-label']);
const SAME_IN_EVERY_LANGUAGE = /&\w+;|\b(?:CSV|Excel|mm)\b/g;

const faults = [];
const raw = [];
/** Each text with the first file that uses it. */
const used = new Map();

for (const file of sourcesIn(SCREENS)) {
  if (!TABLETS.some((folder) => file.startsWith(folder))) readScreen(file);
}
for (const file of sourcesIn(IMPORTS)) readImportChecks(file);
readPermissionLabels(PERMISSIONS);
for (const [language, needs] of Object.entries(LANGUAGES)) checkLanguage(language, needs);

console.log(`${used.size} texts in use`);
if (options.raw) list('Drawn without being translated', raw);
if (faults.length > 0) list('Faults', faults);
process.exitCode = faults.length > 0 ? 1 : 0;

function sourcesIn(folder) {
  return readdirSync(join(ROOT, folder), { recursive: true })
    .filter((file) => /\.tsx?$/.test(file) && !/\.(test|generated)\.tsx?$/.test(file))
    .map((file) => `${folder}/${file.replaceAll(sep, '/')}`)
    .sort();
}

/** Walks a file. `visitorOf` gets a function that names the file and line of a node. */
function visit(file, visitorOf) {
  const code = readFileSync(join(ROOT, file), 'utf8');
  const { program, errors } = parseSync(file, code);
  if (errors.length > 0) throw new Error(`${file}: ${errors[0].message}`);
  new Visitor(visitorOf(({ start }) => `${file}:${code.slice(0, start).split('\n').length}`)).visit(program);
}

function use(text, file) {
  if (!used.has(text)) used.set(text, file);
}

function readScreen(file) {
  visit(file, (placeOf) => {
    /** Words inside an element that says `lang="fr"` are French on purpose. */
    let frenchUntil = 0;
    function noteRaw(node) {
      const hasWords = /\p{L}{2,}/u.test(node.value.replace(SAME_IN_EVERY_LANGUAGE, ''));
      if (hasWords && node.start >= frenchUntil) raw.push(`${placeOf(node)}  ${node.value.trim()}`);
    }
    return {
      CallExpression({ callee, arguments: [argument] }) {
        if (!TRANSLATING.has(callee.name) || !argument) return;
        for (const text of textsOf(argument, placeOf(argument))) use(text, file);
      },
      JSXElement({ openingElement: { attributes }, end }) {
        const french = attributes.some(({ name, value }) => name?.name === 'lang' && value?.value === 'fr');
        if (french) frenchUntil = Math.max(frenchUntil, end);
      },
      JSXText: noteRaw,
      JSXAttribute({ name, value }) {
        if (SPOKEN.has(name.name) && value?.type === 'Literal') noteRaw(value);
      },
    };
  });
}

/** An import names its checks in French, and the page looks them up. One that names a unit stays as it comes. */
function readImportChecks(file) {
  visit(file, () => ({
    CallExpression({ callee, arguments: [label] }) {
      if (callee.name === 'check' && label?.type === 'Literal') use(label.value, file);
    },
  }));
}

function readPermissionLabels(file) {
  visit(file, () => ({
    Property({ key, value }) {
      if (key.name === 'fr' && value.type === 'Literal') use(`perm::${value.value}`, file);
    },
  }));
}

/** The whole texts in an argument. A variable holds texts that were marked where they are written. */
function textsOf(node, place) {
  switch (node.type) {
    case 'Literal':
      return typeof node.value === 'string' ? [node.value] : [];
    case 'ObjectExpression':
      return node.properties.flatMap((property) => textsOf(property.value, place));
    case 'ArrayExpression':
      return node.elements.flatMap((element) => textsOf(element, place));
    case 'ConditionalExpression':
      return [...textsOf(node.consequent, place), ...textsOf(node.alternate, place)];
    case 'LogicalExpression':
      return [...textsOf(node.left, place), ...textsOf(node.right, place)];
    case 'TemplateLiteral':
    case 'BinaryExpression':
      faults.push(`${place}  a text joined from pieces: write it as one literal with {places}`);
      return [];
    default:
      return [];
  }
}

function checkLanguage(language, needs) {
  const entries = readCatalogue(language);
  const unused = new Map(entries);
  const missing = [];
  /** How many texts of each folder stand in which file of the catalogue. */
  const homes = new Map();
  for (const [text, file] of used) {
    // As `translate` looks it up: with its prefix, else without.
    const key = [text, text.replace(/^[a-z-]+::/, '')].find((candidate) => entries.has(candidate));
    if (key !== undefined) {
      unused.delete(key);
      countHome(homes, file, entries.get(key));
    } else if (needs(text)) missing.push([text, file]);
  }
  for (const [text, file] of missing) {
    faults.push(`${file}  no ${language} for "${text}": add it to ${homeOf(homes, file) ?? 'a new file'}`);
  }
  for (const [key, file] of unused) faults.push(`${file}  nothing uses "${key}"`);
}

function countHome(homes, file, catalogue) {
  for (const folder of foldersOf(file)) {
    const counts = homes.get(folder) ?? new Map();
    homes.set(folder, counts.set(catalogue, (counts.get(catalogue) ?? 0) + 1));
  }
}

/** The file with most of the texts beside this one, or else of the nearest folder above that has any. */
function homeOf(homes, file) {
  const counts =
    foldersOf(file)
      .map((folder) => homes.get(folder))
      .find(Boolean) ?? [];
  return [...counts].sort(([, a], [, b]) => b - a)[0]?.[0];
}

/** The folders that a file lies in, the nearest first. */
function foldersOf(file) {
  const folder = posix.dirname(file);
  return folder === '.' ? [] : [folder, ...foldersOf(folder)];
}

/** Each French text of a language with the file that translates it. */
function readCatalogue(language) {
  const entries = new Map();
  const folder = `${SCREENS}/language/${language}`;
  for (const name of readdirSync(join(ROOT, folder)).filter((one) => one.endsWith('.json'))) {
    const file = `${folder}/${name}`;
    for (const [key, translation] of Object.entries(JSON.parse(readFileSync(join(ROOT, file), 'utf8')))) {
      if (entries.has(key)) faults.push(`${file}  "${key}" also stands in ${entries.get(key)}`);
      if (translation === '') faults.push(`${file}  empty translation of "${key}"`);
      if (placesIn(key) !== placesIn(translation)) faults.push(`${file}  other {places} than "${key}"`);
      entries.set(key, file);
    }
  }
  return entries;
}

/** The same names equally often; their order is the language's own. */
function placesIn(text) {
  return (text.match(/\{[^{}]*\}/g) ?? []).sort().join();
}

function list(title, lines) {
  console.log(`\n${title}: ${lines.length}`);
  for (const line of lines) console.log(`  ${line}`);
}
