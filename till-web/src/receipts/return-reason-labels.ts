import type { ReturnReasonCode } from '@kavru/domain/payment-methods';
import { markTranslatable } from '../language/translate.ts';

/** Why something came back, as documents and reports say it. */
export const RETURN_REASON_LABELS: Readonly<Record<ReturnReasonCode, string>> = markTranslatable({
  defective: 'Produit défectueux',
  wrong_item: "Erreur d'article",
  customer_changed_mind: "Le client a changé d'avis",
  expired: 'Produit périmé',
  other: 'Autre',
});
