import { translate } from '../language/translate.ts';

export interface ExportItem {
  /** The till's name for the file. */
  kind: string;
  label: string;
  hint: string;
  /** How things stand, not what happened in the period. */
  snapshot?: true;
  tipsOnly?: true;
}

export const exportGroups = (): { title: string; items: ExportItem[] }[] => [
  {
    title: translate('Ventes et TVA'),
    items: [
      {
        kind: 'sales',
        label: translate('Tickets de vente'),
        hint: translate('Une ligne par ticket : totaux, paiements, client.'),
      },
      {
        kind: 'sale-lines',
        label: translate('Lignes de vente'),
        hint: translate('Une ligne par article vendu : quantité, prix, remise, TVA.'),
      },
      {
        kind: 'tax-daily',
        label: translate('TVA par jour et par taux'),
        hint: translate('Base HT et TVA, ventes moins remboursements, au centime.'),
      },
    ],
  },
  {
    title: translate('Retours et avoirs'),
    items: [
      {
        kind: 'returns',
        label: translate('Retours / avoirs'),
        hint: translate("Un retour par ligne : avoir, ticket d'origine, motif, validation."),
      },
      {
        kind: 'return-lines',
        label: translate('Lignes retournées'),
        hint: translate('Articles rendus et montants remboursés.'),
      },
    ],
  },
  {
    title: translate('Catalogue et stock'),
    items: [
      {
        kind: 'products',
        label: translate('Produits et stock actuel'),
        hint: translate('Instantané du catalogue avec les quantités en stock.'),
        snapshot: true,
      },
      {
        kind: 'stock-movements',
        label: translate('Mouvements de stock'),
        hint: translate('Ventes, réceptions, inventaires, pertes et casse.'),
      },
    ],
  },
  {
    title: translate('Clients et caisse'),
    items: [
      {
        kind: 'customers',
        label: translate('Clients et soldes'),
        hint: translate('Instantané des clients, plafonds et soldes dus.'),
        snapshot: true,
      },
      {
        kind: 'customer-ledger',
        label: translate('Carnet de crédit'),
        hint: translate('Ventes à crédit, remboursements et corrections.'),
      },
      {
        kind: 'cash-movements',
        label: translate("Mouvements d'espèces"),
        hint: translate('Fond de caisse, encaissements, entrées, sorties, dépôts.'),
      },
      {
        kind: 'shifts',
        label: translate('Sessions de caisse'),
        hint: translate('Ouvertures, clôtures, comptages et écarts.'),
      },
      {
        kind: 'tips',
        label: translate('Pourboires'),
        hint: translate('Un pourboire ou une annulation par ligne : vente, caissier, espèces ou carte.'),
        tipsOnly: true,
      },
    ],
  },
];
