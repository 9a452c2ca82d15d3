export type ProductUnit = 'piece' | 'kg' | 'litre';

export type SerialKind = 'serial' | 'imei';

export interface Product {
  productId: string;
  sku: string;
  barcode: string | null;
  nameFr: string;
  nameAr: string | null;
  unit: ProductUnit;
  /** What it is sold for here: the outlet's price, else the base price. */
  unitPrice: string;
  basePrice: string;
  outletPrice: string | null;
  listed: boolean;
  taxCategoryId: string;
  active: boolean;
  cartonSize: number | null;
  reorderThreshold: string | null;
  costBasis: string | null;
  categoryName: string | null;
  extraBarcodes: readonly string[];
  scaleCode: string | null;
  /** `null` without a photo on this till. */
  imageHash: string | null;
  quickKeyOrder: number | null;
  trackLots: boolean;
  familyId: string | null;
  variantAttributes: Readonly<Record<string, string>> | null;
  stockMin: string | null;
  stockMax: string | null;
  preferredSupplierId: string | null;
  contentQty: string | null;
  contentUnit: 'kg' | 'L' | null;
  brand?: string;
  unitLabel?: string;
  serialTracking?: SerialKind;
  warrantyMonths?: number;
}

export interface StockedProduct extends Product {
  /** On hand at this outlet, with three decimals. */
  onHand: string;
}

/** Articles that differ only in size, colour or the like, and are sold under one name. */
export interface ProductFamily {
  familyId: string;
  nameFr: string;
  nameAr: string | null;
  /** "Taille", "Couleur": what tells the variants apart, in this order. */
  attributeNames: readonly string[];
}

export interface Category {
  categoryId: string;
  nameFr: string;
  nameAr: string | null;
  sortOrder: number;
  active: boolean;
  productCount: number;
  parentId: string | null;
}

export interface TaxCategory {
  taxCategoryId: string;
  name: string;
  ratePercent: string;
  inclusive: boolean;
  effectiveFrom: string;
  rateByMode?: Readonly<Record<string, string>>;
}

export interface Catalogue {
  taxCategories: readonly TaxCategory[];
  categories: readonly Category[];
  products: readonly StockedProduct[];
}

export interface CatalogueAnswer extends Catalogue {
  /** Names the state of all this, to ask later what has changed since. */
  version: string;
}

/** The answer when nothing but the stock has changed: that of the products that moved. */
export interface StockChange {
  version: string;
  stock: readonly Pick<StockedProduct, 'productId' | 'onHand'>[];
}

/** What a scanned code stands for. */
export type ScanResult =
  | { kind: 'product'; product: Product }
  | {
      kind: 'variable';
      product: Product;
      quantity: string;
      /** `null` on a label that carries a weight. */
      labelPrice: string | null;
      valueKind: 'price' | 'weight';
      profileName: string;
    }
  | { kind: 'serial'; product: Product; serial: string };

export interface BarcodeProfile {
  profileId: string;
  name: string;
  prefix: string;
  itemStart: number;
  itemLength: number;
  valueKind: 'price' | 'weight';
  valueStart: number;
  valueLength: number;
  valueDecimals: number;
  priceCheckDigit: boolean;
  active: boolean;
}

export interface ImportPreview {
  batchId: string;
  rows: readonly ImportRow[];
  validCount: number;
  errorCount: number;
}

/** As it stands in the file; an empty cell is an empty text. */
export interface ImportRow {
  rowNumber: number;
  sku: string;
  nameFr: string;
  unit: string;
  unitPrice: string;
  taxCategory: string;
  cartonSize: string;
  reorderThreshold: string;
  barcode: string;
  category: string;
  barcodes: string;
  scaleCode: string;
  brand?: string;
  unitLabel?: string;
  active: 'true' | 'false' | '';
  willCreate: boolean;
  error: string | null;
}
