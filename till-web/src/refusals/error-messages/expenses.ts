import { markTranslatable } from '../../language/translate.ts';

/** Expenses and the accounts that pay them. */
export const EXPENSES_MESSAGES = markTranslatable({
  expense_not_found: 'Cette dépense ou cette catégorie est introuvable. Actualisez la page.',
  money_account_not_found: 'Ce compte est introuvable. Actualisez la page.',
  expense_state:
    'Opération impossible : solde du compte insuffisant, session de caisse fermée, ou dépense, catégorie ou compte déjà annulé ou archivé.',
});
