import type { Comparison } from './comparison.ts';

// Each figure is one line, printed as soon as it is known.

const NAME_WIDTH = 72;

/** The names of the figures that missed their target so far. */
export const missed: string[] = [];

export function printFigure(name: string, measured: string, remark = ''): void {
  console.log(`  ${name.padEnd(NAME_WIDTH)}${measured.padStart(9)}   ${remark}`.trimEnd());
}

function verdict(name: string, value: number, target: number, unit: string): string {
  if (value > target) missed.push(name);
  return `${value > target ? 'OVER   ' : 'at most'} ${target} ${unit}`.padEnd(16);
}

export function printRatio(name: string, comparison: Comparison, target?: number, remark = ''): void {
  const { ratio, subjectMs, yardstickMs } = comparison;
  const judged = target === undefined ? ''.padEnd(16) : verdict(name, ratio, target, '×');
  const times = `${subjectMs.toFixed(2)} ms / ${yardstickMs.toFixed(2)} ms`;
  printFigure(name, `${ratio.toFixed(ratio < 20 ? 2 : 0)} ×`, `${judged}${times}  ${remark}`);
}

/** Of many comparisons with one target: all that miss it, and the worst of the others. */
export function printWorst(compared: readonly Named[], target: number): void {
  const worstFirst = compared.toSorted((a, b) => b.ratio - a.ratio);
  const over = worstFirst.filter(({ ratio }) => ratio > target).length;
  const shown = process.env.BENCH_ALL ? worstFirst : worstFirst.slice(0, over + 1);
  for (const one of shown) printRatio(one.name, one, target, one.remark);
  if (shown.length < compared.length) console.log(`  and ${compared.length - shown.length} that do better`);
}

export interface Named extends Comparison {
  name: string;
  remark?: string;
}

export function printSize(name: string, bytes: number, targetKb?: number): void {
  const kb = Math.ceil(bytes / 1000);
  printFigure(name, `${kb} kB`, targetKb === undefined ? '' : verdict(name, kb, targetKb, 'kB'));
}

export const seconds = (ms: number): string => `${(ms / 1000).toFixed(2)} s`;
export const megabytes = (bytes: number): string => `${Math.round(bytes / 1e6)} MB`;
export const count = (n: number): string => n.toLocaleString('en');
