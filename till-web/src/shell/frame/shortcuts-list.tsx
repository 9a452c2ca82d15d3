import { Fragment } from 'react';
import { markTranslatable, translate } from '../../language/translate.ts';
import { Modal } from '../../ui/dialogs/dialogs.tsx';
import { KeyCap } from '../../ui/key-cap.tsx';

/** Each row does one thing, by any of its keys. The keys are handled where they act; here they are only told. */
const KEYBOARD_SHORTCUTS: readonly { keys: readonly string[]; action: string }[] = [
  { keys: ['F2', '/'], action: markTranslatable('Rechercher un produit ou scanner un code-barres') },
  {
    keys: [markTranslatable('key::Entrée')],
    action: markTranslatable('Ajouter le produit trouvé (dans la recherche)'),
  },
  { keys: ['F9'], action: markTranslatable('Encaisser le ticket en cours') },
  {
    keys: [markTranslatable('key::Entrée')],
    action: markTranslatable('Valider le paiement (dans le montant reçu)'),
  },
  {
    keys: [markTranslatable('Tab'), markTranslatable('Maj+Tab')],
    action: markTranslatable("Passer d'un élément à l'autre"),
  },
  {
    keys: [markTranslatable('key::Entrée'), markTranslatable('Espace')],
    action: markTranslatable("Ouvrir la ligne sélectionnée d'un tableau"),
  },
  { keys: [markTranslatable('Échap')], action: markTranslatable('Fermer la fenêtre ouverte') },
  { keys: ['?'], action: markTranslatable('Afficher cette aide') },
];

export function ShortcutsList({ onClose }: { onClose: () => void }) {
  return (
    <Modal title={translate('Raccourcis clavier')} width={480} onClose={onClose}>
      <table className="w-full border-collapse text-sm">
        <caption className="sr-only">{translate('Raccourcis clavier')}</caption>
        <tbody>
          {KEYBOARD_SHORTCUTS.map(({ keys, action }) => (
            <tr key={action} className="border-line border-b last:border-b-0">
              <th scope="row" className="whitespace-nowrap py-2 pe-4 text-start font-normal">
                {keys.map((name, place) => (
                  <Fragment key={name}>
                    {place > 0 && <span className="mx-1.5 text-ink-soft">/</span>}
                    <KeyCap>{translate(name)}</KeyCap>
                  </Fragment>
                ))}
              </th>
              <td className="py-2">{translate(action)}</td>
            </tr>
          ))}
        </tbody>
      </table>
    </Modal>
  );
}
