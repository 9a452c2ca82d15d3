// Takes the rules of the built-in time zones from this machine's zone database and writes them into the
// source. Run it again after a new release of the database (package tzdata on Debian), and commit the result:
// node tools/read-zone-data.mjs. A release that is only unpacked, not installed, is given by its folder.
import { readFileSync, writeFileSync } from 'node:fs';

const DATABASE = process.argv[2] ?? '/usr/share/zoneinfo';
const TARGET = new URL('../packages/domain/src/time/zone-data.generated.ts', import.meta.url);

const ZONES = [
  'Africa/Casablanca',
  'Africa/El_Aaiun',
  'Africa/Algiers',
  'Africa/Tunis',
  'Africa/Dakar',
  'Africa/Abidjan',
  'Africa/Lagos',
  'Africa/Douala',
  'Europe/Paris',
  'Europe/Madrid',
  'Asia/Kolkata',
  'UTC',
];

const rows = ZONES.map(
  (zone) => `  '${zone}':\n    '${readFileSync(`${DATABASE}/${zone}`).toString('base64')}',\n`,
);

writeFileSync(
  TARGET,
  `// Written by tools/read-zone-data.mjs; do not edit.

/** The compiled rules of each built-in time zone: a TZif file in Base64. */
export const TZIF_BASE64 = {
${rows.join('')}};
`,
);
