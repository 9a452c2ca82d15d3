import type { Answer } from '../api/routes.ts';
import { translate, translateWithBrand } from '../language/translate.ts';
import type { PairedDevice } from './pairing.ts';

export type ListenerStatus = Answer<'GET /api/kds/status'>['status'];

const CONFLICT_SHOWN_MS = 24 * 3_600_000;

export function screenPresence(
  device: Pick<PairedDevice, 'status' | 'online' | 'lastSeenAt'>,
  now: number,
): { text: string; tone: 'ok' | 'warn' | 'bad' } {
  if (device.status === 'pending') return { text: translate('En attente de confirmation'), tone: 'warn' };
  if (device.online) return { text: translate('En ligne'), tone: 'ok' };
  return { text: offlineText(device.lastSeenAt, now), tone: 'bad' };
}

function offlineText(lastSeenAt: string | null, now: number): string {
  if (!lastSeenAt) return translate('Hors ligne — jamais vu');
  const minutes = Math.floor((now - Date.parse(lastSeenAt)) / 60_000);
  const hours = Math.floor(minutes / 60);
  if (minutes < 1) return translate("Hors ligne — vu il y a moins d'une minute");
  if (minutes < 60) return translate('Hors ligne — vu il y a {n} min', { n: minutes });
  if (hours < 48) return translate('Hors ligne — vu il y a {n} h', { n: hours });
  return translate('Hors ligne — vu il y a {n} j', { n: Math.floor(hours / 24) });
}

/** Whether the device's credential was lately used from two addresses. */
export function hasRecentConflict({ conflictAt }: Pick<PairedDevice, 'conflictAt'>, now: number): boolean {
  return conflictAt !== null && now - Date.parse(conflictAt) < CONFLICT_SHOWN_MS;
}

export function portInUseText(port: number): string {
  return translate('Port {port} déjà utilisé — choisissez un autre port', { port });
}

/** Whether kitchen screens can reach the till. With them switched off it may still listen, for customer displays. */
export function kitchenScreenStatusLine(status: ListenerStatus): {
  text: string;
  tone: 'ok' | 'warn' | 'bad' | 'muted';
} {
  const { enabled, listening, error, port } = status;
  if (enabled && error === 'port_in_use') return { text: portInUseText(port), tone: 'bad' };
  if (enabled && error === 'bind_failed') {
    return {
      text: translate('Écoute impossible sur le port {port} — vérifiez le pare-feu', { port }),
      tone: 'bad',
    };
  }
  if (!enabled || !listening) return { text: translate('Arrêté'), tone: 'muted' };
  const where = { address: status.addresses[0] ?? status.bindHost, port };
  if (error !== 'kds_assets_missing')
    return { text: translate('En écoute sur {address}:{port}', where), tone: 'ok' };
  return {
    text: translateWithBrand(
      "En écoute sur {address}:{port} — fichiers de l'écran cuisine manquants : réinstallez {brand}",
      where,
    ),
    tone: 'warn',
  };
}
