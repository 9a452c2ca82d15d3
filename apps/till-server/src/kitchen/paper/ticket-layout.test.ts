import type { TicketContent, TicketLine } from '@kavru/checkout-engine/kitchen/tickets/ticket-record';
import { printedLines } from '@kavru/tests/support/printed-text';
import { expect, it } from 'vitest';
import { layoutLine } from '../../printing/bytes/arabic/line-order.ts';
import { DEFAULT_KITCHEN_SETTINGS } from '../../printing/settings/kitchen-settings.ts';
import { buildOrderSlipData, orderSlipToEscPos } from './order-slip.ts';
import { checkHeader } from './page.ts';
import { buildKitchenTicketData, type TicketOptions } from './ticket-data.ts';
import { kitchenTicketToEscPos } from './ticket-layout.ts';

const RULE = '-'.repeat(32);
const CREATED_AT = '2026-01-15T12:05:00.000Z';
const ORDER = { orderId: 'o', orderNumber: 7, orderPrefix: 'T2' };
const TABLE = { table: '4', covers: 3, server: 'Salma', held: [2] };

function line(nameFr: string, more: Partial<TicketLine> = {}): TicketLine {
  const ids = { cafeLineId: nameFr, productId: nameFr };
  return {
    ...ids,
    nameFr,
    nameAr: null,
    quantity: '1.500',
    modifiers: [],
    kitchenNote: null,
    combo: null,
    ...more,
  };
}

function narrowTicket(
  kind: 'new' | 'modified',
  content: Partial<TicketContent>,
  options?: Partial<TicketOptions>,
) {
  const lines: TicketContent = { mode: 'sur_place', label: null, diff: [], lines: [], ...content };
  const ticket = {
    ticketId: 't',
    orderId: 'o',
    station: 'cuisine',
    kind,
    revision: 2,
    createdAt: CREATED_AT,
    lines,
  };
  const data = buildKitchenTicketData(ticket, ORDER, DEFAULT_KITCHEN_SETTINGS, {
    copy: 'original',
    timeZone: 'UTC',
    ...options,
  });
  return printedLines(kitchenTicketToEscPos(data, { paperWidth: 58, beep: true }));
}

it('lays a table out course by course, with options by group', () => {
  const option = { groupId: 'g', groupNameFr: 'Sauce', groupNameAr: null, optionId: '', nameAr: null };
  const modifiers = [
    { ...option, nameFr: 'Poivre vert', quantity: 2 },
    { ...option, nameFr: 'Roquefort' },
  ];
  const lines = [
    line('Entrecôte', { course: 2, modifiers, optionsOnly: true }),
    line('Pain', { kitchenNote: 'chaud' }),
  ];
  expect(narrowTicket('new', { lines, restaurant: TABLE }).slice(1)).toEqual([
    ...['N° T2-007', 'TABLE 4 · 3 couv. · Salma', '12:05  15/01/2026', RULE],
    ...['- DIRECT -', '1,5 x PAIN', '    ! chaud'],
    ...['- À SUIVRE : PLATS -', '1,5 x ENTRECÔTE', '    [Options seulement]'],
    ...['    - Sauce : Poivre vert x2,', '      Roquefort', RULE],
  ]);
});

it.each([
  ['طاولة 3', 'TABLE 3 ةلواط - 4 couv. - ىملس'],
  ['3 طاولة', 'TABLE ةلواط 3 - 4 couv. - ىملس'],
  ['طاولة A3', 'TABLE A3 ةلواط - 4 couv. - ىملس'],
  ['T-3', 'TABLE T-3 - 4 couv. - ىملس'],
])('does not take the guests at table "%s" for its number', (table, seen) => {
  const { glyphs } = layoutLine(checkHeader({ table, covers: 4, server: 'سلمى' }));
  expect(glyphs.map((key) => key.replace(/:.$/, '')).join('')).toBe(seen);
});

it('says why a dish is dropped, and where the paper of a lost screen came out', () => {
  const content = {
    diff: [{ sign: '-' as const, quantity: '1', line: line('Pain') }],
    restaurant: { ...TABLE, voidReason: 'Erreur' },
  };
  const marks = { fallbackOf: 'cuisine', printedAt: 'bar', reroutedNeverDelivered: true, tillPrefix: 'T2' };
  const text = narrowTicket('modified', content, { ...marks, screenFallback: 'hub_offline' }).join(' ');
  expect(text).toContain('*** ÉCRAN HORS LIGNE - CAISSE T2 *** (imprimé au poste BAR - poste CUISINE)');
  expect(text).toContain(`- 1 x PAIN Motif : Erreur ${RULE} COMMANDE COMPLÈTE : (plus rien pour ce poste)`);
});

it("asks on a slip for what is payable, in the shop's currency", () => {
  const amounts = { total: '4600', payable: '4100' };
  const data = buildOrderSlipData(ORDER, {
    revision: 2,
    mode: 'emporter',
    label: null,
    createdAt: CREATED_AT,
    lines: [],
    ...amounts,
  });
  const printed = printedLines(orderSlipToEscPos(data, { paperWidth: 58, currency: 'XOF' }));
  expect(printed).toEqual(expect.arrayContaining(['rév. 2', expect.stringMatching(/^À PAYER : 4 100 F/)]));
});
