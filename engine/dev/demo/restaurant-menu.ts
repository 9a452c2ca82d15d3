/*
 * Describes the restaurant as plain data: ingredients, options, dishes, a set menu and tables. The
 * lists refer to each other by exact name: recipes and options to `INGREDIENTS`, a dish to its
 * option group, a slot of `FORMULE` to dishes. To the compiler these names are mere strings, so
 * whoever renames an entry has to follow it through this data and the parties in
 * `restaurant-lunch.ts`.
 */
import type { Course, TableShape } from '@kavru/domain/cafe/table-service';

// What the restaurant serves, what that is made of, and where the guests sit. Everything goes by its French name.

type Ingredient = [
  nameFr: string,
  nameAr: string,
  unit: 'kg' | 'litre' | 'piece',
  stock: string,
  cost: string,
];

/**
 * Stock, cost and the quantities in recipes all count in the ingredient's unit: '0.150' of Tomates
 * is 150 g, while '4' of Feuilles de brick is four sheets. One Harira thus costs 0.90 for
 * tomatoes, 0.90 for chickpeas and 3.30 for lamb, 5.10 in all, and sells at 25.00.
 */
export const INGREDIENTS: Ingredient[] = [
  ['Agneau', 'لحم الغنم', 'kg', '18', '110.00'],
  ['Amandes', 'لوز', 'kg', '6', '95.00'],
  ['Aubergines', 'باذنجان', 'kg', '12', '7.00'],
  ['Café en grains', 'حبوب البن', 'kg', '4', '140.00'],
  ['Citrons confits', 'حامض مصير', 'kg', '4', '30.00'],
  ['Feuilles de brick', 'ورقة البسطيلة', 'piece', '300', '0.80'],
  ['Légumes', 'خضر', 'kg', '35', '8.00'],
  ['Menthe', 'نعناع', 'kg', '3', '25.00'],
  ['Œufs', 'بيض', 'piece', '180', '1.30'],
  ['Olives', 'زيتون', 'kg', '8', '22.00'],
  ['Oranges', 'برتقال', 'kg', '60', '5.00'],
  ['Pois chiches', 'حمص', 'kg', '10', '18.00'],
  ['Poulet', 'دجاج', 'kg', '30', '42.00'],
  ['Pruneaux', 'برقوق مجفف', 'kg', '5', '60.00'],
  ['Sardines', 'سردين', 'kg', '12', '20.00'],
  ['Semoule', 'سميد', 'kg', '25', '11.00'],
  ['Thé vert', 'شاي أخضر', 'kg', '3', '70.00'],
  ['Tomates', 'طماطم', 'kg', '30', '6.00'],
  ['Viande hachée', 'لحم مفروم', 'kg', '14', '95.00'],
];

interface OptionGroup {
  nameFr: string;
  nameAr: string;
  /** One must be chosen, and the first is proposed. Otherwise any number may be. */
  single: boolean;
  /**
   * `adds` is what a choice uses up beyond the dish's recipe. Œuf costs the guest 4.00 and takes
   * one egg; Harissa is free and, without `adds`, takes nothing from the ingredients.
   */
  options: [
    nameFr: string,
    nameAr: string,
    surcharge: string,
    adds?: [ingredient: string, quantity: string],
  ][];
}

/**
 * In the two groups with `single` the order of the options matters, since the first is the
 * proposal: À point for Cuisson, Sucré for Sucre. Changing the order changes what a guest gets who
 * states no wish.
 */
export const OPTION_GROUPS: OptionGroup[] = [
  {
    nameFr: 'Cuisson',
    nameAr: 'درجة الطهي',
    single: true,
    options: [
      ['À point', 'متوسط', '0.00'],
      ['Bien cuit', 'مطهو جيدا', '0.00'],
      ['Saignant', 'قليل الطهي', '0.00'],
    ],
  },
  {
    nameFr: 'Suppléments',
    nameAr: 'إضافات',
    single: false,
    options: [
      ['Œuf', 'بيضة', '4.00', ['Œufs', '1']],
      ['Amandes grillées', 'لوز محمص', '10.00', ['Amandes', '0.030']],
      ['Harissa', 'هريسة', '0.00'],
    ],
  },
  {
    nameFr: 'Sucre',
    nameAr: 'سكر',
    single: true,
    options: [
      ['Sucré', 'حلو', '0.00'],
      ['Peu sucré', 'قليل السكر', '0.00'],
      ['Sans sucre', 'بدون سكر', '0.00'],
    ],
  },
];

/** The recipe names quantities by ingredient. */
type Dish = [nameFr: string, nameAr: string, price: string, recipe: Record<string, string>, options?: string];

interface MenuSection {
  nameFr: string;
  nameAr: string;
  /**
   * Drinks have 0, starters 1, mains 2 and desserts 3. Plats and Grillades share 2, so two
   * sections of the menu can belong to the same course.
   */
  course: Course;
  /**
   * Applies to the whole section: a dish that is made elsewhere needs a section of its own.
   */
  station: 'cuisine' | 'bar';
  /**
   * A dish can name one option group at most, by its French name; without one there is nothing to
   * choose.
   */
  dishes: Dish[];
}

/**
 * Dish names have to be unique over all sections, because the lunch orders and `FORMULE` name a
 * dish without its section.
 */
export const MENU: MenuSection[] = [
  {
    nameFr: 'Entrées',
    nameAr: 'مقبلات',
    course: 1,
    station: 'cuisine',
    dishes: [
      ['Briouates', 'بريوات', '40.00', { 'Feuilles de brick': '4', 'Viande hachée': '0.080' }],
      ['Harira', 'حريرة', '25.00', { Tomates: '0.150', 'Pois chiches': '0.050', Agneau: '0.030' }],
      ['Salade marocaine', 'سلطة مغربية', '30.00', { Tomates: '0.200', Légumes: '0.150', Olives: '0.030' }],
      ['Zaalouk', 'زعلوك', '30.00', { Aubergines: '0.300', Tomates: '0.150' }],
    ],
  },
  {
    nameFr: 'Plats',
    nameAr: 'أطباق',
    course: 2,
    station: 'cuisine',
    dishes: [
      [
        'Couscous sept légumes',
        'كسكس بسبع خضر',
        '85.00',
        { Semoule: '0.180', Légumes: '0.450', Agneau: '0.150' },
      ],
      [
        'Pastilla au poulet',
        'بسطيلة بالدجاج',
        '95.00',
        { Poulet: '0.300', Amandes: '0.060', 'Feuilles de brick': '5' },
      ],
      [
        "Tajine d'agneau",
        'طاجين الغنم بالبرقوق',
        '110.00',
        { Agneau: '0.300', Pruneaux: '0.080' },
        'Suppléments',
      ],
      [
        'Tajine de kefta',
        'طاجين الكفتة',
        '75.00',
        { 'Viande hachée': '0.200', Tomates: '0.250' },
        'Suppléments',
      ],
      [
        'Tajine de poulet',
        'طاجين الدجاج',
        '80.00',
        { Poulet: '0.400', 'Citrons confits': '0.040', Olives: '0.050' },
      ],
    ],
  },
  {
    nameFr: 'Grillades',
    nameAr: 'مشويات',
    course: 2,
    station: 'cuisine',
    dishes: [
      ['Brochettes de poulet', 'قطبان الدجاج', '70.00', { Poulet: '0.300', Légumes: '0.150' }],
      ["Côtelettes d'agneau", 'ضلوع الغنم', '120.00', { Agneau: '0.320', Légumes: '0.150' }, 'Cuisson'],
      ['Sardines grillées', 'سردين مشوي', '55.00', { Sardines: '0.400', Tomates: '0.100' }],
    ],
  },
  {
    nameFr: 'Desserts',
    nameAr: 'حلويات',
    course: 3,
    station: 'cuisine',
    dishes: [
      ['Cornes de gazelle', 'كعب الغزال', '35.00', { Amandes: '0.080' }],
      ['Jawhara', 'جوهرة', '40.00', { 'Feuilles de brick': '4', Amandes: '0.030', Œufs: '1' }],
      ['Oranges à la cannelle', 'برتقال بالقرفة', '25.00', { Oranges: '0.350' }],
    ],
  },
  {
    nameFr: 'Boissons',
    nameAr: 'مشروبات',
    course: 0,
    station: 'bar',
    dishes: [
      ['Café noir', 'قهوة سوداء', '14.00', { 'Café en grains': '0.009' }],
      ["Jus d'orange", 'عصير برتقال', '22.00', { Oranges: '0.600' }],
      ['Thé à la menthe', 'شاي بالنعناع', '18.00', { 'Thé vert': '0.008', Menthe: '0.020' }, 'Sucre'],
    ],
  },
];

/**
 * With one dish from each slot the price undercuts every combination: the cheapest, Harira,
 * Brochettes and Oranges, is 120.00 à la carte, and the dearest 145.00. A change to a dish's price
 * should keep that in view. A slot may draw on several sections, as Plat does with Plats and
 * Grillades.
 */
export const FORMULE = {
  nameFr: 'Formule du midi',
  nameAr: 'قائمة الغداء',
  price: '115.00',
  slots: [
    { nameFr: 'Entrée', nameAr: 'مقبلات', dishes: ['Harira', 'Salade marocaine', 'Zaalouk'] },
    {
      nameFr: 'Plat',
      nameAr: 'طبق',
      dishes: ['Tajine de poulet', 'Tajine de kefta', 'Brochettes de poulet'],
    },
    { nameFr: 'Dessert', nameAr: 'تحلية', dishes: ['Oranges à la cannelle', 'Cornes de gazelle'] },
  ],
};

/**
 * Position and size share one unit: table '1' starts at x 1 and is 3 wide, so it ends at 4, and
 * table '2' starts at 5 with a gap of one.
 */
type Table = [label: string, seats: number, shape: TableShape, x: number, y: number, w: number, h: number];

/**
 * Coordinates start afresh in each area, so '1' and '21' may overlap in numbers. Labels do not:
 * `serveLunch` finds a table by its label over both areas. Its parties also fit the seats given
 * here, as with 6 covers at table '8', so fewer seats call for a look at the parties.
 */
export const AREAS: { nameFr: string; nameAr: string; tables: Table[] }[] = [
  {
    nameFr: 'Salle',
    nameAr: 'القاعة',
    tables: [
      ['1', 2, 'square', 1, 1, 3, 3],
      ['2', 2, 'square', 5, 1, 3, 3],
      ['3', 4, 'rect', 10, 1, 4, 3],
      ['4', 4, 'rect', 15, 1, 4, 3],
      ['5', 2, 'square', 20, 1, 3, 3],
      ['6', 6, 'round', 2, 6, 4, 4],
      ['7', 8, 'round', 10, 6, 4, 4],
      ['8', 6, 'round', 18, 6, 4, 4],
      ['9', 4, 'rect', 1, 12, 4, 3],
      ['10', 4, 'rect', 7, 12, 4, 3],
      ['11', 4, 'rect', 13, 12, 4, 3],
      ['12', 4, 'rect', 19, 12, 4, 3],
    ],
  },
  {
    nameFr: 'Terrasse',
    nameAr: 'الشرفة',
    tables: [
      ['21', 2, 'round', 2, 2, 3, 3],
      ['22', 2, 'round', 8, 2, 3, 3],
      ['23', 2, 'round', 14, 2, 3, 3],
      ['24', 6, 'rect', 4, 8, 4, 3],
      ['25', 6, 'rect', 11, 8, 4, 3],
    ],
  },
];
