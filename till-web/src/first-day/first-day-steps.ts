import type { FirstDayStep } from '../api/records/office.ts';
import type { LocalePack } from '../api/records/session.ts';
import { formatShortDateTime } from '../format/dates.ts';
import { idDefLabel, sellerIdDefs } from '../format/identity-numbers.ts';
import { currentLanguage, markTranslatable, translate, translatedTable } from '../language/translate.ts';

export const FIRST_DAY_STEP_LABELS = translatedTable(
  markTranslatable({
    identity: 'Identité du commerce',
    products: 'Produits',
    taxes: 'TVA des produits',
    printer: 'Imprimante',
    sale: 'Première vente',
    close: 'Clôture de caisse',
  }),
);

const IDENTITY_LABELS: ReadonlyMap<string, string> = new Map(
  Object.entries(
    markTranslatable({
      address: 'Adresse',
      ice: 'ICE',
      taxId: 'Identifiant fiscal (IF)',
      rc: 'Registre de commerce (RC)',
    }),
  ),
);

export interface StepDetails {
  what: string;
  /** What the till sees at present; may be empty. */
  now: string;
  links: { label: string; to: string }[];
}

type StepOf<Id> = Extract<FirstDayStep, { id: Id }>;

export function firstDayStepDetails(step: FirstDayStep, pack: LocalePack | undefined): StepDetails {
  const catalogue = [{ label: translate('Ouvrir le catalogue'), to: '/catalogue' }];
  switch (step.id) {
    case 'identity':
      return identityDetails(step, pack);
    case 'products':
      return {
        what: translate("Au moins {min} produits à vous, ou un catalogue importé d'un fichier.", {
          min: step.min,
        }),
        now: step.imported
          ? translate('Catalogue importé.')
          : translate(
              "{n} produit(s) actif(s) à vous, sans compter les 3 produits d'exemple de l'installation.",
              { n: step.own },
            ),
        links: catalogue,
      };
    case 'taxes':
      return {
        // The rates named are Morocco's, whose shops come without a pack.
        what: pack
          ? translate('Chaque produit actif a son vrai taux de TVA.')
          : translate('Chaque produit actif a son vrai taux de TVA (20 %, 14 %, 10 %, 7 % ou exonéré).'),
        now: taxesNow(step),
        links: catalogue,
      };
    case 'printer':
      return {
        what: translate(
          "Une imprimante ticket réglée et une page de test imprimée, ou « Je n'imprime pas ».",
        ),
        now: printerNow(step),
        links: [{ label: translate("Régler l'imprimante"), to: '/impression' }],
      };
    case 'sale':
      return {
        what: translate(
          "Une première vente sur cette caisse. C'est une vraie vente, comptée dans les rapports : une erreur s'annule ou se rembourse depuis « Ventes et retours ».",
        ),
        now: translate('{n} vente(s) sur cette caisse.', { n: step.count }),
        links: [
          step.done
            ? { label: translate('Ventes et retours'), to: '/ventes' }
            : { label: translate('Aller à la caisse'), to: '/' },
        ],
      };
    case 'close':
      return {
        what: translate('Une première clôture : comptez le tiroir et fermez la session de caisse.'),
        now: translate('{n} clôture(s) sur cette caisse.', { n: step.count }),
        links: [{ label: translate('Session de caisse'), to: '/session' }],
      };
  }
}

function identityDetails(step: StepOf<'identity'>, pack: LocalePack | undefined): StepDetails {
  const { done, ids, missing, invalid = [], iceInvalid } = step;
  const named = (keys: readonly string[]) => ({
    fields: keys.map((key) => identityFieldLabel(key, pack)).join(translate(', ')),
  });
  const lacking = sentences(
    missing.length > 0 && translate('À compléter : {fields}.', named(missing)),
    invalid.length > 0 && translate('Format à vérifier : {fields}.', named(invalid)),
    iceInvalid && translate("L'ICE doit compter 15 chiffres."),
  );
  const seeHeader = { label: translate("Voir l'en-tête du reçu"), to: '/impression' };
  const fillHeader = { label: translate("Compléter l'en-tête du reçu"), to: '/impression' };
  if (ids) {
    return {
      what: translate(
        "L'adresse et les identifiants ({fields}) imprimés sur chaque reçu et sur les factures.",
        named(ids),
      ),
      now: done ? translate('Adresse et identifiants ({fields}) renseignés.', named(ids)) : lacking,
      links: [done ? seeHeader : fillHeader],
    };
  }
  const links = [
    ...(iceInvalid || missing.some((key) => key !== 'rc') ? [fillHeader] : []),
    ...(missing.includes('rc')
      ? [{ label: translate('Compléter les factures'), to: '/documents/parametres' }]
      : []),
  ];
  return {
    what: translate("L'adresse, l'ICE et l'IF imprimés sur chaque reçu, et le RC sur les factures."),
    now: done ? translate('Adresse, ICE, IF et RC renseignés.') : lacking,
    links: links.length > 0 ? links : [seeHeader],
  };
}

function identityFieldLabel(key: string, pack: LocalePack | undefined): string {
  const label = IDENTITY_LABELS.get(key);
  if (label) return translate(label);
  const definition = sellerIdDefs(pack).find((known) => known.key === key);
  return definition ? idDefLabel(definition, currentLanguage()) : key;
}

function taxesNow({ done, active, onPlaceholderRate, onUnknownRate }: StepOf<'taxes'>): string {
  if (done) return translate('Les {n} produits actifs ont un vrai taux de TVA.', { n: active });
  if (active === 0) return translate('Aucun produit actif.');
  return sentences(
    onPlaceholderRate > 0 &&
      translate("{n} produit(s) encore sur le taux de l'installation, qui n'est pas un vrai taux.", {
        n: onPlaceholderRate,
      }),
    onUnknownRate > 0 && translate('{n} produit(s) sans taux de TVA connu.', { n: onUnknownRate }),
  );
}

function printerNow({ how, noPrinter, ...printer }: StepOf<'printer'>): string {
  const host = printer.host ?? '';
  if (how === 'tested') return translate('Page de test imprimée sur {host}.', { host });
  if (how === 'printed') return translate('Un reçu a été imprimé sur {host}.', { host });
  if (how === 'untested') return translate('Imprimante {host} réglée : imprimez une page de test.', { host });
  if (!noPrinter) return translate('Aucune imprimante ticket réglée.');
  const date = formatShortDateTime(noPrinter.at);
  return noPrinter.staffName
    ? translate("« Je n'imprime pas », choisi par {name} le {date}.", { name: noPrinter.staffName, date })
    : translate("« Je n'imprime pas », choisi le {date}.", { date });
}

function sentences(...texts: (string | false)[]): string {
  return texts.filter(Boolean).join(' ');
}
