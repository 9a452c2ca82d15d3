import { translate } from '../../language/translate.ts';

// What somebody is told who sends again after a lost answer, when the till had booked the first attempt.

/** `what` names what stands in the books: an amount, a number, a name. A screen adds what is to be done about it. */
export function recordedEarlier(what?: string): string {
  return what
    ? translate("Votre première saisie était déjà enregistrée ({what}) : rien n'y a été changé ni ajouté.", {
        what,
      })
    : translate("Votre première saisie était déjà enregistrée : rien n'y a été changé ni ajouté.");
}

/** In a form that makes one thing, and can make no second. */
export function closeToSee(what?: string): string {
  return `${recordedEarlier(what)} ${translate('Fermez pour voir ce qui a été enregistré.')}`;
}

/** In a form that books anew when it is sent once more. */
export function sendOnlyWhatAdds(what?: string): string {
  return `${recordedEarlier(what)} ${translate("Renvoyez celle-ci seulement si elle s'y ajoute.")}`;
}
