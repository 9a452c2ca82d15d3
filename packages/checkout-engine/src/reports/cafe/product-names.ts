import type { Db } from '../../store/db.ts';
import { tallyIn } from '../stored-figures.ts';

export interface Name {
  nameFr: string;
  nameAr: string | null;
}

/** When a line was sold, as a text that sorts. A returned line has none. */
export function soldAt(date: string, postedAt: string): string {
  return `${date}|${postedAt}`;
}

/** Before every sale. Days are read in their order, so of the returns the last one read is the latest. */
export const RETURNED = '';

/** Things are renamed. A report calls each as its latest sale did, and only without a sale as a return did. */
export class LatestLabels<Label> {
  private readonly kept = new Map<string, { at: string; label: Label }>();

  note(id: string, at: string, label: Label): void {
    if (at >= (this.kept.get(id)?.at ?? RETURNED)) this.kept.set(id, { at, label });
  }

  of(id: string): Label | undefined {
    return this.kept.get(id)?.label;
  }
}

const PRODUCT = `SELECT name_fr AS nameFr, name_ar AS nameAr, unit FROM product
  WHERE product_id = ? AND +tenant_id = ?`;

type Entry = Name & { unit: string | null };

/** The catalogue is asked once for each product that a report meets, and never read whole. */
export class ProductNames {
  private readonly db: Db;
  private readonly tenantId: string;
  private readonly asSold = new LatestLabels<Name>();
  private readonly catalogue = new Map<string, Entry>();

  constructor({ db, tenantId }: { db: Db; tenantId: string }) {
    this.db = db;
    this.tenantId = tenantId;
  }

  note(line: { productId: string; nameFr: string | null; nameAr: string | null }, at: string): void {
    if (line.nameFr) this.asSold.note(line.productId, at, { nameFr: line.nameFr, nameAr: line.nameAr });
  }

  nameOf(productId: string): Name {
    const { nameFr, nameAr } = this.asSold.of(productId) ?? this.entryOf(productId);
    return { nameFr, nameAr };
  }

  isSoldByThePiece(productId: string): boolean {
    return this.entryOf(productId).unit === 'piece';
  }

  private entryOf(productId: string): Entry {
    return tallyIn(
      this.catalogue,
      productId,
      () =>
        this.db.get<Entry>(PRODUCT, productId, this.tenantId) ?? {
          nameFr: productId,
          nameAr: null,
          unit: null,
        },
    );
  }
}
