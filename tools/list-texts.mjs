// Lists the texts that the browser applications show, and what each language lacks of them.
//
//   node tools/list-texts.mjs             what is missing, by source file
//   node tools/list-texts.mjs --unused    also the translations that no screen asks for
//   node tools/list-texts.mjs --raw       also words that are drawn without being translated
//
// It fails on what no translator could ever find or tell apart: a text joined from pieces, a text translated twice.
import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { parseSync, Visitor } from 'vite';

const SOURCE = fileURLToPath(new URL('../till-web/src/', import.meta.url));
const LANGUAGES = ['english', 'arabic'];
const TRANSLATING = new Set(['translate', 'translateRich', 'translateWithBrand', 'markTranslatable']);
/** Attributes whose words people see or hear. */
const SPOKEN = new Set(['label', 'title', 'sub', 'hint', 'placeholder', 'alt', 'aria-label']);
const WORD = /\p{L}{2,}/u;

const options = new Set(process.argv.slice(2));
const faults = [];
const raw = [];
/** Each text with the files that use it. */
const used = new Map();

for (const file of readdirSync(SOURCE, { recursive: true })) {
  if (!/\.tsx?$/.test(file) || /\.(test|generated)\.tsx?$/.test(file)) continue;
  readSource(file, readFileSync(SOURCE + file, 'utf8'));
}

const catalogues = new Map(LANGUAGES.map((language) => [language, readCatalogue(language)]));
report();
process.exitCode = faults.length > 0 ? 1 : 0;

function readSource(file, code) {
  const lineAt = (offset) => code.slice(0, offset).split('\n').length;
  const { program, errors } = parseSync(file, code);
  if (errors.length > 0) throw new Error(`${file}: ${errors[0].message}`);

  new Visitor({
    CallExpression(call) {
      const [argument] = call.arguments;
      if (call.callee.type !== 'Identifier' || !TRANSLATING.has(call.callee.name) || !argument) return;
      for (const text of textsOf(argument, `${file}:${lineAt(argument.start)}`)) {
        used.set(text, (used.get(text) ?? new Set()).add(file));
      }
    },
    JSXText({ value, start }) {
      if (WORD.test(value)) raw.push(`${file}:${lineAt(start)}  ${value.trim()}`);
    },
    JSXAttribute({ name, value }) {
      if (!SPOKEN.has(name.name) || value?.type !== 'Literal' || !WORD.test(value.value)) return;
      raw.push(`${file}:${lineAt(value.start)}  ${value.value}`);
    },
  }).visit(program);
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

function readCatalogue(language) {
  const texts = new Map();
  const folder = `${SOURCE}language/${language}/`;
  for (const file of readdirSync(folder).filter((name) => name.endsWith('.json'))) {
    for (const key of Object.keys(JSON.parse(readFileSync(folder + file, 'utf8')))) {
      const other = texts.get(key);
      if (other) faults.push(`${language}: "${key}" stands in ${other} and in ${file}`);
      texts.set(key, file);
    }
  }
  return texts;
}

function report() {
  console.log(`${used.size} texts in use`);
  for (const [language, texts] of catalogues) {
    const missing = [...used.keys()].filter((text) => !texts.has(text) && !texts.has(withoutPrefix(text)));
    console.log(`\n${language}: ${missing.length} missing`);
    for (const [file, lacking] of byFirstUse(missing)) {
      console.log(`  ${file}`);
      for (const text of lacking) console.log(`    ${text}`);
    }
    if (options.has('--unused'))
      list(
        `${language}: asked for by no screen`,
        [...texts.keys()].filter((key) => !used.has(key)),
      );
  }
  if (options.has('--raw')) list('Drawn without being translated', raw);
  if (faults.length > 0) list('Faults', faults);
}

function byFirstUse(texts) {
  const groups = new Map();
  for (const text of texts) {
    const [file] = used.get(text);
    groups.set(file, [...(groups.get(file) ?? []), text]);
  }
  return [...groups].sort();
}

function withoutPrefix(text) {
  return text.replace(/^[a-z-]+::/, '');
}

function list(title, lines) {
  console.log(`\n${title}: ${lines.length}`);
  for (const line of lines) console.log(`  ${line}`);
}
