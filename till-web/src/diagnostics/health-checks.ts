/*
 * Turns one health snapshot into a list of checks that a page can draw all in the same way: icon,
 * title, level and translated rows. Each builder picks its own part of the snapshot and puts it
 * into words. Levels are copied from the snapshot, not worked out here, except for security, which
 * has a fixed one. A builder drops a row by giving it a null value, and the page does the
 * filtering. Nothing is fetched or stored, so the result depends on the arguments, the language
 * and the current time.
 */
import {
  type Icon,
  IconClock,
  IconCloud,
  IconDatabase,
  IconDeviceSdCard,
  IconPrinter,
  IconShield,
} from '@tabler/icons-react';
import type { HealthSnapshot } from '../api/records/office.ts';
import type { LocalePack } from '../api/records/session.ts';
import { formatDateTime, timeAgo } from '../format/dates.ts';
import { formatBytes } from '../format/units.ts';
import { leftToRight, markTranslatable, translate, translatedTable } from '../language/translate.ts';

/**
 * The page uses these as keys of its label table and, apart from 'unknown', directly as badge
 * tones. A new level therefore needs a label and a tone there.
 */
type HealthLevel = 'ok' | 'warn' | 'bad' | 'unknown';

/** One subject of the till's health, in words. */
export interface HealthCheck {
  icon: Icon;
  title: string;
  level: HealthLevel;
  /** A row without a value is left out. */
  rows: [name: string, value: string | number | null][];
  /**
   * False is allowed so that a builder can write `condition && text`.
   */
  note?: string | false | undefined;
}

/**
 * Keyed by the connection state in the snapshot. A state that has no entry here is shown as its
 * raw code by syncCheck.
 */
const SYNC_CONNECTION_LABELS = translatedTable(
  markTranslatable({
    online: 'En ligne',
    offline: 'Hors ligne',
    throttled: 'Serveur occupé',
    rejected: 'Poste refusé par le serveur',
    idle: 'Pas encore de tentative',
  }),
);

/**
 * The order here is the order of the cards on the page. The page also uses the titles as React
 * keys, so two checks must not share one.
 */
export function healthChecks(health: HealthSnapshot, pack: LocalePack | undefined): HealthCheck[] {
  return [
    storageCheck(health),
    backupCheck(health),
    syncCheck(health),
    printerCheck(health),
    clockCheck(health),
    securityCheck(health, pack),
  ];
}

/**
 * The integrity row only words the flag. It does not influence the level, which comes ready-made
 * in the snapshot.
 */
function storageCheck({ storage }: HealthSnapshot): HealthCheck {
  return {
    icon: IconDatabase,
    title: translate('Stockage local'),
    level: storage.level,
    rows: [
      [
        translate('Intégrité de la base'),
        storage.integrityOk ? translate('Intègre') : translate('À vérifier — contactez le support'),
      ],
      [translate('Taille de la base'), formatBytes(storage.databaseBytes)],
      [translate('Espace disque libre'), formatBytes(storage.freeDiskBytes)],
    ],
  };
}

/**
 * Without a last backup the row stays and says so. A count of 0 is shown too, since null is the
 * only value that removes a row. The advice appears at 'warn' alone; at the other levels `note` is
 * false.
 */
function backupCheck({ backup: { level, lastAt, count } }: HealthSnapshot): HealthCheck {
  return {
    icon: IconDeviceSdCard,
    title: translate('Sauvegarde'),
    level,
    rows: [
      [
        translate('Dernière sauvegarde'),
        lastAt ? `${formatDateTime(lastAt)} (${timeAgo(lastAt)})` : translate('Aucune'),
      ],
      [translate('Sauvegardes conservées'), count],
    ],
    note:
      level === 'warn' &&
      translate('Faites une sauvegarde au moins une fois par jour (page Équipe › Sauvegarde).'),
  };
}

/**
 * With nothing pending, a null `oldestPendingAt` passes through the && and removes its row,
 * whereas a pending count of 0 remains visible.
 */
function syncCheck({ sync }: HealthSnapshot): HealthCheck {
  return {
    icon: IconCloud,
    title: translate('Synchronisation'),
    level: sync.level,
    rows: [
      [translate('Connexion'), SYNC_CONNECTION_LABELS[sync.connection] ?? sync.connection],
      [translate("Ventes en attente d'envoi"), sync.pending],
      [translate('Plus ancienne'), sync.oldestPendingAt && timeAgo(sync.oldestPendingAt)],
      [translate('Dernier envoi réussi'), timeAgo(sync.lastSuccessAt)],
      [
        translate('Identifiant du poste auprès du serveur'),
        sync.credentialPresent ? translate('Présent') : translate('Absent — réenrôler le poste'),
      ],
      [translate('Version du catalogue en ligne'), sync.catalogueVersion],
    ],
  };
}

/**
 * Whether a printer is configured decides two rows: without one, the first says that printing goes
 * through the browser and the second disappears.
 */
function printerCheck({
  printer: { level, configured, reachable, paperWidth },
}: HealthSnapshot): HealthCheck {
  // Used below for a configured printer only. Otherwise the advice about the cable would appear
  // for a printer that nobody has set up.
  const answers = reachable ? translate('Oui') : translate("Non — vérifiez le câble réseau et l'adresse IP");
  return {
    icon: IconPrinter,
    title: translate('Imprimante ticket'),
    level,
    rows: [
      [
        translate('Configurée'),
        configured ? translate('Oui') : translate('Non — impression depuis le navigateur'),
      ],
      [translate('Joignable'), configured ? answers : null],
      [translate('Largeur du papier'), `${paperWidth} mm`],
    ],
  };
}

/**
 * A missing server time is worded as an unreachable server. The skew is compared with null
 * explicitly, because a plain truth test would also drop a skew of 0.
 */
function clockCheck({ clock: { level, tillTime, cloudTime, skewMs } }: HealthSnapshot): HealthCheck {
  return {
    icon: IconClock,
    title: translate('Horloge'),
    level,
    rows: [
      [translate('Heure du poste'), formatDateTime(tillTime)],
      [
        translate('Heure du serveur'),
        cloudTime ? formatDateTime(cloudTime) : translate('Serveur injoignable'),
      ],
      [translate('Écart'), skewMs === null ? null : clockSkewText(skewMs)],
    ],
    note:
      level === 'warn' && translate("Réglez l'heure de l'ordinateur : les dates des tickets en dépendent."),
  };
}

/**
 * The sign gives the direction, positive meaning that the till is ahead, and the size is worded
 * without it. For example, -150000 ms becomes 150 s, then 2.5 rounded to 3, and reads "le poste
 * retarde de 3 min".
 */
function clockSkewText(skewMs: number): string {
  const seconds = Math.round(Math.abs(skewMs) / 1000);
  // Seconds are kept up to 119, since whole minutes would be too coarse there: 90 s would turn
  // into 2 min. From 120 s on, minutes are used.
  const d = leftToRight(seconds < 120 ? `${seconds} s` : `${Math.round(seconds / 60)} min`);
  return skewMs > 0
    ? translate('le poste avance de {d}', { d })
    : translate('le poste retarde de {d}', { d });
}

/**
 * The level is fixed, so neither locked accounts nor wrong PINs change the badge; they are shown
 * as plain figures.
 */
function securityCheck(
  { security, versions, device }: HealthSnapshot,
  pack: LocalePack | undefined,
): HealthCheck {
  // An empty answer leaves both undefined. The default turns the missing label into null, which
  // removes the country row, while an undefined note is simply not drawn.
  const [status = null, note] = countryTierNote(pack?.tier);
  return {
    icon: IconShield,
    title: translate('Sécurité et versions'),
    level: 'ok',
    rows: [
      [translate('Sessions ouvertes'), security.activeSessions],
      [translate('Comptes verrouillés'), security.lockedAccounts],
      [translate('Codes PIN erronés (en cours)'), security.failedPinAttempts],
      [translate("Version de l'application"), versions.app],
      [translate('Schéma de la base'), `v${versions.schema}`],
      [translate('Poste'), device.deviceId],
      [translate('Statut du pays'), status],
    ],
    note,
  };
}

/**
 * Gives the label first and its explanation second. Any other tier, or no pack at all, gives an
 * empty tuple: there is nothing to warn about.
 */
function countryTierNote(tier: string | undefined): [label?: string, explanation?: string] {
  if (tier === 'pilot')
    return [
      translate('Pilote'),
      translate('Ce pays est en pilote : réservé aux commerçants accompagnés sous contrat.'),
    ];
  if (tier !== 'demo') return [];
  return [
    translate('Démonstration'),
    translate(
      'Ce pays est en démonstration : la caisse vend et imprime, mais ses documents sont non conformes et le disent.',
    ),
  ];
}
