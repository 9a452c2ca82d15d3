/*
 * Runs the catalogue checker as a process of its own on small made-up source trees and judges it
 * by exit code and printed lines. Each test lays its changes over one shared set of files that has
 * no faults, so a reported fault comes from the change. Every run writes a fresh folder, and the
 * shared set is never altered.
 */
import { spawnSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, it, onTestFinished } from 'vitest';

const TOOL = fileURLToPath(new URL('list-texts.mjs', import.meta.url));
const PAGE = 'till-web/src/new-page.tsx';
const ARABIC = 'till-web/src/language/arabic/all.json';
const MORE_ENGLISH = 'till-web/src/language/english/more.json';

/**
 * Small, but it meets the special cases: `nav::Gestion` is found as `Gestion`, `Remarque` and the
 * permission need no Arabic, and `Vu` belongs to the tablets, so no catalogue holds it.
 */
const SOUND = {
  'till-web/src/page.tsx': `translate('nav::Gestion'); translate('{p} ou {p}'); translate('Remarque');`,
  'till-web/src/kitchen-screen/texts.ts': `markTranslatable('Vu');`,
  'packages/checkout-engine/src/imports/rows.ts': `check('produits', 1, 1);`,
  'packages/domain/src/staff/permission-catalogue.ts': `const labels = { backup: { fr: 'Sauvegardes', ar: 'نسخ' } };`,
  'till-web/src/language/english/all.json': JSON.stringify({
    Gestion: 'Manage',
    '{p} ou {p}': '{p} or {p}',
    Remarque: 'Remark',
    produits: 'products',
    Sauvegardes: 'Backups',
  }),
  [ARABIC]: JSON.stringify({ Gestion: 'التسيير', '{p} ou {p}': '{p} أو {p}', produits: 'المنتجات' }),
};

/**
 * A change with the path of a sound file replaces that file whole; any other path adds one.
 */
function checkWith(changes: Record<string, string>) {
  const root = mkdtempSync(join(tmpdir(), 'texts-'));
  onTestFinished(() => rmSync(root, { recursive: true }));
  for (const [file, content] of Object.entries({ ...SOUND, ...changes })) {
    mkdirSync(dirname(join(root, file)), { recursive: true });
    writeFileSync(join(root, file), content);
  }
  return spawnSync(process.execPath, [TOOL, root, '--raw'], { encoding: 'utf8' });
}

// Only `Oublié` is listed: the first paragraph is marked French, and `80 mm` has no word left once
// the unit is removed. Raw words don't make the run fail.
it('passes whole catalogues, and names the words that were never handed to them', () => {
  const { status, stdout } = checkWith({ [PAGE]: '<><p lang="fr">ANNULÉ</p><p>80 mm</p><p>Oublié</p></>' });
  expect(status).toBe(0);
  expect(stdout).toContain(`translated: 1\n  ${PAGE}:1  Oublié`);
});

// `counts` has no translated text, so its parent `stock` decides: two texts in more.json against
// one in all.json. Counted over the whole of `till-web/src`, all.json would win.
it('says where a missing translation belongs: with those of its neighbours', () => {
  const { stdout } = checkWith({
    [MORE_ENGLISH]: '{ "Rayon": "Aisle", "Étagère": "Shelf" }',
    'till-web/src/stock/shelves.tsx': `translate('Rayon'); translate('Étagère'); translate('Gestion');`,
    'till-web/src/stock/counts/shelf.tsx': `translate('Neuf');`,
  });
  expect(stdout).toContain(`no english for "Neuf": add it to ${MORE_ENGLISH}`);
});

it.each([
  ['no english for "Neuf"', { [PAGE]: `translate(sold ? 'Gestion' : 'Neuf');` }],
  ['no arabic for "produits"', { [ARABIC]: SOUND[ARABIC].replace('"produits"', '"Produits"') }],
  ['no english for "perm::Sauvegardes"', { 'till-web/src/language/english/all.json': '{}' }],
  ['other {places} than "{p} ou {p}"', { [ARABIC]: SOUND[ARABIC].replace('{p} أو {p}', '{p}') }],
  ['empty translation of "Gestion"', { [ARABIC]: SOUND[ARABIC].replace('التسيير', '') }],
  ['nothing uses "Vu"', { [MORE_ENGLISH]: '{ "Vu": "Seen" }' }],
  ['"Gestion" also stands in', { [MORE_ENGLISH]: '{ "Gestion": "Management" }' }],
  ['joined from pieces', { [PAGE]: `translate('Caisse ' + name);` }],
])('fails with: %s', (fault, changes) => {
  const { status, stdout } = checkWith(changes);
  expect(stdout).toContain(fault);
  expect(status).toBe(1);
});
