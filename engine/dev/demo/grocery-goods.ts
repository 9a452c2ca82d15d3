// What the grocery sells. Prices include the tax and costs do not; they are believable, and no tax advice.

type Article = [
  sku: string,
  nameFr: string,
  nameAr: string,
  price: string,
  cost: string,
  stock: string,
  vatPercent: string,
];

/**
 * Each shelf becomes a category, and its index in `SHELVES` is the sort order. For the products
 * the shelves are flattened into one list, whose index also yields the barcode. Inserting or
 * moving an article therefore shifts the barcodes of those that follow, while adding one at the
 * very end leaves the others as they are.
 */
interface Shelf {
  /**
   * A product names its category by this text and not by an id, so two shelves of the same name
   * could not be told apart by their products.
   */
  nameFr: string;
  nameAr: string;
  /**
   * Amounts are decimal texts and are handed on unchanged. The SKU has to be unique, as baskets
   * and orders find the product by it, and the VAT must be exactly '0', '10' or '20', the rates
   * that exist by then. The stock is what the first delivery brings: AMLOU comes in 14 times at
   * 29.00 and sells at 48.00 with 20 % tax. JBEN with 4 and LESSIVE with 3 start below the reorder
   * threshold of 5, which is why `ON_ORDER` names these two.
   */
  articles: Article[];
}

/** An article whose SKU ends so is weighed. */
export const WEIGHED = '-KG';

/** "PAIN", "TOMATE-KG" and "EAU-1.5L" take the place of a new shop's samples. */
export const SHELVES: Shelf[] = [
  {
    nameFr: 'Épicerie',
    nameAr: 'بقالة',
    articles: [
      ['AMLOU', 'Amlou 250 g', 'أملو 250 غ', '48.00', '29.00', '14', '20'],
      ['COUSCOUS', 'Couscous moyen 1 kg', 'كسكس متوسط 1 كغ', '13.90', '11.20', '46', '0'],
      ['DATTES-KG', 'Dattes Majhoul', 'تمر المجهول', '110.00', '78.00', '16', '0'],
      ['FARINE', 'Farine 5 kg', 'دقيق 5 كغ', '32.00', '27.50', '24', '0'],
      ['HUILE-OLIVE', "Huile d'olive 75 cl", 'زيت الزيتون 75 سل', '69.00', '54.00', '22', '0'],
      ['HUILE', 'Huile de table 1 L', 'زيت المائدة 1 ل', '18.50', '14.60', '48', '10'],
      ['LENTILLES', 'Lentilles 1 kg', 'عدس 1 كغ', '18.00', '13.80', '25', '0'],
      ['MIEL', "Miel d'oranger 500 g", 'عسل الليمون 500 غ', '75.00', '55.00', '9', '0'],
      ['OLIVES-KG', 'Olives vertes', 'زيتون أخضر', '28.00', '17.00', '12.5', '20'],
      ['RAS-EL-HANOUT', 'Ras el hanout 100 g', 'رأس الحانوت 100 غ', '15.00', '8.20', '28', '20'],
      ['RIZ', 'Riz long 1 kg', 'أرز طويل 1 كغ', '17.00', '12.50', '30', '10'],
      ['SARDINES', "Sardines à l'huile", 'سردين بالزيت', '6.50', '4.90', '72', '0'],
      ['SUCRE', 'Pain de sucre 2 kg', 'قالب سكر 2 كغ', '14.00', '11.60', '36', '10'],
      ['THE', 'Thé vert 200 g', 'شاي أخضر 200 غ', '19.50', '12.80', '54', '20'],
    ],
  },
  {
    nameFr: 'Primeur',
    nameAr: 'خضر وفواكه',
    articles: [
      ['BANANE-KG', 'Bananes', 'موز', '14.00', '10.00', '28', '0'],
      ['CAROTTE-KG', 'Carottes', 'جزر', '6.00', '3.80', '32', '0'],
      ['CLEMENTINE-KG', 'Clémentines', 'كليمانتين', '8.00', '5.00', '55', '0'],
      ['MENTHE', 'Menthe, la botte', 'ربطة نعناع', '2.00', '1.00', '45', '0'],
      ['OIGNON-KG', 'Oignons', 'بصل', '6.50', '4.20', '60', '0'],
      ['POMME-TERRE-KG', 'Pommes de terre', 'بطاطس', '5.50', '3.60', '80', '0'],
      ['TOMATE-KG', 'Tomates', 'طماطم', '8.50', '5.50', '42', '0'],
    ],
  },
  {
    nameFr: 'Crèmerie',
    nameAr: 'ألبان',
    articles: [
      ['BEURRE', 'Beurre 200 g', 'زبدة 200 غ', '21.00', '16.80', '18', '0'],
      ['JBEN', 'Jben frais', 'جبن بلدي', '12.00', '7.20', '4', '20'],
      ['LAIT', 'Lait entier 1 L', 'حليب كامل 1 ل', '10.00', '8.60', '72', '0'],
      ['LBEN', 'Lben 1 L', 'لبن 1 ل', '9.00', '7.20', '24', '0'],
      ['OEUFS', 'Œufs, les 12', 'بيض، 12 حبة', '18.00', '14.40', '30', '0'],
      ['YAOURT', 'Yaourt nature', 'ياغورت طبيعي', '2.50', '1.40', '96', '20'],
    ],
  },
  {
    nameFr: 'Boulangerie',
    nameAr: 'مخبزة',
    articles: [
      ['BAGUETTE', 'Baguette', 'باكيط', '1.50', '1.10', '50', '0'],
      ['HARCHA', 'Harcha', 'حرشة', '3.00', '1.80', '24', '0'],
      ['MSEMEN', 'Msemen', 'مسمن', '2.50', '1.50', '40', '0'],
      ['PAIN', 'Pain rond', 'خبز', '1.50', '1.10', '120', '0'],
    ],
  },
  {
    nameFr: 'Boissons',
    nameAr: 'مشروبات',
    articles: [
      ['CAFE', 'Café moulu 250 g', 'قهوة مطحونة 250 غ', '29.00', '19.50', '26', '20'],
      ['EAU-GAZEUSE', 'Eau gazeuse 1 L', 'ماء غازي 1 ل', '8.50', '5.60', '36', '20'],
      ['EAU-1.5L', 'Eau minérale 1,5 L', 'ماء معدني 1.5 ل', '6.00', '3.90', '144', '20'],
      ['JUS', "Jus d'orange 1 L", 'عصير برتقال 1 ل', '15.00', '9.80', '30', '20'],
      ['LIMONADE', 'Limonade 1 L', 'مشروب غازي 1 ل', '9.00', '5.90', '42', '20'],
    ],
  },
  {
    nameFr: 'Maison',
    nameAr: 'لوازم البيت',
    articles: [
      ['JAVEL', 'Eau de Javel 1 L', 'ماء جافيل 1 ل', '7.50', '4.50', '20', '20'],
      ['LESSIVE', 'Lessive 1 kg', 'مسحوق الغسيل 1 كغ', '24.00', '16.00', '3', '20'],
      ['MOUCHOIRS', 'Mouchoirs', 'مناديل ورقية', '9.50', '5.80', '34', '20'],
      ['SAVON-NOIR', 'Savon noir 250 g', 'صابون بلدي 250 غ', '16.00', '8.50', '19', '20'],
      ['VAISSELLE', 'Liquide vaisselle', 'سائل الأواني', '13.00', '8.40', '21', '20'],
    ],
  },
];

/** What was sold before the newcomer came, as quantities by SKU. */
export const MORNING: Record<string, string>[] = [
  { PAIN: '4', LAIT: '2', BEURRE: '1' },
  { MSEMEN: '6', AMLOU: '1', THE: '1', MENTHE: '2' },
  {
    'TOMATE-KG': '2.150',
    'OIGNON-KG': '1.500',
    'POMME-TERRE-KG': '3',
    'HUILE-OLIVE': '1',
    'OLIVES-KG': '0.400',
  },
  { BAGUETTE: '2', SARDINES: '3', LIMONADE: '1' },
  { YAOURT: '8', 'BANANE-KG': '1.240', JUS: '2' },
  { 'DATTES-KG': '1', MIEL: '1', LBEN: '2', HARCHA: '4' },
  { 'EAU-1.5L': '6', MOUCHOIRS: '1' },
  { COUSCOUS: '2', 'CAROTTE-KG': '1.300', 'RAS-EL-HANOUT': '1', LBEN: '3', PAIN: '2' },
  { CAFE: '2', LAIT: '3', OEUFS: '1', 'CLEMENTINE-KG': '2.600' },
  { 'SAVON-NOIR': '2', JAVEL: '1', VAISSELLE: '1' },
  { THE: '3', SUCRE: '2', MENTHE: '3' },
  { 'HUILE-OLIVE': '2', LENTILLES: '1', RIZ: '2', PAIN: '6' },
];

/** Nobody has these telephone numbers. */
export const SUPPLIER = { displayName: 'Atlas Distribution', phone: '05 00 00 00 07' };
/**
 * The names serve as keys: `furnishGrocery` finds the invoice's buyer and the holder of the carnet
 * by their exact text, so a change of either must be repeated there. The quote carries its buyer's
 * name as plain text, without an id.
 */
export const CUSTOMERS: [name: string, phone: string][] = [
  ['Café des Amis', '06 00 00 00 02'],
  ['Fatima Benali', '06 00 00 00 03'],
  ['Khadija Tazi', '06 00 00 00 04'],
  ['Omar Berrada', '06 00 00 00 05'],
  ['Youssef El Amrani', '06 00 00 00 06'],
];

/**
 * Sold on credit. It comes to 64.00 + 37.00 + 14.00 + 19.50 + 18.00 = 152.50, which has to stay
 * within the ceiling of 1000.00 that the customer is given beforehand.
 */
export const ON_THE_CARNET = { FARINE: '2', HUILE: '2', SUCRE: '1', THE: '1', OEUFS: '1' };
/**
 * Mixes two rates, so that the invoice has more than one to show: 155.00 of coffee and tea at 20 %
 * and 70.00 of milk and mint at 0 %, together 225.00.
 */
export const ON_THE_INVOICE = { CAFE: '4', THE: '2', LAIT: '6', MENTHE: '5' };
/**
 * Offered and not sold, so no payment belongs to it. At the shelf prices it comes to 330.00 +
 * 288.00 + 300.00 = 918.00.
 */
export const IN_THE_QUOTE = { 'DATTES-KG': '3', AMLOU: '6', MIEL: '4' };
/** What runs short is on its way. */
export const ON_ORDER: [sku: string, quantity: string, unitCost: string][] = [
  ['JBEN', '20', '7.20'],
  ['LESSIVE', '12', '16.00'],
];
