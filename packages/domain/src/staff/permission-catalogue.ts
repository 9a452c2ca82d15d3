/*
 * Holds the wording and grouping that the staff screens show for permissions, as plain data
 * without functions. An entry in the label table names its area by key, so a screen can print an
 * area's heading and gather under it the labels that carry the same key. The set of permissions is
 * decided elsewhere: the import brings in a type alone, which is erased when the code is built, so
 * loading these texts doesn't load the table of holders. The compiler keeps the two in step,
 * because a permission without a label, or a label without a permission, doesn't type-check.
 */
import type { BUILT_IN_HOLDERS } from './permission-keys.ts';

/** A group under which the staff screens list permissions, in display order. */
export const PERMISSION_AREAS = [
  { key: 'sales', fr: 'Vente', ar: 'البيع' },
  { key: 'returns', fr: 'Retours et pourboires', ar: 'المرتجعات والبقشيش' },
  { key: 'cash', fr: 'Caisse et espèces', ar: 'الصندوق والنقود' },
  { key: 'catalogue', fr: 'Catalogue, promotions et fidélité', ar: 'المنتجات والعروض والوفاء' },
  { key: 'stock', fr: 'Stock, achats et transferts', ar: 'المخزون والمشتريات والتحويلات' },
  { key: 'customers', fr: 'Clients et crédit', ar: 'الزبناء والكناش' },
  { key: 'documents', fr: 'Factures et bons', ar: 'الفواتير والأذونات' },
  { key: 'reports', fr: 'Rapports et exports', ar: 'التقارير والتصدير' },
  { key: 'expenses', fr: 'Dépenses et comptes', ar: 'المصاريف والحسابات' },
  { key: 'cafe', fr: 'Café', ar: 'المقهى' },
  { key: 'restaurant', fr: 'Service à table', ar: 'الخدمة على الطاولة' },
  { key: 'team', fr: 'Équipe', ar: 'الفريق' },
  { key: 'settings', fr: 'Réglages du poste et du magasin', ar: 'إعدادات الجهاز والمتجر' },
] as const;

/**
 * What a permission needs before it can be listed: a place and a text in both languages. No field
 * is optional, so a new permission has to arrive with its French and its Arabic together, or the
 * label table stops compiling. The compiler checks presence and not content: an empty text would
 * pass, and so would a label that no longer fits what its permission allows. Whoever widens or
 * narrows a permission has to reword both texts by hand. The guarantee also covers known keys
 * alone; a stored name such as 'nothing' has no entry, whatever the type says, so check a name
 * before looking it up.
 */
interface PermissionLabel {
  /**
   * Taken from the `key` values of the list above, which stay literal types because of its `as
   * const`; without that the field would accept any string, and a label with a mistyped area would
   * match no heading. Now 'sale' instead of 'sales' is a compile error. The area is chosen by hand
   * and doesn't follow from the permission's prefix: 'data.export' stands under reports but
   * 'data.migration' under settings, and 'report.pnl' stands under expenses. So don't derive one
   * from the other. Moving a label to another area changes two of the counts that the test of the
   * catalogue expects.
   */
  area: (typeof PERMISSION_AREAS)[number]['key'];
  /**
   * French text, written as what the holder may do. Where a permission also lets its holder
   * approve the same act for a cashier, the text says both, as with 'return.refund' and
   * 'serial.imei_override'; leave out the second half and whoever hands out the permission can't
   * see that it is included. For points above the threshold the label tells only part of the rule:
   * an approver needs 'loyalty.redeem' as well as 'loyalty.redeem_large', as
   * `MANAGER_APPROVAL_PERMISSIONS` lists. Texts that contain an apostrophe stand in double quotes,
   * so that it needs no escape.
   */
  fr: string;
  /**
   * Arabic text for the same permission, with the same scope as the French. It needn't be a
   * word-for-word translation: for 'serial.imei_override' the French speaks of a wrong check digit
   * and the Arabic of a last digit that doesn't match. Nothing compares the two, so a change to
   * one has to be carried over to the other by hand, above all where the text also grants approval
   * of a cashier's act. The string is stored in reading order and may mix in Latin letters such as
   * IMEI; an editor may display such a line in another order than it is stored.
   */
  ar: string;
}

/** How the staff screens name each permission. Apart from the keys, which every screen loads. */
export const PERMISSION_LABELS: Record<keyof typeof BUILT_IN_HOLDERS, PermissionLabel> = {
  'sale.discount': {
    area: 'sales',
    fr: 'Accorder une remise (article ou ticket)',
    ar: 'منح تخفيض (على منتج أو على الوصل)',
  },
  'sale.price_override': { area: 'sales', fr: "Changer le prix d'une ligne", ar: 'تغيير ثمن سطر' },
  'sale.lot_choice': { area: 'sales', fr: 'Choisir le lot à la main', ar: 'اختيار الحصة يدويًا' },
  'sale.drawer': { area: 'sales', fr: 'Ouvrir le tiroir à tout moment', ar: 'فتح الدرج في أي وقت' },
  'return.refund': {
    area: 'returns',
    fr: "Rembourser et échanger, et valider ceux d'un caissier",
    ar: 'الاسترجاع والاستبدال، والمصادقة على ما يقوم به أمين الصندوق',
  },
  'tip.cancel': {
    area: 'returns',
    fr: "Annuler un pourboire, et valider l'annulation d'un caissier",
    ar: 'إلغاء البقشيش، والمصادقة على إلغاء أمين الصندوق',
  },
  'cash.movement': { area: 'cash', fr: "Entrées et sorties d'espèces", ar: 'إدخال النقود وإخراجها' },
  'shift.close_any': {
    area: 'cash',
    fr: 'Clôturer la session ouverte par un autre',
    ar: 'إغلاق جلسة فتحها شخص آخر',
  },
  'shift.expected': {
    area: 'cash',
    fr: 'Voir le montant attendu et les pourboires de la session',
    ar: 'الاطلاع على المبلغ المنتظر وبقشيش الجلسة',
  },
  'catalogue.edit': {
    area: 'catalogue',
    fr: 'Produits, catégories, touches rapides, codes-barres, familles et variantes',
    ar: 'المنتجات والأصناف والأزرار السريعة والرموز الشريطية والعائلات والمتغيرات',
  },
  'catalogue.taxes': { area: 'catalogue', fr: 'Taux de TVA', ar: 'نسب ض.ق.م' },
  'catalogue.import': { area: 'catalogue', fr: 'Importer un catalogue', ar: 'استيراد المنتجات' },
  'promotion.manage': { area: 'catalogue', fr: 'Promotions', ar: 'العروض' },
  'loyalty.configure': { area: 'catalogue', fr: 'Programme de fidélité', ar: 'برنامج الوفاء' },
  'loyalty.redeem': {
    area: 'catalogue',
    fr: 'Encaisser avec les points fidélité du client',
    ar: 'الأداء بنقاط الوفاء الخاصة بالزبون',
  },
  'loyalty.redeem_large': {
    area: 'catalogue',
    fr: "Payer en points au-delà du seuil d'approbation, et valider le paiement d'un caissier",
    ar: 'الأداء بالنقاط فوق حد المصادقة، والمصادقة على أداء أمين الصندوق',
  },
  'stock.receive': {
    area: 'stock',
    fr: 'Réceptionner du stock : réceptions, livraisons fournisseur, transferts reçus',
    ar: 'استلام المخزون: الاستلامات وتوريدات الموردين والتحويلات الواردة',
  },
  'stock.adjust': {
    area: 'stock',
    fr: 'Ajustements de stock : inventaire, perte, casse',
    ar: 'تسويات المخزون: الجرد والضياع والتلف',
  },
  'serial.adjust': {
    area: 'stock',
    fr: 'Compter et corriger les numéros de série',
    ar: 'جرد الأرقام التسلسلية وتصحيحها',
  },
  'serial.imei_override': {
    area: 'stock',
    fr: "Accepter un IMEI dont le chiffre de contrôle est faux, et valider celui d'un caissier",
    ar: 'قبول IMEI رقمه الأخير غير مطابق، والمصادقة على قبول أمين الصندوق له',
  },
  'stock.settings': { area: 'stock', fr: "Réglages de stock d'un produit", ar: 'إعدادات مخزون منتج' },
  'stock.recall': { area: 'stock', fr: 'Rappeler un lot', ar: 'سحب حصة' },
  'stock.transfer': {
    area: 'stock',
    fr: 'Préparer et envoyer des transferts',
    ar: 'إعداد التحويلات وإرسالها',
  },
  'stock.transfer_request': {
    area: 'stock',
    fr: 'Demander du stock à un autre magasin, annuler ou refuser une demande',
    ar: 'طلب مخزون من متجر آخر، وإلغاء الطلب أو رفضه',
  },
  'purchase.order': { area: 'stock', fr: 'Bons de commande fournisseur', ar: 'سندات الطلب لدى الموردين' },
  'purchase.invoice': {
    area: 'stock',
    fr: 'Factures et paiements fournisseur',
    ar: 'فواتير الموردين وأداءاتهم',
  },
  'purchase.return': { area: 'stock', fr: 'Retours fournisseur', ar: 'الإرجاع للمورد' },
  'customer.credit_limit': {
    area: 'customers',
    fr: "Fixer le plafond de crédit d'un client",
    ar: 'تحديد سقف الائتمان لزبون',
  },
  'customer.balance_correct': {
    area: 'customers',
    fr: "Corriger le solde d'un client",
    ar: 'تصحيح رصيد زبون',
  },
  'customer.group': {
    area: 'customers',
    fr: 'Mettre un client dans un groupe de clients',
    ar: 'إدراج زبون في فئة الزبناء',
  },
  'customer.group_pricing': {
    area: 'customers',
    fr: 'Appliquer un tarif client (le prix du groupe du client au ticket)',
    ar: 'تطبيق تسعيرة الزبون (ثمن فئته على الوصل)',
  },
  'customer.privacy': {
    area: 'customers',
    fr: 'Données personnelles : consentement, correction, export, anonymisation',
    ar: 'المعطيات الشخصية: الموافقة والتصحيح والتصدير وإخفاء الهوية',
  },
  'privacy.retention': {
    area: 'customers',
    fr: 'Revue de conservation des données',
    ar: 'مراجعة مدة الاحتفاظ بالمعطيات',
  },
  'customer.anonymize_balance': {
    area: 'customers',
    fr: 'Anonymiser un client qui a encore un solde',
    ar: 'إخفاء هوية زبون ما زال له رصيد',
  },
  'privacy.policy': {
    area: 'customers',
    fr: 'Durées de conservation des données',
    ar: 'مدد الاحتفاظ بالمعطيات',
  },
  'document.settings': {
    area: 'documents',
    fr: 'Réglages des factures et devis',
    ar: 'إعدادات الفواتير وعروض الأسعار',
  },
  'document.void': {
    area: 'documents',
    fr: 'Annuler une facture, un devis ou un bon de livraison',
    ar: 'إلغاء فاتورة أو عرض أسعار أو إذن تسليم',
  },
  'report.daily': {
    area: 'reports',
    fr: 'Tableau de bord, rapport du jour et ventes par famille',
    ar: 'لوحة القيادة وتقرير اليوم والمبيعات حسب العائلة',
  },
  'report.margins': {
    area: 'reports',
    fr: 'Marges, valeur du stock, clients et remises',
    ar: 'الهوامش وقيمة المخزون والزبناء والتخفيضات',
  },
  'report.cafe': { area: 'reports', fr: 'Rapports café', ar: 'تقارير المقهى' },
  'report.restaurant': { area: 'reports', fr: 'Rapport du service à table', ar: 'تقرير الخدمة على الطاولة' },
  'audit.view': { area: 'reports', fr: "Journal d'audit", ar: 'سجل التدقيق' },
  'data.export': { area: 'reports', fr: 'Exports de données', ar: 'تصدير البيانات' },
  'expense.record': { area: 'expenses', fr: 'Dépenses et leurs catégories', ar: 'المصاريف وأصنافها' },
  'money.accounts': {
    area: 'expenses',
    fr: 'Comptes, dépôts, retraits et virements',
    ar: 'الحسابات والإيداعات والسحوبات والتحويلات',
  },
  'report.pnl': {
    area: 'expenses',
    fr: 'Résultat : ventes moins coûts et dépenses',
    ar: 'النتيجة: المبيعات ناقص التكاليف والمصاريف',
  },
  'cafe.settings': {
    area: 'cafe',
    fr: 'Réglages café : menu, options, formules, postes de préparation',
    ar: 'إعدادات المقهى: القائمة والاختيارات والوجبات ومراكز التحضير',
  },
  'cafe.recipes': {
    area: 'cafe',
    fr: 'Recettes, ingrédients, préparations et inventaires',
    ar: 'الوصفات والمكونات والتحضيرات والجرد',
  },
  'cafe.hub': {
    area: 'cafe',
    fr: 'Relier la caisse à la caisse principale',
    ar: 'ربط الصندوق بالصندوق الرئيسي',
  },
  'restaurant.settings': {
    area: 'restaurant',
    fr: 'Réglages et plan de salle',
    ar: 'الإعدادات ومخطط القاعة',
  },
  'restaurant.any_check': {
    area: 'restaurant',
    fr: 'Servir les tables des autres serveurs et changer le serveur',
    ar: 'خدمة طاولات النُّدُل الآخرين وتغيير النادل',
  },
  'restaurant.comp': { area: 'restaurant', fr: 'Offrir une ligne', ar: 'إهداء سطر' },
  'staff.manage': {
    area: 'team',
    fr: "Ajouter et gérer l'équipe : rôle, accès, PIN, double authentification",
    ar: 'إضافة الفريق وتدبيره: الدور والصلاحيات والرمز السري والتحقق بخطوتين',
  },
  'staff.owner': {
    area: 'team',
    fr: 'Nommer ou retirer un propriétaire, changer son PIN',
    ar: 'تعيين مالك أو سحب الصفة منه، وتغيير رمزه السري',
  },
  'settings.locale': { area: 'settings', fr: 'Fuseau horaire et devise', ar: 'المنطقة الزمنية والعملة' },
  'settings.printer': { area: 'settings', fr: 'Reçus et impression', ar: 'الوصولات والطباعة' },
  'settings.tips': { area: 'settings', fr: 'Activer les pourboires', ar: 'تفعيل البقشيش' },
  'screens.manage': {
    area: 'settings',
    fr: 'Écrans cuisine et écrans client',
    ar: 'شاشات المطبخ وشاشات الزبون',
  },
  'settings.backup': { area: 'settings', fr: 'Sauvegardes', ar: 'النسخ الاحتياطية' },
  'settings.diagnostics': {
    area: 'settings',
    fr: 'État du poste, démarrage et mise en route',
    ar: 'حالة الجهاز والانطلاق وخطوات البدء',
  },
  'data.migration': {
    area: 'settings',
    fr: 'Migration de données et import des ventes passées',
    ar: 'ترحيل البيانات واستيراد المبيعات السابقة',
  },
  'device.revoke': { area: 'settings', fr: 'Révoquer un poste', ar: 'إلغاء جهاز' },
  'shop.tills_view': {
    area: 'settings',
    fr: 'Voir les caisses et magasins',
    ar: 'الاطلاع على الصناديق والمتاجر',
  },
  'shop.outlets': { area: 'settings', fr: 'Ajouter un magasin ou une caisse', ar: 'إضافة متجر أو صندوق' },
  'shop.outlet_prices': { area: 'settings', fr: 'Prix par magasin', ar: 'الأثمنة حسب المتجر' },
  'owner.link': {
    area: 'settings',
    fr: 'Tableau de bord en ligne : code de liaison et de récupération',
    ar: 'لوحة القيادة على الإنترنت: رمز الربط ورمز الاسترجاع',
  },
};
