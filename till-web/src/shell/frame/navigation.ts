import {
  type Icon,
  IconAddressBook,
  IconArmchair2,
  IconArrowsExchange,
  IconBarcode,
  IconBuildingStore,
  IconCashRegister,
  IconChefHat,
  IconCoffee,
  IconDatabaseExport,
  IconDeviceMobileDollar,
  IconDiscount,
  IconFileImport,
  IconFileInvoice,
  IconHeartbeat,
  IconHelpCircle,
  IconHistory,
  IconLayoutDashboard,
  IconListCheck,
  IconMoneybag,
  IconPackages,
  IconPrinter,
  IconReceipt,
  IconReportAnalytics,
  IconShoppingCart,
  IconTags,
  IconTrendingUp,
  IconTruck,
  IconUsersGroup,
  IconWallet,
} from '@tabler/icons-react';
import type { SessionSummary } from '../../api/records/session.ts';
import { currentBrand } from '../../base/brand.ts';
import { markTranslatable, translate } from '../../language/translate.ts';
import { mayOpen, ROUTES } from '../routes.ts';

export interface NavEntry {
  to: string;
  label: string;
  icon: Icon;
  /** Listed only while the steps of the first day are under way. */
  setup?: true;
  /** Listed only once the shop tracks serial numbers. */
  serials?: true;
}

export interface NavGroup {
  title: string;
  entries: readonly NavEntry[];
}

/** The menu. Who may see an entry is decided by the guard of its route, but for the two marks above. */
export const NAV_GROUPS: readonly NavGroup[] = [
  {
    title: markTranslatable('nav::Vente'),
    entries: [
      { to: '/salle', label: markTranslatable('Salle'), icon: IconArmchair2 },
      { to: '/', label: markTranslatable('Caisse'), icon: IconCashRegister },
      { to: '/ventes', label: markTranslatable('Ventes et retours'), icon: IconReceipt },
      { to: '/documents', label: markTranslatable('Factures et devis'), icon: IconFileInvoice },
      { to: '/session', label: markTranslatable('Session de caisse'), icon: IconMoneybag },
    ],
  },
  {
    title: markTranslatable('nav::Gestion'),
    entries: [
      { to: '/mise-en-route', label: markTranslatable('Mise en route'), icon: IconListCheck, setup: true },
      { to: '/tableau-de-bord', label: markTranslatable('Tableau de bord'), icon: IconLayoutDashboard },
      { to: '/catalogue', label: markTranslatable('Catalogue'), icon: IconTags },
      { to: '/recettes', label: markTranslatable('Recettes et coûts'), icon: IconChefHat },
      { to: '/promotions', label: markTranslatable('Promotions et fidélité'), icon: IconDiscount },
      { to: '/stock', label: markTranslatable('Stock'), icon: IconPackages },
      { to: '/numeros-serie', label: markTranslatable('Numéros de série'), icon: IconBarcode, serials: true },
      { to: '/clients', label: markTranslatable('Clients et crédit'), icon: IconAddressBook },
      { to: '/fournisseurs', label: markTranslatable('Fournisseurs'), icon: IconTruck },
      { to: '/achats', label: markTranslatable('Achats'), icon: IconShoppingCart },
      { to: '/transferts', label: markTranslatable('Transferts'), icon: IconArrowsExchange },
      { to: '/equipe', label: markTranslatable('Équipe'), icon: IconUsersGroup },
      { to: '/caisses', label: markTranslatable('Caisses et magasins'), icon: IconBuildingStore },
      { to: '/rapports', label: markTranslatable('Rapport du jour'), icon: IconReportAnalytics },
      { to: '/rapports/mobile-money', label: markTranslatable('Mobile money'), icon: IconDeviceMobileDollar },
      { to: '/rapports-cafe', label: markTranslatable('Rapports café'), icon: IconCoffee },
      { to: '/marges', label: markTranslatable('Marges et stock'), icon: IconTrendingUp },
      { to: '/depenses', label: markTranslatable('Dépenses et comptes'), icon: IconWallet },
      { to: '/journal', label: markTranslatable("Journal d'audit"), icon: IconHistory },
      { to: '/impression', label: markTranslatable('Reçus et impression'), icon: IconPrinter },
      { to: '/donnees', label: markTranslatable('Données et exports'), icon: IconDatabaseExport },
      { to: '/migration', label: markTranslatable('Migration de données'), icon: IconFileImport },
      { to: '/etat', label: markTranslatable('État du poste'), icon: IconHeartbeat },
    ],
  },
  {
    title: markTranslatable('nav::Assistance'),
    entries: [{ to: '/aide', label: markTranslatable('Aide'), icon: IconHelpCircle }],
  },
];

/** The menu of one person on this till, without groups that end up empty. */
export function filterNavGroups(
  groups: readonly NavGroup[],
  me: SessionSummary,
  firstDayActive: boolean,
): readonly NavGroup[] {
  const isListed = ({ to, setup, serials }: NavEntry) => {
    const route = ROUTES.get(to);
    return (
      route !== undefined &&
      mayOpen(me, route) &&
      (!setup || firstDayActive) &&
      (!serials || Boolean(me.serials?.enabled))
    );
  };
  return groups
    .map((group) => ({ ...group, entries: group.entries.filter(isListed) }))
    .filter((group) => group.entries.length > 0);
}

/** The name of a page as the menu has it, else the product's. */
export function pageTitle(route: string): string {
  const entry = NAV_GROUPS.flatMap((group) => group.entries).find(({ to }) => to === route);
  return entry ? translate(entry.label) : currentBrand().productName;
}
