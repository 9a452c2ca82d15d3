/*
 * Gives each payment method its icon and its name in three languages, from a single table. The
 * screens pass the method as a plain string or null, and every lookup copes with one that is not
 * listed.
 */
import {
  IconBuildingBank,
  IconCash,
  IconCreditCard,
  IconDeviceMobile,
  IconNotebook,
  IconSignature,
} from '@tabler/icons-react';
import { words } from './display-texts.ts';
import { Inline } from './two-languages.tsx';

/**
 * A new method needs only an entry here: the icon, the name and the filter on the idle screen all
 * read this table.
 */
const DISPLAY_METHODS = new Map([
  ['cash', { Icon: IconCash, label: words('Espèces', 'نقدًا', 'Cash') }],
  ['card', { Icon: IconCreditCard, label: words('Carte bancaire', 'بطاقة بنكية', 'Bank card') }],
  ['cheque', { Icon: IconSignature, label: words('Chèque', 'شيك', 'Cheque') }],
  ['transfer', { Icon: IconBuildingBank, label: words('Virement', 'تحويل بنكي', 'Bank transfer') }],
  ['credit', { Icon: IconNotebook, label: words('Crédit client', 'دين الزبون', 'Store credit') }],
  ['mobile', { Icon: IconDeviceMobile, label: words('Mobile money', 'الدفع بالهاتف', 'Mobile money') }],
  ['mixed', { Icon: IconCreditCard, label: words('Paiement fractionné', 'أداء مجزّأ', 'Split payment') }],
]);

export const isKnownMethod = (method: string): boolean => DISPLAY_METHODS.has(method);

/** A method that the display does not know has the card's icon and no name. */
export function MethodIcon({ method, className }: { method: string | null; className: string }) {
  const Icon = DISPLAY_METHODS.get(method ?? '')?.Icon ?? IconCreditCard;
  return <Icon aria-hidden stroke={1.5} className={`shrink-0 ${className}`} />;
}

export function MethodName({ method }: { method: string | null }) {
  // Without a label the result is undefined, which React draws as nothing, so the icon stands
  // alone while no method has been chosen.
  const label = DISPLAY_METHODS.get(method ?? '')?.label;
  return label && <Inline words={label} />;
}
