/** What a column of the merchant's file can mean. */
export interface ImportField<Name extends string = string> {
  field: Name;
  required: boolean;
  /** The titles that such a column goes by, the likeliest first. */
  synonyms: readonly string[];
}

function required<Name extends string>(field: Name, ...synonyms: string[]): ImportField<Name> {
  return { field, required: true, synonyms };
}

function optional<Name extends string>(field: Name, ...synonyms: string[]): ImportField<Name> {
  return { field, required: false, synonyms };
}

const PHONE = ['telephone', 'téléphone', 'tel', 'tél', 'phone', 'gsm'];

// biome-ignore format: a table reads best with one field to a line
export const MIGRATION_FIELDS = {
  customers: [
    required('displayName', 'nom', 'name', 'client', 'nom client', 'displayname', 'raison sociale'),
    optional('phone', ...PHONE, 'mobile'),
    optional('openingBalance', 'solde', 'solde initial', 'solde du', 'dû', 'du', 'reste', 'credit', 'crédit',
      'balance', 'openingbalance'),
    optional('creditCeiling', 'plafond', 'plafond credit', 'plafond crédit', 'ceiling', 'creditceiling'),
  ],
  suppliers: [
    required('displayName', 'nom', 'name', 'fournisseur', 'displayname', 'raison sociale'),
    optional('phone', ...PHONE),
    optional('openingBalance', 'solde', 'solde initial', 'a payer', 'à payer', 'dette', 'balance', 'openingbalance'),
  ],
  stock: [
    required('sku', 'sku', 'code', 'reference', 'référence', 'ref', 'réf'),
    required('quantity', 'quantite', 'quantité', 'qte', 'qté', 'qty', 'quantity', 'stock'),
    optional('unitCost', 'cout', 'coût', 'cout unitaire', 'coût unitaire', 'prix achat', "prix d'achat", 'unitcost',
      'cost'),
  ],
} as const;

export type MigrationKind = keyof typeof MIGRATION_FIELDS;
export type MigrationField<Kind extends MigrationKind> = (typeof MIGRATION_FIELDS)[Kind][number]['field'];

// biome-ignore format: a table reads best with one field to a line
export const SALES_IMPORT_FIELDS = [
  required('saleDate', 'date', 'date vente', 'date de vente', 'date ticket', 'jour', 'saledate'),
  optional('reference', 'ticket', 'n ticket', 'no ticket', 'num ticket', 'numero ticket', 'n de ticket',
    'numero de ticket', 'recu', 'n recu', 'facture', 'n facture', 'piece', 'receipt'),
  optional('sku', 'sku', 'code', 'code article', 'code produit', 'reference', 'ref', 'reference article'),
  optional('productName', 'produit', 'article', 'designation', 'libelle', 'nom produit', 'nom article', 'productname'),
  required('quantity', 'quantite', 'qte', 'qty', 'quantity'),
  required('unitPrice', 'prix', 'prix unitaire', 'prix ttc', 'prix unitaire ttc', 'pu', 'pu ttc', 'unitprice'),
  // Beside a rate, « TVA » is the amount.
  required('vatRate', 'taux tva', 'taux de tva', 'taux', 'tva', 'vat', 'vatrate'),
  optional('paymentMethod', 'paiement', 'mode de paiement', 'mode paiement', 'reglement', 'mode de reglement',
    'payment', 'paymentmethod'),
  optional('customer', 'client', 'nom client', 'customer'),
] as const;

export type SalesImportField = (typeof SALES_IMPORT_FIELDS)[number]['field'];
