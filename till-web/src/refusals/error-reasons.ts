/*
 * Gives a refusal code a second, finer set of sentences, chosen by a reason that the answer itself
 * carries. Each entry names the field of the answer to read, `reason` or `why`, and a table from
 * the values of that field to French texts. reasonText in error-text.ts reads the field and looks
 * the value up, and errorMessage tries this before it turns to the general text of the code. The
 * table is built once, when the module loads, so its texts stay untranslated there and may hold
 * places such as {brand} or {cap}, which are filled when a message is made.
 */
import { markTranslatable } from '../language/translate.ts';

/**
 * Two import codes, migration_batch_closed and sales_import_closed, share this text, so a change
 * here alters both. The key must equal the value the answer carries: { reason: 'outdated' } gives
 * this sentence, while another value, or an answer without a reason, leads to the general text of
 * the code. The constant must stand above ERROR_REASONS, because the table reads it while the
 * module loads and a const cannot be read before its line has run. At run time the two entries
 * stay apart, as reasons() makes a new Map on each call.
 */
const OUTDATED_IMPORT = markTranslatable({
  outdated:
    "Rien n'a été importé : les données de la caisse ont changé depuis l'analyse. Analysez le fichier à nouveau.",
});

/** The general text comforts whoever has just sold something. */
const SILENT_PRINTER = markTranslatable({
  test_page: "L'imprimante ne répond pas. Vérifiez qu'elle est allumée et branchée au réseau.",
});

/**
 * Refusals that say in a field of their answer which of several reasons it was. A reason that is not listed here
 * leaves the general text of the code.
 */
export const ERROR_REASONS: ReadonlyMap<
  string,
  { field: 'reason' | 'why'; texts: ReadonlyMap<string, string> }
> = new Map([
  reasons(
    'invalid_value',
    'reason',
    markTranslatable({
      discount_too_large: 'La remise dépasse le prix des articles : diminuez-la ou retirez-la.',
      cutoff_in_future: "La date d'arrêté ne peut pas dépasser aujourd'hui.",
      unit_cost_missing: "Le coût d'un des produits n'est pas connu : saisissez son coût unitaire.",
    }),
  ),
  reasons('printer_unreachable', 'reason', SILENT_PRINTER),
  reasons('printer_timeout', 'reason', SILENT_PRINTER),
  reasons('printer_connect_timeout', 'reason', SILENT_PRINTER),
  reasons('printer_write_failed', 'reason', SILENT_PRINTER),
  reasons(
    'approval_invalid',
    'why',
    markTranslatable({
      request_changed:
        'Le retour a été modifié après la validation du gérant. Demandez une nouvelle validation.',
      expired: 'La validation du gérant a expiré (5 minutes). Demandez-la à nouveau.',
      used: 'Cette validation a déjà servi. Demandez une nouvelle validation.',
    }),
  ),
  reasons(
    'credit_allowance_insufficient',
    'reason',
    markTranslatable({
      credit_ceiling_exhausted: "Le plafond de crédit de ce client est atteint sur l'ensemble des caisses.",
    }),
  ),
  reasons(
    'tax_mode_rate_invalid',
    'reason',
    markTranslatable({
      not_inclusive: 'Seul un taux TTC peut avoir un taux par mode.',
    }),
  ),
  reasons(
    'product_sold_out',
    'reason',
    markTranslatable({
      more_than_sent: 'Produit épuisé : remettez la quantité déjà envoyée.',
      other_than_sent: 'Produit épuisé : remettez les options déjà envoyées.',
    }),
  ),
  reasons(
    'cafe_option_sold_out',
    'reason',
    markTranslatable({
      more_than_sent: 'Option épuisée : remettez la quantité déjà envoyée.',
    }),
  ),
  reasons(
    'modifier_selection_invalid',
    'reason',
    markTranslatable({
      quantity: "Quantité d'option invalide : au plus la quantité max de l'option (9 au plus).",
    }),
  ),
  reasons(
    'modifier_group_invalid',
    'reason',
    markTranslatable({
      max_quantity: 'Quantité max invalide : un nombre de 1 à 9.',
      station: "Poste d'option inconnu.",
    }),
  ),
  reasons(
    'restaurant_transfer_refused',
    'reason',
    markTranslatable({
      same_check: 'Choisissez une autre addition.',
      all_lines: 'Pour tout déplacer, utilisez « Fusionner » ou « Déplacer ».',
      combo_partial: 'Une formule se déplace en entier.',
      comp_partial: 'Un article offert se déplace en entier.',
      promotion: 'Cette ligne a une promotion qui ne se partage pas : déplacez-la en entier.',
      not_divisible: 'Cette quantité ne se partage pas exactement : déplacez la ligne en entier.',
      basket_promotion:
        "Une promotion sur le ticket s'applique à cette addition : ses articles ne peuvent pas être partagés.",
      course_state:
        "Cette suite n'en est pas au même point sur les deux additions : réclamez-la d'abord (« Réclamer la suite »), puis réessayez.",
    }),
  ),
  reasons(
    'restaurant_comp_refused',
    'reason',
    markTranslatable({
      already: 'Cet article est déjà offert.',
      not_comped: "Cet article n'est pas offert.",
      combo: "Un article d'une formule ne peut pas être offert.",
      basket_promotion:
        "Une promotion sur le ticket s'applique à cette addition : un article ne peut pas y être offert.",
      promotion: 'Cette quantité ne se partage pas exactement : offrez la ligne entière.',
      not_divisible: 'Cette quantité ne se partage pas exactement : offrez la ligne entière.',
    }),
  ),
  reasons(
    'cafe_handover_refused',
    'reason',
    markTranslatable({
      revision_changed: "La commande vient d'être modifiée sur l'autre caisse : rechargez et réessayez.",
      ticket_sending:
        "Un ticket de cette commande est encore en cours d'envoi en cuisine : réessayez dans un instant.",
      guests_paying:
        "Des convives ont déjà payé leur part sur l'autre caisse : terminez l'encaissement sur cette caisse-là.",
      not_open: 'Seule une commande ouverte (non payée) peut être reprise.',
      stale: "L'autre caisse ne répond pas : encaissez sur cette caisse-là.",
      no_link: "L'autre caisse ne répond pas : encaissez sur cette caisse-là.",
      expired: "L'autre caisse ne répond pas : encaissez sur cette caisse-là.",
    }),
  ),
  reasons(
    'kitchen_station_invalid',
    'reason',
    markTranslatable({
      label: 'Le nom imprimé du poste est obligatoire (24 caractères au plus).',
      label_ar: 'Le nom arabe du poste fait 24 caractères au plus.',
      fallback: "Le repli papier doit être l'imprimante de caisse ou celle d'un autre poste actif.",
      limit: 'Six postes au maximum : supprimez-en un pour en ajouter un autre.',
      exhausted: 'Plus aucun nouveau poste ne peut être créé : restaurez un poste supprimé.',
      archived: 'Restaurez ce poste avant de le modifier.',
    }),
  ),
  reasons(
    'cafe_menu_file_invalid',
    'reason',
    markTranslatable({
      signature: 'Le fichier a été modifié après son export (signature invalide) : exportez-le de nouveau.',
      tenant: "Ce fichier de menu vient d'un autre commerce.",
      format: "Ce fichier n'est pas un menu {brand}.",
      shape: "Ce fichier n'est pas un menu {brand}.",
      too_large: 'Ce fichier de menu est trop volumineux.',
      component_missing:
        'Une formule du fichier contient un produit absent de cette caisse : synchronisez le catalogue puis réessayez.',
      invalid:
        "Le menu du fichier contient une valeur refusée (options, quantités, postes ou formules) : corrigez-la sur la caisse d'origine.",
    }),
  ),
  reasons(
    'till_refused',
    'reason',
    markTranslatable({
      tenant: 'Cette caisse principale appartient à un autre commerce.',
      outlet: 'Cette caisse appartient à un autre magasin que la caisse principale.',
      register: "Cette caisse est déjà associée, ou c'est la caisse principale elle-même.",
      limit: 'Nombre maximal de caisses atteint (4).',
    }),
  ),
  reasons(
    'cafe_order_addition_refused',
    'reason',
    markTranslatable({
      not_paid:
        "Cette commande n'est pas payée : pour une commande ouverte, utilisez « Reprendre » ; une commande annulée ou remboursée ne prend plus d'articles.",
      other_register:
        'Cette commande a été prise sur une autre caisse : ajoutez les articles sur cette caisse-là.',
      other_day: 'Cette commande a été payée un autre jour : ouvrez une nouvelle commande.',
    }),
  ),
  reasons(
    'preparation_invalid',
    'reason',
    markTranslatable({
      cycle:
        "Cette formule tourne en rond : une préparation ne peut pas s'utiliser elle-même, même à travers une autre.",
      depth: 'Trop de niveaux : une préparation peut en contenir une autre sur 3 niveaux au plus.',
      self: 'Une préparation ne peut pas faire partie de sa propre formule.',
      duplicate: "Chaque ingrédient n'apparaît qu'une fois dans la formule.",
      component: 'Un composant doit être un ingrédient actif (ni archivé, ni suivi par lots).',
      stale:
        "Formule à revoir : un composant a changé d'unité ou a été retiré. Corrigez la formule avant de produire.",
      no_formula:
        "Cette préparation n'a pas de formule : définissez-la dans Recettes et coûts › Préparations.",
      yield: "Le rendement d'une fournée doit être supérieur à 0.",
      shelf_life: 'La durée de conservation va de 1 à 90 jours.',
      quantity: 'Les quantités sont supérieures à 0, avec 3 décimales au plus.',
      line_count: 'Une formule a de 1 à 30 ingrédients.',
    }),
  ),
  reasons(
    'production_invalid',
    'reason',
    markTranslatable({
      batches: 'Le nombre de fournées va de 0,5 à 20, par pas de 0,5.',
      too_large: 'La quantité obtenue dépasse le double du rendement prévu : vérifiez la saisie.',
      produced: 'La quantité obtenue doit être supérieure à 0.',
    }),
  ),
  reasons('migration_batch_closed', 'reason', OUTDATED_IMPORT),
  reasons('sales_import_closed', 'reason', OUTDATED_IMPORT),
  reasons(
    'tip_invalid',
    'reason',
    markTranslatable({
      method: 'Un pourboire se paie en espèces ou par carte, jamais sur le crédit client.',
      too_large:
        'Un pourboire ne peut pas dépasser le montant de la vente (ou {cap} {currency} sur un petit ticket).',
      tenders: 'Un pourboire par carte doit être compris dans le paiement par carte.',
      amount: 'Montant de pourboire invalide.',
    }),
  ),
  reasons(
    'tip_reversal_refused',
    'reason',
    markTranslatable({
      already_reversed: 'Ce pourboire est déjà annulé.',
      no_tip: "Cette vente n'a pas de pourboire.",
      other_register: "Ce pourboire s'annule sur la caisse qui l'a encaissé.",
      other_day: "Un pourboire ne s'annule que le jour même.",
    }),
  ),
]);

/**
 * Builds one entry of the table above. It is called there before its own line is reached, which
 * works because a function declaration is hoisted; as an arrow function in a const it would throw
 * while the module loads. A code must have just one entry: of two equal keys new Map keeps the
 * last, so a second call with the same code would drop the reasons of the first without an error.
 * To add a reason, extend the texts of its code. The field must match the answer: with 'reason'
 * for approval_invalid, { why: 'used' } would find no text.
 */
function reasons(code: string, field: 'reason' | 'why', texts: Readonly<Record<string, string>>) {
  // The texts go into a Map so that a lookup finds just what was listed. In a plain object a
  // reason such as 'constructor' would find an inherited function instead of undefined. For
  // till_refused the Map holds four keys: get('limit') gives the sentence about the number of
  // tills, get('other') gives undefined, and on that the caller goes on to its next source of
  // text. `as const` makes the result a pair of code and value, which the Map constructor needs;
  // without it TypeScript would infer an array of mixed elements and reject the call.
  return [code, { field, texts: new Map(Object.entries(texts)) }] as const;
}
