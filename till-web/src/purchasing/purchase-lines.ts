import type { Product } from '../api/records/catalogue.ts';
import { newUuid } from '../base/new-uuid.ts';
import { translate } from '../language/translate.ts';
import { parseSerialEntry } from '../serials/serial-list-field.tsx';
import {
  type PacksByProduct,
  type PurchasePack,
  packEntryToReceipt,
  packsForProduct,
} from '../stock/entries/pack-fields.tsx';
import { InputProblem } from '../ui/sending/input-problem.ts';
import { costToSend, invalidCost, productToSend, quantityToSend } from './typed-goods.ts';

/** What is typed about one product. With a pack, quantity and cost are the count of packs and the price of one. */
export interface TypedGoods {
  productId: string;
  /** Empty for the product's own unit. */
  packId: string;
  quantity: string;
  cost: string;
  /** The numbers of units that come in, one a line. */
  serialText: string;
  /** The numbers of units that leave. */
  serialPick: readonly string[];
}

export type PurchaseLine = TypedGoods & { key: string };

/** How a document reads its lines. */
export interface LineRules<Offered = Pick<Product, 'productId' | 'unit' | 'serialTracking'>> {
  products: readonly Offered[];
  packs?: PacksByProduct | undefined;
  costRequired?: boolean;
  /** Whether units with serial numbers come in or leave. An order only counts them. */
  serialMode?: 'in' | 'out';
}

export interface Goods {
  productId: string;
  quantity: string;
  unitCost: string | null;
  serials?: readonly string[];
}

/** What belongs to one product, and goes when another is chosen. */
export const NO_PRODUCT = { productId: '', packId: '', serialText: '', serialPick: [] } as const;

export function emptyPurchaseLine(): PurchaseLine {
  return { ...NO_PRODUCT, key: newUuid(), quantity: '', cost: '' };
}

/** How the goods of a line are counted: by their serial numbers, in a pack, or else in their own unit. */
export function countingOf(line: TypedGoods, { products, packs, serialMode }: LineRules) {
  const product = products.find(({ productId }) => productId === line.productId);
  const serialKind = (serialMode && product?.serialTracking) || null;
  const offeredPacks = serialKind ? [] : packsForProduct(packs, product);
  const pack: PurchasePack | undefined = offeredPacks.find(({ packId }) => packId === line.packId);
  return { unit: product?.unit, serialKind, offeredPacks, pack };
}

/** The numbers of a line that is counted by them. */
function serialsOf(line: TypedGoods, rules: LineRules): readonly string[] | undefined {
  const { serialKind } = countingOf(line, rules);
  if (!serialKind) return undefined;
  const entry =
    rules.serialMode === 'in' ? parseSerialEntry(line.serialText, serialKind) : { serials: line.serialPick };
  if ('error' in entry) throw new InputProblem(entry.error);
  if (entry.serials.length > 0) return entry.serials;
  throw new InputProblem(
    translate('Indiquez le numéro de chaque article (produit suivi par numéro de série).'),
  );
}

/** A line in the product's own unit. Throws an `InputProblem` for the first thing that is wrong with it. */
export function goodsOf(line: TypedGoods, rules: LineRules): Goods {
  const productId = productToSend(line.productId);
  const serials = serialsOf(line, rules);
  const { pack } = countingOf(line, rules);
  const amounts = pack
    ? packEntryToReceipt(pack, line.quantity, line.cost)
    : {
        quantity: serials ? String(serials.length) : quantityToSend(line.quantity),
        unitCost: costToSend(line.cost),
      };
  if ('error' in amounts) throw new InputProblem(amounts.error);
  if (rules.costRequired && amounts.unitCost === null) throw invalidCost();
  return { productId, ...amounts, ...(serials && { serials }) };
}

/** All lines of a document. What is wrong with serial numbers is said first, wherever they stand. */
export function goodsOfLines(lines: readonly TypedGoods[], rules: LineRules): Goods[] {
  if (lines.length === 0) throw new InputProblem(translate('Ajoutez au moins une ligne.'));
  for (const line of lines) serialsOf(line, rules);
  return lines.map((line) => goodsOf(line, rules));
}
