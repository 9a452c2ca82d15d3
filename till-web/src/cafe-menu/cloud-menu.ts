/*
 * Reads the state of the menu that comes from the web and puts it into words for the screen. The
 * hooks fetch the view and read it again whenever 'kavru:cloud-menu' is announced, while the plain
 * functions turn its status into a notice or a list of toned lines. Texts stay French, with their
 * values beside them, until the drawing code passes both to `translate`.
 */
import { useEffect } from 'react';
import { useApiData } from '../api/api-data.ts';
import { cloudMenuApi } from '../api/calls/cloud-menu-api.ts';
import type { Answer } from '../api/routes.ts';
import { onAnnounced } from '../base/window-events.ts';
import { markTranslatable } from '../language/translate.ts';

export type CloudMenuView = Answer<'GET /api/cafe/cloud-menu'>;
/** `null` while the till has never had a menu from the web. */
type CloudMenuStatus = CloudMenuView['status'];

/** A French text with its values, to be translated when it is drawn. */
interface Words {
  text: string;
  vars?: Readonly<Record<string, string | number>>;
}

export interface StatusLine extends Words {
  tone: 'ok' | 'warn' | 'bad' | 'muted';
}

/**
 * The names in braces must match the keys given as `vars` in the functions below, such as `{n}`
 * for a version or a count.
 */
const TEXTS = markTranslatable({
  notice: 'Menu géré depuis le tableau de bord web — version {n}. Modifiez-le sur le tableau de bord.',
  never:
    'Menu créé sur cette caisse (par défaut). Le propriétaire peut le gérer depuis le tableau de bord web.',
  cloud: 'Menu géré depuis le tableau de bord web — version {n}',
  till: "Menu créé sur cette caisse (le tableau de bord n'en est plus la source).",
  staged:
    "Nouvelle version {n} en attente — elle s'appliquera dès qu'aucune commande n'est en cours sur cette caisse.",
  noKey:
    'Cette caisse ne peut pas vérifier le menu du web (clé du cloud absente) : elle garde son menu. Contactez {brand}.',
  refused: 'Version {n} refusée ({reason}) : la caisse garde son menu.',
  stations:
    'Poste(s) inconnu(s) sur cette caisse : {list} — ces produits suivent leur catégorie ou le poste par défaut.',
  combos: '{n} formule(s) désactivée(s) ici : un de leurs produits manque sur cette caisse.',
  products: '{n} produit(s) du menu inconnu(s) sur cette caisse, ignoré(s).',
  checked: 'Dernière vérification : {at}',
});

/** A failed reading keeps the last view. */
export function useCloudMenuView(enabled = true): {
  view: CloudMenuView | null;
  reload: () => Promise<void>;
} {
  // While `enabled` is false no request is sent and the view is `null`.
  const { data, reload } = useApiData(async () => (enabled ? cloudMenuApi.view() : null), [enabled]);
  // The arrow returns what `onAnnounced` gives back, so that React runs it as the cleanup on
  // unmount or when `reload` changes.
  useEffect(() => onAnnounced('kavru:cloud-menu', reload), [reload]);
  return { view: data ?? null, reload };
}

/**
 * A view not yet read, a `null` status and a menu made on the till all count as not managed.
 */
export function useCloudMenuManaged(): { managed: boolean; version: number | null } {
  const status = useCloudMenuView().view?.status;
  return status?.source === 'cloud'
    ? { managed: true, version: status.appliedVersion }
    : { managed: false, version: null };
}

export function cloudMenuNotice(status: CloudMenuStatus | undefined): Words | null {
  return status?.source === 'cloud' ? { text: TEXTS.notice, vars: { n: status.appliedVersion ?? 0 } } : null;
}

/**
 * The source of the menu comes first, then a waiting version, problems, what was left out and the
 * last check. With source 'cloud', version 4 applied and 5 staged without `reapply`, the list
 * opens with an 'ok' line for 4 and a 'warn' line for 5.
 */
export function cloudMenuStatusLines(status: CloudMenuStatus | undefined): StatusLine[] {
  if (!status) return [{ tone: 'muted', text: TEXTS.never }];
  const { stagedVersion, refused, summary, lastCheckAt } = status;
  const lines: StatusLine[] = [];
  // `vars` is left out altogether when there are none, instead of being present as `undefined`.
  const say = (tone: StatusLine['tone'], text: string, vars?: Words['vars']) =>
    lines.push({ tone, text, ...(vars && { vars }) });

  if (status.source === 'cloud') say('ok', TEXTS.cloud, { n: status.appliedVersion ?? 0 });
  else say('muted', TEXTS.till);
  // Compared with `null` and not by truthiness, so a version 0 would be shown as well.
  if (stagedVersion !== null && !status.reapply) say('warn', TEXTS.staged, { n: stagedVersion });
  if (status.lastError === 'no_key') say('bad', TEXTS.noKey);
  if (refused) say('bad', TEXTS.refused, { n: refused.version ?? '?', reason: refused.reason });
  // A missing summary and an empty list both end in a falsy value here, so neither draws a line.
  if (summary?.unknownStations.length)
    say('warn', TEXTS.stations, { list: summary.unknownStations.join(', ') });
  if (summary?.combos.keptInactive.length)
    say('warn', TEXTS.combos, { n: summary.combos.keptInactive.length });
  if (summary?.products.skipped) say('muted', TEXTS.products, { n: summary.products.skipped });
  if (lastCheckAt) say('muted', TEXTS.checked, { at: lastCheckAt });
  return lines;
}
