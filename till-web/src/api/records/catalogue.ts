import type { Answer, Item } from '../routes.ts';

export type Product = Omit<StockedProduct, 'onHand'>;
export type ProductUnit = Product['unit'];
export type SerialKind = NonNullable<Product['serialTracking']>;

/** All of the catalogue, under a version by which to ask later what has changed since. */
export type CatalogueAnswer = Exclude<Answer<'GET /api/catalogue'>, CatalogueChange>;
/** The answer when little has changed: the stock that moved, and the products that were edited. */
export type CatalogueChange = Extract<Answer<'GET /api/catalogue'>, { stock: unknown }>;
export type Catalogue = Omit<CatalogueAnswer, 'version'>;
export type StockedProduct = Item<Catalogue['products']>;
export type Category = Item<Catalogue['categories']>;
export type TaxCategory = Item<Catalogue['taxCategories']>;
export type ProductFamily = Item<Answer<'GET /api/families'>['families']>;

export type ScanResult = Answer<'GET /api/scan'>;
export type BarcodeProfile = Item<Answer<'GET /api/barcode-profiles'>>;

export type ImportPreview = Answer<'POST /api/catalogue/import/preview'>;
export type ImportRow = Item<ImportPreview['rows']>;
