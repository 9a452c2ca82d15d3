/*
 * Holds the wording of the customer display and the rules that choose between wordings. Texts are
 * kept as French, Arabic and English together, since the screen shows two at once and the second
 * is picked only at drawing time. Texts with a number or an identifier in them are built by
 * functions that return the same three-language shape, so the same components can draw both kinds.
 */
import type { Language } from '@kavru/domain/country-packs';
import type { DisplayContext, SecondLanguage } from '../../api/records/customer-display.ts';

/** The display shows French and one more language at once, so each text stands here in all three. */
export type Words = Record<Language, string>;

/**
 * The order is French, Arabic, English. All three are plain strings, so the compiler cannot notice
 * two that are swapped.
 */
export const words = (fr: string, ar: string, en: string): Words => ({ fr, ar, en });

export const TEXTS = {
  waiting: words('En attente de la caisse…', 'في انتظار الصندوق…', 'Waiting for the till…'),
  welcome: words('Bienvenue', 'مرحبًا بكم', 'Welcome'),
  trust: words('Merci de votre confiance', 'شكرًا على ثقتكم', 'Thank you for shopping with us'),
  featured: words('À découvrir', 'اكتشفوا', 'Featured'),
  accepted: words('Paiements acceptés', 'وسائل الأداء المقبولة', 'Payments accepted'),
  basket: words('Votre panier', 'سلتكم', 'Your basket'),
  toPay: words('Montant à payer', 'المبلغ المطلوب', 'Amount to pay'),
  subtotal: words('Total HT', 'المجموع دون احتساب الرسوم', 'Subtotal excl. VAT'),
  vat: words('TVA', 'الضريبة على القيمة المضافة', 'VAT'),
  saving: words('Vous économisez', 'وفّرتم', 'You save'),
  paying: words('Paiement en cours', 'جارٍ الأداء', 'Payment in progress'),
  vatIncluded: words('Prix toutes taxes comprises', 'الأسعار شاملة الرسوم', 'Prices include VAT'),
  totalWithVat: words('Total toutes taxes comprises', 'المجموع شامل الرسوم', 'Total includes VAT'),
  thanks: words('Merci de votre visite !', 'شكرًا لزيارتكم!', 'Thank you for your visit!'),
  totalPaid: words('Total payé', 'المبلغ المؤدى', 'Total paid'),
  change: words('Monnaie rendue', 'الباقي', 'Change'),
  receipt: words('Ticket', 'الوصل', 'Receipt'),
  seeYou: words('À bientôt', 'إلى اللقاء', 'See you soon'),
  checkTip: words(
    "Vérifiez votre ticket : chaque article s'affiche ici dès qu'il est scanné.",
    'راجعوا مشترياتكم: يظهر كل منتج هنا فور تسجيله.',
    'Check your receipt: each item shows here as soon as it is scanned.',
  ),
  off: words(
    'Écran client désactivé sur la caisse',
    'شاشة الزبون معطّلة على الصندوق',
    'Customer screen turned off on the till',
  ),
  offline: words(
    'Caisse injoignable — reconnexion…',
    'تعذّر الاتصال بالصندوق — جارٍ إعادة الاتصال…',
    "Can't reach the till — reconnecting…",
  ),
};

/**
 * The Arabic sentence wraps the identifier in Unicode isolate marks, so a Latin name such as 'ICE'
 * does not disturb the right-to-left order of the words and the full stop around it.
 */
export function invoiceTip(buyerId: string): Words {
  return words(
    `Besoin d'une facture ? Demandez-la à la caisse, avec votre ${buyerId}.`,
    `تحتاجون فاتورة؟ اطلبوها في الصندوق مع رقم \u2068${buyerId}\u2069.`,
    `Need an invoice? Ask at the till, with your ${buyerId}.`,
  );
}

/**
 * One item gives '1 article' and three give '3 articles'. The Arabic puts the number after a colon
 * and so needs no plural form.
 */
export function itemCountText(count: number): Words {
  const plural = count > 1 ? 's' : '';
  return words(`${count} article${plural}`, `المنتجات: ${count}`, `${count} item${plural}`);
}

/**
 * Keyed by the unit's code, with one label for every language. A unit that is not listed gives
 * undefined, and the screens then leave the label out.
 */
export const UNIT_LABELS: ReadonlyMap<string, string> = new Map([
  ['piece', 'pce'],
  ['kg', 'kg'],
  ['litre', 'L'],
]);

export function secondOf({ second }: DisplayContext, languages: readonly string[]): SecondLanguage {
  // A language set in the context wins. Otherwise English is taken only if the list has entries
  // and none is exactly 'ar': ['fr', 'en'] gives 'en', while an empty list or ['fr', 'ar'] gives
  // 'ar'.
  return second ?? (languages.length > 0 && !languages.includes('ar') ? 'en' : 'ar');
}
