import { fillBrandPlaceholders } from '../base/brand.ts';
import { currentLanguage, helpPagesForLanguage } from '../language/translate.ts';

/** The pages of the help with their French titles, in display order. */
export const HELP_TITLES = {
  'premiers-pas': 'Premiers pas',
  'roles-equipe': "Rôles et droits de l'équipe",
  'mise-en-route': 'Mise en route de la caisse',
  vendre: 'Vendre',
  encaisser: 'Encaisser et rendre la monnaie',
  retours: 'Retours, échanges et validation par le gérant',
  factures: 'Factures, devis et bons de livraison',
  credit: 'Crédit client (le carnet)',
  'tarifs-clients': 'Groupes de clients et prix de gros',
  caisse: 'Caisse : ouverture, mouvements et clôture',
  impression: 'Impression et tiroir-caisse',
  stock: 'Stock : réception, lots, inventaire',
  'numeros-serie': 'Numéros de série, IMEI et garantie',
  achats: 'Achats et fournisseurs',
  marges: 'Marges, valeur du stock et remises',
  depenses: 'Dépenses, coffre, banque et résultat',
  'cuisine-cafe': 'Cuisine et remise des commandes (pack café)',
  'plusieurs-caisses': 'Plusieurs caisses dans un café',
  'service-a-table': 'Service à table (pack restaurant)',
  recettes: 'Recettes et coûts (pack café)',
  'rapports-cafe': 'Rapports café',
  'hors-ligne': 'Hors ligne et synchronisation',
  sauvegardes: 'Sauvegardes',
  confidentialite: 'Confidentialité des clients',
  'tableau-de-bord': 'Tableau de bord en ligne',
  depannage: 'Que faire si…',
} as const;

export type HelpTopic = keyof typeof HELP_TITLES;

export const HELP_TOPICS = Object.keys(HELP_TITLES) as readonly HelpTopic[];

/** The help page that belongs to a page of the till. */
export const ROUTE_HELP_TOPICS: ReadonlyMap<string, HelpTopic> = new Map([
  ['/', 'vendre'],
  ['/ventes', 'retours'],
  ['/documents', 'factures'],
  ['/session', 'caisse'],
  ['/clients', 'credit'],
  ['/stock', 'stock'],
  ['/numeros-serie', 'numeros-serie'],
  ['/fournisseurs', 'achats'],
  ['/achats', 'achats'],
  ['/marges', 'marges'],
  ['/depenses', 'depenses'],
  ['/recettes', 'recettes'],
  ['/rapports-cafe', 'rapports-cafe'],
  ['/transferts', 'stock'],
  ['/impression', 'impression'],
  ['/equipe', 'roles-equipe'],
  ['/donnees', 'confidentialite'],
  ['/etat', 'hors-ligne'],
  ['/tableau-de-bord', 'tableau-de-bord'],
  ['/promotions', 'vendre'],
  ['/salle', 'service-a-table'],
  ['/mise-en-route', 'mise-en-route'],
]);

/** The title in the reader's language where the help exists in it, else in French. */
export function helpTitle(topic: HelpTopic): string {
  const translated = currentLanguage() === 'fr' ? undefined : helpPagesForLanguage()?.get(topic)?.title;
  return fillBrandPlaceholders(translated ?? HELP_TITLES[topic]);
}
