import { ICE, isValidIdentity } from '@kavru/domain/country-packs';
import type { FirstDayFacts } from './shop-facts.ts';

const FIRST_DAY_MIN_PRODUCTS = 5;

/** The six things that a shop has done when it is really under way. Each is ticked by what the till observes. */
export function computeFirstDay(facts: FirstDayFacts, completedAt: string | null) {
  const { active, own, importPosted, onPlaceholderRate, onUnknownRate } = facts.products;
  const steps = [
    identityStep(facts),
    {
      id: 'products',
      done: own >= FIRST_DAY_MIN_PRODUCTS || importPosted,
      own,
      min: FIRST_DAY_MIN_PRODUCTS,
      imported: importPosted,
    },
    {
      id: 'taxes',
      done: active > 0 && onPlaceholderRate === 0 && onUnknownRate === 0,
      active,
      onPlaceholderRate,
      onUnknownRate,
    },
    printerStep(facts),
    { id: 'sale', done: facts.sales > 0, count: facts.sales },
    { id: 'close', done: facts.closedShifts > 0, count: facts.closedShifts },
  ] as const;
  const done = steps.filter((step) => step.done).length;
  return {
    /** A text would tell the screens why this till has no checklist. Every till has one. */
    hidden: null as string | null,
    steps,
    optional: [{ id: 'staff', done: facts.activeStaff > 1, active: facts.activeStaff }] as const,
    done,
    total: steps.length as number,
    complete: completedAt !== null || done === steps.length,
    completedAt,
  };
}

interface IdentityStep {
  id: 'identity';
  done: boolean;
  missing: string[];
  iceInvalid: boolean;
  /** These two only outside Morocco: the registration numbers asked for, and those of a wrong form. */
  ids?: string[];
  invalid?: string[];
}

function identityStep({ header, documents, sellerIds }: FirstDayFacts): IdentityStep {
  const required = sellerIds
    ? Object.fromEntries(sellerIds.map(({ key, value }) => [key, value]))
    : { ice: header.ice, taxId: header.taxId, rc: documents.rc };
  const missing = Object.entries({ address: header.address, ...required })
    .filter(([, value]) => compact(value) === '')
    .map(([key]) => key);
  if (!sellerIds) {
    const iceInvalid = !missing.includes('ice') && !isValidIdentity(ICE, compact(header.ice));
    return { id: 'identity', done: missing.length === 0 && !iceInvalid, missing, iceInvalid };
  }
  const invalid = sellerIds
    .filter(({ key }) => !missing.includes(key))
    .filter(({ value, pattern }) => !pattern.test(compact(value)) && !pattern.test(value?.trim() ?? ''))
    .map(({ key }) => key);
  const done = missing.length === 0 && invalid.length === 0;
  return { id: 'identity', done, missing, iceInvalid: false, ids: sellerIds.map(({ key }) => key), invalid };
}

function compact(text: string | null): string {
  return text?.replace(/\s/g, '') ?? '';
}

function printerStep(facts: FirstDayFacts) {
  const how = printerState(facts);
  const done = how !== 'untested' && how !== 'none';
  return { id: 'printer', done, how, host: facts.printer.host, noPrinter: facts.noPrinter } as const;
}

function printerState({ printer, noPrinter }: FirstDayFacts) {
  if (printer.host && printer.testedHere) return 'tested';
  if (printer.host && printer.receiptPrinted) return 'printed';
  if (noPrinter) return 'no_printer';
  return printer.host ? 'untested' : 'none';
}
