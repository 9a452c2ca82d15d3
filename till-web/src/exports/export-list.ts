import { groupBy } from '@kavru/domain/group-by';
import type { Answer, Item } from '../api/routes.ts';
import { translate } from '../language/translate.ts';

/** The till's name for a file. */
type ExportKind = Item<Answer<'GET /api/exports'>['kinds']>;

interface ExportText {
  /** The title of the card that lists it. */
  group: string;
  label: string;
  hint: string;
  /** How things stand, not what happened in the period. */
  snapshot?: true;
  tipsOnly?: true;
}

export interface ExportItem extends ExportText {
  kind: ExportKind;
}

/** Every file that the till can write, in the order of the page. */
const exportTexts = (): Record<ExportKind, ExportText> => ({
  sales: {
    group: translate('Ventes et TVA'),
    label: translate('Tickets de vente'),
    hint: translate('Une ligne par ticket : totaux, paiements, client.'),
  },
  'sale-lines': {
    group: translate('Ventes et TVA'),
    label: translate('Lignes de vente'),
    hint: translate('Une ligne par article vendu : quantité, prix, remise, TVA.'),
  },
  'tax-daily': {
    group: translate('Ventes et TVA'),
    label: translate('TVA par jour et par taux'),
    hint: translate('Base HT et TVA, ventes moins remboursements, au centime.'),
  },
  returns: {
    group: translate('Retours et avoirs'),
    label: translate('Retours / avoirs'),
    hint: translate("Un retour par ligne : avoir, ticket d'origine, motif, validation."),
  },
  'return-lines': {
    group: translate('Retours et avoirs'),
    label: translate('Lignes retournées'),
    hint: translate('Articles rendus et montants remboursés.'),
  },
  products: {
    group: translate('Catalogue et stock'),
    label: translate('Produits et stock actuel'),
    hint: translate('Instantané du catalogue avec les quantités en stock.'),
    snapshot: true,
  },
  'stock-movements': {
    group: translate('Catalogue et stock'),
    label: translate('Mouvements de stock'),
    hint: translate('Ventes, réceptions, inventaires, pertes et casse.'),
  },
  customers: {
    group: translate('Clients et caisse'),
    label: translate('Clients et soldes'),
    hint: translate('Instantané des clients, plafonds et soldes dus.'),
    snapshot: true,
  },
  'customer-ledger': {
    group: translate('Clients et caisse'),
    label: translate('Carnet de crédit'),
    hint: translate('Ventes à crédit, remboursements et corrections.'),
  },
  'cash-movements': {
    group: translate('Clients et caisse'),
    label: translate("Mouvements d'espèces"),
    hint: translate('Fond de caisse, encaissements, entrées, sorties, dépôts.'),
  },
  shifts: {
    group: translate('Clients et caisse'),
    label: translate('Sessions de caisse'),
    hint: translate('Ouvertures, clôtures, comptages et écarts.'),
  },
  tips: {
    group: translate('Clients et caisse'),
    label: translate('Pourboires'),
    hint: translate('Un pourboire ou une annulation par ligne : vente, caissier, espèces ou carte.'),
    tipsOnly: true,
  },
});

export function exportGroups(): Map<string, ExportItem[]> {
  const texts = exportTexts();
  const items = (Object.keys(texts) as ExportKind[]).map((kind) => ({ kind, ...texts[kind] }));
  return groupBy(items, ({ group }) => group);
}
