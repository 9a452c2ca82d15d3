import { markTranslatable } from '../../language/translate.ts';

/** Invoices, quotes and delivery notes. */
export const DOCUMENTS_MESSAGES = markTranslatable({
  sales_document_not_found: 'Facture, devis ou bon introuvable.',
  sale_already_invoiced:
    "Cette vente figure déjà sur une facture. Annulez d'abord cette facture pour en établir une nouvelle.",
  sales_document_state: 'Ce document ne peut plus être modifié ainsi (déjà annulé ou déjà converti).',
});
