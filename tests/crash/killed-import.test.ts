import { setTimeout as pause } from 'node:timers/promises';
import { everyRow } from '@kavru/tests/support/rows';
import { expect, it } from 'vitest';
import { startScriptedCloud } from '../support/cloud/scripted-cloud.ts';
import { setUpTill } from './till-to-kill.ts';

const ROWS = 1000;
const fileOf = (header: string, line: (row: number) => string): string =>
  [header, ...Array.from({ length: ROWS }, (_, row) => line(row))].join('\n');

const IMPORTS = [
  {
    area: 'migrations',
    table: 'customer',
    csvText: fileOf('nom;tel;solde', (row) => `Client ${row};0612345678;10`),
  },
  {
    area: 'sales-imports',
    table: 'imported_sale_line',
    csvText: fileOf('date;produit;qte;prix;tva', (row) => `1/1/2025;Article ${row};1;10;20`),
  },
];

/** Minutes of counting when half of the rows are written: the till is sure to die in the middle. */
const standStill = (
  table: string,
) => `CREATE TRIGGER stand_still AFTER INSERT ON ${table} WHEN NEW.rowid = ${ROWS / 2}
  BEGIN
    SELECT count(*) FROM (WITH RECURSIVE n (i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 1e9) SELECT i FROM n);
  END`;

it.each(IMPORTS)(
  'keeps nothing of $area killed half-way, and posts the draft afterwards',
  async ({ area, table, csvText }) => {
    const till = await setUpTill(await startScriptedCloud());
    const books = () =>
      till.withData(({ db }) => ({
        rows: Object.entries(everyRow(db)).filter(([name]) =>
          /^(customer(?!_sync_backfill)|migration|sales_import|imported)/.test(name),
        ),
        told: db.all("SELECT 1 FROM outbox WHERE event_type LIKE 'customer.%'"),
        audited: db.all("SELECT action FROM audit_event WHERE action LIKE '%.posted'"),
      }));
    await till.withData(({ db }) => db.exec(standStill(table)));
    await till.start();
    const file = { kind: 'customers', csvText, phonesConsented: true };
    const { batchId } = await till.ask<{ batchId: string }>(`POST /api/${area}/preview`, file);
    await till.kill();
    const before = await books();

    await till.start();
    const post = () => till.ask(`POST /api/${area}/${batchId}/post`, {});
    const killed = expect(post()).rejects.toThrow('fetch failed');
    await pause(1000);
    await till.kill();
    await killed;
    expect(await books()).toEqual(before);

    await till.withData(({ db }) => db.exec('DROP TRIGGER stand_still'));
    await till.start();
    expect(await post()).toMatchObject({ status: 'posted', validCount: ROWS, reconciliation: { ok: true } });
  },
  60_000,
);
