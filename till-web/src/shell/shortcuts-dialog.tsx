import { Fragment, useEffect, useState } from 'react';
import { markTranslatable, translate } from '../language/translate.ts';
import { isDialogOpen } from '../ui/dialog-stack.ts';
import { Modal } from '../ui/dialogs.tsx';
import { KeyCap } from '../ui/key-cap.tsx';
import { onAnnounced } from './window-events.ts';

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

const TYPED_INTO = 'input, textarea, select, [contenteditable]:not([contenteditable="false"])';

/** The help about keys: opens itself at "?" or when any part of the till asks for it. */
export function ShortcutsDialog() {
  const [open, setOpen] = useState(false);

  useEffect(() => {
    function onKeyDown(event: KeyboardEvent): void {
      if (event.key !== '?' || isDialogOpen() || document.activeElement?.matches(TYPED_INTO)) return;
      event.preventDefault();
      setOpen(true);
    }
    window.addEventListener('keydown', onKeyDown);
    const stopListening = onAnnounced('kavru:shortcuts', () => setOpen(true));
    return () => {
      window.removeEventListener('keydown', onKeyDown);
      stopListening();
    };
  }, []);

  if (!open) return null;
  return (
    <Modal title={translate('Raccourcis clavier')} width={480} onClose={() => setOpen(false)}>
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
