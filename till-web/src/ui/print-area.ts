import { type RefObject, useEffect } from 'react';

/** The width of a ticket roll, or a sheet. Labels fill theirs to the edge. */
export type Paper = { rollMm: number } | 'A4' | 'A4 labels';

interface PrintArea {
  element: HTMLElement;
  paper: Paper;
}

const PRINT_SHEET_ID = 'print-sheet';
const ROLL_MARGIN_MM = 2;
const SHEET_MARGIN_MM = 12;
const MM_PER_PIXEL = 25.4 / 96;

export type PaperRef = RefObject<HTMLElement | null>;

/** What can be printed now, in the order of appearance. */
const areas: PrintArea[] = [];

/** The paper whose button was pressed, until the browser has printed it. */
let asked: HTMLElement | null = null;

/**
 * Makes an element what the browser prints, by its button as by the browser's own menu. The menu prints the latest of
 * several alone, and an element around others takes their place. Without any the whole page is printed.
 */
export function usePrintArea(ref: PaperRef, paper: Paper): void {
  const size = typeof paper === 'string' ? paper : paper.rollMm;
  useEffect(() => {
    if (!ref.current) return;
    const area: PrintArea = {
      element: ref.current,
      paper: typeof size === 'string' ? size : { rollMm: size },
    };
    if (areas.length === 0) {
      window.addEventListener('beforeprint', laySheet);
      window.addEventListener('afterprint', endPrinting);
    }
    areas.push(area);
    return () => {
      areas.splice(areas.indexOf(area), 1);
      if (areas.length > 0) return;
      window.removeEventListener('beforeprint', laySheet);
      window.removeEventListener('afterprint', endPrinting);
    };
  }, [ref, size]);
}

/** What a button does that prints: it names its paper, for there may be others on the screen. */
export function printPaper(paper: PaperRef): void {
  asked = paper.current;
  window.print();
}

/** What lies under a dialog is printed only if the dialog has nothing to print itself. */
function areaToPrint(): PrintArea | undefined {
  return (
    areas.find((area) => area.element === asked) ??
    areas.findLast((area) => !area.element.closest('[inert]')) ??
    areas.at(-1)
  );
}

/** Prints a copy at the top of the page: the original may be scrolled, or stand in a dialog that cuts it off. */
function laySheet(): void {
  removeSheet();
  const area = areaToPrint();
  if (!area) return;
  const sheet = document.createElement('div');
  sheet.id = PRINT_SHEET_ID;
  if (typeof area.paper !== 'string') sheet.style.width = `${area.paper.rollMm - 2 * ROLL_MARGIN_MM}mm`;
  sheet.append(area.element.cloneNode(true));
  document.body.append(sheet);

  const page = document.createElement('style');
  page.textContent = `@page { ${pageSize(area.paper, sheet)} }`;
  sheet.append(page);
}

/** A roll has no height of its own, and Chromium drops a page rule that says "auto": the content gives it. */
function pageSize(paper: Paper, sheet: HTMLElement): string {
  if (paper === 'A4') return `size: A4; margin: ${SHEET_MARGIN_MM}mm`;
  if (paper === 'A4 labels') return 'size: A4; margin: 0';
  const heightMm = Math.ceil(sheet.offsetHeight * MM_PER_PIXEL) + 2 * ROLL_MARGIN_MM + 1;
  return `size: ${paper.rollMm}mm ${heightMm}mm; margin: ${ROLL_MARGIN_MM}mm`;
}

function endPrinting(): void {
  asked = null;
  removeSheet();
}

function removeSheet(): void {
  document.getElementById(PRINT_SHEET_ID)?.remove();
}
