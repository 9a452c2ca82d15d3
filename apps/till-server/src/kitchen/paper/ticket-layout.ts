import type { TicketLine } from '@kavru/checkout-engine/kitchen/tickets/ticket-record';
import { KITCHEN_FALLBACK_NOTES } from '@kavru/domain/cafe/kitchen-fallback';
import type { PaperWidth } from '../../printing/bytes/text-layout.ts';
import { checkHeader, KitchenPage, modeAndLabel } from './page.ts';
import type { KitchenTicketData } from './ticket-data.ts';

export function kitchenTicketToEscPos(
  data: KitchenTicketData,
  { paperWidth, beep }: { paperWidth: PaperWidth; beep?: boolean },
): Uint8Array {
  const page = new KitchenPage(paperWidth, { beep });
  page.printer.align('center');
  page.stationTitle(data.stationLabel);
  printMarks(page, data);
  printHead(page, data);
  page.printer.align('left');
  page.rule();

  if (data.kind === 'new') {
    inCourses(
      page,
      data,
      data.lines,
      (line) => line,
      (line, isHeld) => page.item(line, { emphasis: !isHeld }),
    );
    page.rule();
  } else {
    // Without any, the head has the news: the dishes are to be packed, or no longer.
    if (data.diff.length > 0) {
      printChanges(page, data);
      page.rule();
    }
    if (data.kind === 'modified') printWholeOrder(page, data);
    else printCancellation(page);
  }
  return page.end();
}

/** They come first: a cook who takes a reprint for a new order makes it twice. */
function printMarks(page: KitchenPage, data: KitchenTicketData): void {
  const { fallbackFromLabel, reroutedFromLabel, printedAtLabel, screenFallback, tillPrefix } = data;
  if (data.copy === 'duplicate') page.banner('*** REIMPRESSION ***');
  if (fallbackFromLabel) page.text(`(depuis ${fallbackFromLabel})`);
  if (data.lateCreatedAt) page.banner(`*** EN RETARD — créé ${data.lateCreatedAt} ***`);

  const note = screenFallback && KITCHEN_FALLBACK_NOTES[screenFallback];
  if (tillPrefix) page.banner(`*** ÉCRAN HORS LIGNE — CAISSE ${tillPrefix} ***`);
  else if (note?.banner) page.banner(note.text);
  else if (note) page.text(note.text);

  const place = printedAtLabel ? `au poste ${printedAtLabel}` : 'à la caisse';
  if (reroutedFromLabel) page.text(`(imprimé ${place} — poste ${reroutedFromLabel})`);
  else if (printedAtLabel && fallbackFromLabel) page.text(`(imprimé ${place})`);
}

function printHead(page: KitchenPage, data: KitchenTicketData): void {
  if (data.kind !== 'new') {
    page.printer.invert(true).bold(true);
    page.fitted(
      data.kind === 'modified' ? `>>> MODIFIÉ (rév. ${data.revision}) <<<` : '>>> ANNULÉ <<<',
      2,
      2,
    );
    page.printer.invert(false).bold(false);
  }
  page.printer.bold(true);
  page.orderNumber(data);
  page.fitted(data.restaurant ? checkHeader(data.restaurant) : modeAndLabel(data), 2, 1);
  page.printer.bold(false);
  page.text([data.time, data.date, data.registerName, data.staffName].filter(Boolean).join('  '));
}

function printChanges(page: KitchenPage, data: KitchenTicketData): void {
  inCourses(
    page,
    data,
    data.diff,
    ({ line }) => line,
    ({ sign, quantity, line }) => page.item(line, { prefix: `${sign} `, quantity, emphasis: true }),
  );
  const voidReason = data.restaurant?.voidReason;
  if (voidReason && data.diff.some(({ sign }) => sign === '-'))
    page.indented(`Motif : ${voidReason}`, '', '  ');
}

function printWholeOrder(page: KitchenPage, data: KitchenTicketData): void {
  page.printer.bold(true).line('COMMANDE COMPLÈTE :').bold(false);
  if (data.lines.length === 0) page.text('(plus rien pour ce poste)');
  inCourses(
    page,
    data,
    data.lines,
    (line) => line,
    (line) => page.item(line, { emphasis: false }),
  );
  page.rule();
}

function printCancellation(page: KitchenPage): void {
  page.printer.align('center').bold(true);
  page.fitted('COMMANDE ANNULÉE —', 2, 2);
  page.fitted('NE PAS PRÉPARER', 2, 2);
  page.printer.bold(false).align('left');
}

/** Only the lines of a table have a course, so those of a counter order come out as they are. */
function inCourses<Item>(
  page: KitchenPage,
  { restaurant }: KitchenTicketData,
  items: readonly Item[],
  lineOf: (item: Item) => TicketLine,
  emit: (item: Item, isHeld: boolean) => void,
): void {
  page.byCourse(items, lineOf, restaurant?.held ?? [], emit);
}
